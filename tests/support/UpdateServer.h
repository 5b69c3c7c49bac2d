// A real update server: a folder, served over FTP with TLS and a certificate of its own.
#pragma once
#include <QProcess>
#include <QTemporaryDir>

class UpdateServer {
public:
    enum Kind { Tls, Plain };
    explicit UpdateServer(Kind kind = Tls);
    ~UpdateServer();

    int port() const { return m_port; }
    void stop();       // nobody listens any more
    void keepSilent(); // connections stay, without an answer
    QString certificate() const { return m_folder.filePath(QStringLiteral("certificate.pem")); }
    // A file of the server; its folders are made.
    void put(const QString &name, const QByteArray &content) const;
    QString filePath(const QString &name) const { return m_folder.filePath(QStringLiteral("files/") + name); }

private:
    QTemporaryDir m_folder;
    QProcess m_process;
    int m_port = 0;
};
