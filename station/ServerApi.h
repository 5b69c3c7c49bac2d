// The server API for terminals and the console: sessions, and what a valid session may ask.
#pragma once
#include "comm/JsonBag.h"
#include "data/people/WrongLogins.h"
#include "station/StationServices.h"

class ServerApi {
public:
    explicit ServerApi(StationServices &services) : m_services(services) {}
    HttpReply answer(const HttpRequest &request);

private:
    // What a request brings: the data of the reply. An error is thrown as ApiError.
    using Function = JsonValue (ServerApi::*)(const HttpRequest &request);

    JsonValue openSession(const HttpRequest &request);
    JsonValue closeSession(const HttpRequest &request);
    JsonValue tree(const HttpRequest &request);
    JsonValue production(const HttpRequest &request);
    // Only for accounts of the database.
    JsonValue readService(const HttpRequest &request);
    JsonValue commandService(const HttpRequest &request);
    JsonValue startTask(const HttpRequest &request);
    JsonValue readRegistry(const HttpRequest &request);
    JsonValue writeRegistry(const HttpRequest &request);
    JsonValue readWebServer(const HttpRequest &request);
    JsonValue writeWebServer(const HttpRequest &request);
    HttpReply dashboard(const HttpRequest &request);
    // Refuses by an ApiError.
    using LoginCheck = std::function<void(const QString &user, const QString &password)>;
    void checkLogin(const HttpRequest &request, const LoginCheck &check);
    void forgetWrongLogins();
    QString personOf(const QString &session);
    void checkAdministrator(const HttpRequest &request);

    StationServices &m_services;
    QHash<QString, WrongLogins> m_wrongLogins; // by the name that was typed
    struct AccountSession {
        QString user;
        qint64 end; // tick count
    };
    QHash<QString, AccountSession> m_accountSessions;
};
