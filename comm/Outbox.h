// Where outgoing messages wait until the database transaction that they belong to is decided, and the packet
// files that take them then. Only the message sender uses it.
#pragma once
#include "comm/waitingChanges.h"
#include "core/db/EDB.h"
#include "platform/recordstore.h"

#include <QHash>
#include <QSet>
#include <functional>

struct OutgoingMessage {
    QString destinations;
    QString id;
    QString content;
    QString change;
};

class Outbox {
public:
    static Outbox &instance();

    // Inside a transaction the message waits for the commit; else it is stored now.
    bool add(const OutgoingMessage &message, QString &error) { return add(std::vector{message}, error); }
    bool add(const std::vector<OutgoingMessage> &messages, QString &error);
    // For a change that is made next, outside of transactions: its mark tells what becomes of the message. A
    // row that is inserted needs none: whether it is there tells.
    bool addBefore(const TransactionMark &mark, const OutgoingMessage &message, QString &error);
    bool addBeforeInsertion(const OutgoingMessage &message, QString &error);
    // Takes back what the add just before brought.
    void takeBackLast();
    // The server was lost: nothing joins what was stored before it is known what became of it.
    void keepUndecided();
    // Something to do after the commit; never after a rollback.
    void afterCommit(std::function<void()> action) { m_afterCommit.push_back(std::move(action)); }
    // Others are going to change or delete this packet.
    void letGo(const QString &packet);

    // Takes messages back whose transaction was never committed: the program was killed, or the server lost,
    // in between. False: the server can't tell now. Costs nothing while all is known.
    bool settle();
    // After that: may this packet hold such messages?
    bool isUndecided(const QString &reserved) const { return !m_isSettled && !reserved.isEmpty(); }

private:
    Outbox();

    // What one packet gets; a new packet begins with its header.
    struct Addition {
        QString packet;
        RecordFile::Addition content;
        std::shared_ptr<RecordFile> file;
        bool isNew = false;
        bool isWritten = false;
    };
    struct Open {
        QString packet;
        std::shared_ptr<RecordFile> file;
    };

    bool store(const std::vector<OutgoingMessage> &messages, const TransactionMark &mark, QString &error);
    bool prepare(const std::vector<OutgoingMessage> &messages, QString &error);
    void note(const TransactionMark &mark);
    bool write(const TransactionMark &mark, QString &error);
    static bool writeAlone(Addition &addition, QString &error);
    void takeBackStored();
    void finish(bool committed);
    void closePackets();
    bool reopen(const Open &packet);
    Open findPacket(const QString &destinations);
    Open createPacket(const OutgoingMessage &first);
    QString distinctId(const OutgoingMessage &message);

    std::vector<OutgoingMessage> m_waiting;
    size_t m_addedLast = 0;
    using Actions = std::vector<std::function<void()>>;
    Actions m_afterCommit;
    std::vector<Addition> m_stored; // by the last call of store()
    TransactionMark m_mark;         // of the transaction that is being committed, or undecided
    Actions m_undecidedActions;
    bool m_committing = false;
    bool m_isSettled = false;
    std::optional<waitingChanges::Unfinished> m_unfinished; // from the packets to the local copies

    // Packets stay open, because opening one costs more than adding a message. By destinations.
    QHash<QString, Open> m_open;
    QString m_owner; // folder and company that they belong to
    QSet<size_t> m_sent;
};
