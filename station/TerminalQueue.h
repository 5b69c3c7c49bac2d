// What waits for one terminal, in the table SyBu until the terminal has taken it.
#pragma once
#include "comm/CommQueue.h"

#include <QSet>
#include <functional>

class TerminalQueue : public CommQueue {
public:
    using Receiver = std::function<void(const VarnekCom::Message &message)>;
    TerminalQueue(QString terminal, Receiver receiver)
        : m_terminal(std::move(terminal)), m_receiver(std::move(receiver)) {}

    // Throws when they could not be stored.
    static void add(const QStringList &terminals, const QList<VarnekCom::Message> &messages);
    static QSet<QString> terminalsWithMessages();
    static bool hasMessages(const QString &terminal);
    // The changes of a table that the terminal has got since the stamp, an hour ago at most, and those that
    // still wait for it.
    static QStringList changesSince(const QString &terminal, const QString &table, const QString &stamp);

    int messageCount(const QString &packet) override;
    VarnekCom::PacketStart start(const QString &) override { return VarnekCom::Usable; }
    std::optional<VarnekCom::PacketPart> read(const QString &packet, int atMost, int frameSize) override;
    int removeSent(const QString &packet, int count) override;
    void remove(const QString &) override {} // there is nothing but its messages
    bool mustArrive(const QString &terminal) override;
    void release(const QStringList &, int) override {}
    void receive(const VarnekCom::Message &message) override { m_receiver(message); }

private:
    QString m_terminal;
    Receiver m_receiver;
    QStringList m_lastRead; // row ids
    QStringList m_lastChanges;
};
