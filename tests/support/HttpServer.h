// A small HTTP server on 127.0.0.1 with a thread of its own, for clients that block.
#pragma once
#include <QByteArray>
#include <QByteArrayList>
#include <QString>
#include <functional>
#include <memory>

class HttpServer {
public:
    // What the server sends for a request: the whole answer with its head. An empty one closes the
    // connection.
    using Handler = std::function<QByteArray(const QByteArray &request)>;

    explicit HttpServer(Handler handler);
    ~HttpServer();

    QString address() const; // "http://127.0.0.1:port/"
    int port() const;
    // The requests so far, each with head and body.
    QByteArrayList requests() const;

    static QByteArray answer(int status, const QByteArray &reason, const QByteArray &body,
                             const QByteArray &headers = {});

private:
    class Impl;
    std::unique_ptr<Impl> m_impl;
};
