// What waits for one terminal, in the table SyBu until the terminal has taken it.
#pragma once
#include "comm/CommQueue.h"
#include "station/TableRows.h"

#include <QSet>
#include <functional>

class TerminalQueue : public CommQueue {
public:
    using Receiver = std::function<void(const VarnekCom::Message &message)>;
    // The content of a change of the terminal's own that comes back to it.
    static constexpr QLatin1StringView own{"Own"};
    TerminalQueue(QString terminal, Receiver receiver)
        : m_terminal(std::move(terminal)), m_receiver(std::move(receiver)) {}

    // Throws when they could not be stored.
    static void add(const QStringList &terminals, const QList<VarnekCom::Message> &messages);
    // The content of a message that stands for a table: its change makes room for the rows. They are read
    // when their turn comes, in portions, and what changes meanwhile comes behind them, too.
    static QString wholeTable(const QString &from, const QString &to, int changes);
    // The rows of the tables that still wait for the terminal like this.
    static QStringList idsToCome(const QString &terminal, const QString &table);
    static QSet<QString> terminalsWithMessages();
    // Who has got the machines' states as a whole table since the last call. What is told at once has
    // overtaken it.
    static QStringList takeOvertaken();
    static bool hasMessages(const QString &terminal);
    // Others' changes of a table that the terminal has got since the stamp, an hour ago at most.
    static QStringList deliveredSince(const QString &terminal, const QString &table, const QString &stamp);
    // And those that still wait for it.
    static QStringList changesSince(const QString &terminal, const QString &table, const QString &stamp);
    // The rows among them that were new to the terminal.
    static QStringList insertedSince(const QString &terminal, const QString &table, const QString &stamp);

    int messageCount(const QString &packet) override;
    VarnekCom::PacketStart start(const QString &) override { return VarnekCom::Usable; }
    std::optional<VarnekCom::PacketPart> read(const QString &packet, int atMost, int frameSize) override;
    int removeSent(const QString &packet, int count) override;
    void remove(const QString &) override {} // there is nothing but its messages
    bool mustArrive(const QString &terminal) override;
    void release(const QStringList &, int) override {}
    void receive(const VarnekCom::Message &message) override { m_receiver(message); }

private:
    struct Handover {
        QString row;
        TableRows rows;
        QStringList changes; // of the portion at hand, which are still to be sent
    };
    void follow(const QString &row, const QString &content, const QString &change);
    void readPortion();
    QStringList meetWaiting();

    QString m_terminal;
    Receiver m_receiver;
    std::optional<Handover> m_table; // whose turn it is
    QStringList m_lastRead;          // row ids
    QStringList m_lastChanges;
};
