// A small HTTP server: one request a connection, answered at once.
#pragma once
#include "station/LatestSockets.h"

#include <QByteArray>
#include <QHash>
#include <QTcpServer>
#include <functional>

struct HttpRequest {
    QString method;
    QString path; // decoded, without the query
    QHash<QString, QString> parameters;
    QByteArray body;

    QString operator[](const QString &name) const { return parameters.value(name); }
};

struct HttpReply {
    int status = 200;
    QByteArray body = {};
    QByteArray type = "text/plain; charset=utf-8";
};

class HttpServer : public QTcpServer {
    Q_OBJECT
public:
    using Handler = std::function<HttpReply(const HttpRequest &request)>;
    explicit HttpServer(Handler handler, QObject *parent = nullptr);

private:
    struct Arriving {
        QByteArray head; // empty until it is whole
        qint64 bodyLength = 0;
    };
    void read(class QTcpSocket *socket, Arriving &request);
    void answer(QTcpSocket *socket, const QByteArray &head, const QByteArray &body);

    Handler m_handler;
    LatestSockets m_open{500};
    qint64 m_arriving = 0; // bytes of all bodies that are on their way
};
