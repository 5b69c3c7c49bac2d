// The connections of a port that anybody may open. Whoever opens more than the system has room for ends the
// oldest ones, which had the longest time to say something.
#pragma once
#include <QList>
#include <QPointer>
#include <QTcpSocket>
#include <sys/resource.h>

class LatestSockets {
public:
    explicit LatestSockets(qsizetype most) : m_most(most) {}

    void add(QTcpSocket *socket) {
        m_sockets.removeIf([](const QPointer<QTcpSocket> &open) { return !open; });
        m_sockets.append(socket);
        if (m_sockets.size() > m_most)
            m_sockets.takeFirst()->abort();
    }

    // Once at the start: the usual 1024 open files are few for a plant's terminals.
    static void makeRoom() {
        constexpr rlim_t files = 8192;
        rlimit limit{};
        if (::getrlimit(RLIMIT_NOFILE, &limit) == 0 && limit.rlim_cur < files) {
            limit.rlim_cur = std::min(files, limit.rlim_max);
            ::setrlimit(RLIMIT_NOFILE, &limit);
        }
    }

private:
    qsizetype m_most;
    QList<QPointer<QTcpSocket>> m_sockets;
};
