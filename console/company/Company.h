// A company of an installation: its row in the central directory, its database with the accounts that open
// it, its services and its task. Each member opens its own connections, and tells in Result() why it failed.
#pragma once
#include "console/server/ServerConnection.h"

#include <functional>

namespace console {

// What a new company is made of.
struct NewCompany {
    ServerAddress mainDatabase; // of the installation; another one than the next gets a linked copy
    ServerAddress database;     // where the company's rows are
    ServerAddress central;
    ServerAddress web;
    ServerAddress opc; // of the templates "OPC" and "LOCAL"; port 0: the host alone
    QString apiHost = QStringLiteral("http://127.0.0.1:8080/"); // for consoles on other computers
    QString apiHostClient = {};
    QString identifier = {}; // empty: ten digits at random
    QString name = {};
    QString subdomain = {};
    QString templateName = {};
    QString folder = {}; // of the installation
    QString email = {};  // of who is responsible
    struct {
        QString id = {};
        QString password = {};
        QString firstName = {};
        QString lastName = {};
    } administrator = {};
    QString language = QStringLiteral("en");
};

// Who gets rights on a company's database, from where.
struct CompanyRights {
    QString company;
    QString host = {};      // besides this computer; empty: nobody
    QString otherHost = {}; // of the partner that copies the server
    bool onlyReports = false;
    bool keepClients = false; // the account of the client programs stays as it is
    bool onlyFlush = false;   // nobody gets anything; the server reads its accounts anew
    bool dropFirst = false;   // also what the accounts may do with other companies
};

class Company {
public:
    const QString &Result() const { return m_result; }
    const QString &Identifier() const { return m_identifier; }
    const QString &Name() const { return m_name; }

    // All of it, or nothing: whatever fails, what was made before is taken back. Takes up to a minute.
    bool Create(const NewCompany &wanted);
    bool Destroy(const ServerAddress &server, const QString &identifier, const QString &folder);

    bool getNameByIdentifier(const ServerAddress &server, const QString &identifier);

    // The directory (Company_directory.cpp). The row's identifier, empty when there is none; and how many
    // companies the database server has.
    QString CreateInCompDirectory(const ServerAddress &directory, const NewCompany &wanted,
                                  int *companies = nullptr);
    bool DeleteFromCompDirectory(const ServerAddress &directory, const QString &identifier);
    int SrvPortMax(const ServerAddress &directory);

    // The company's own services on this computer; a bit each for central, monitor and supervisor.
    // With install they are there and run or not, as start says; without it they are gone.
    static constexpr int AllServices = 7;
    bool Services(const QString &identifier, int services, bool install, bool start,
                  const ServerAddress &server, const QString &folder, bool &hasChanged);

    // Makes the database with all that belongs to it, and the linked copy on the main server when that is
    // another one; onlyCopy: that copy anew, for a company that has its database. Takes nothing back.
    bool DatabaseCreate(const QString &identifier, const NewCompany &wanted, bool onlyCopy = false);
    // With an administrator's connection.
    bool DatabaseGrantPermissions(odbc::Connection &server, const CompanyRights &rights, QString &error);
    // The client programs can't open anything on that server any more.
    bool DBUserClientRevoke(const ServerLogin &administrator);

    // Where the server is stored to be: its public address, for instance.
    static QString HostResolve(const QString &host);
    // An address or a name of this computer is 127.0.0.1. Throws a Refusal when the system can't tell its
    // addresses.
    static QString IPto127(const QString &address);
    static QString StrTemplatePath();

private:
    // False: Result() tells why.
    bool attempt(const QString &member, const std::function<void()> &work, const QString &where = {});
    void make(const ServerAddress &directory, const NewCompany &wanted);
    void takeBack(const ServerAddress &directory, const NewCompany &wanted);
    // A server that is just away gets half a minute to come back.
    static bool insist(const std::function<bool()> &work);
    bool remove(const ServerAddress &server, const QString &identifier, const QString &folder,
                bool hasServices);
    void removeServices(const ServerAddress &server, const QString &identifier, const QString &folder);
    void makeDatabase(const QString &identifier, const NewCompany &wanted, bool onlyCopy);
    void grantOrRefuse(ServerConnection &server, const CompanyRights &rights, const QString &text);
    bool DirDelete(const QString &path);
    void fail(const QString &member, const RunTimeError &error, const QString &where = {});

    QString m_result;
    QString m_identifier;
    QString m_name;
    // What has been begun, and is to be taken back.
    bool m_hasDatabase = false;
    bool m_hasCopy = false;
    bool m_hasServices = false;
};

// Lets the windows be drawn meanwhile; what is typed and pressed waits. May be over before.
void pause(int milliseconds, const std::function<bool()> &isOver = {});

} // namespace console
