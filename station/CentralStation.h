// The central station: gives terminals their ports, takes their messages once each, carries out what it has
// to, and passes the messages on.
#pragma once
#include "station/Interval.h"
#include "station/LatestSockets.h"
#include "station/LongAway.h"
#include "station/TerminalSession.h"
#include "station/database.h"
#include "station/entryConflicts.h"
#include "station/handedOver.h"
#include "station/missedUpdates.h"
#include "station/orderConflicts.h"
#include "station/timeLine.h"
#include "station/workOrders.h"

#include <map>

class CentralStation : public QObject {
    Q_OBJECT
public:
    explicit CentralStation(QObject *parent = nullptr);
    ~CentralStation() override;

    // Port 0: a free one, and free ones for the terminals too. Else theirs are above it.
    bool listen(const QHostAddress &address, int port);
    int port() const { return m_requests.serverPort(); }
    // While it is off nobody gets a connection, and terminals keep their messages.
    void setOn(bool on);

    // Every row of the tables, for a terminal that works on copies.
    void sendRows(const QString &terminal, const QStringList &tables);
    // To be called when the database may have got states that no terminal was told of.
    void doubtPresentStates();
    // At once to every connected terminal, or to those of a list.
    void tellTerminals(const QString &content, const QString &except = {});
    void tellTerminals(const QStringList &terminals, const QString &content);
    // To be called each second.
    void tick();
    void endSessions();

    // Carries out a message for the station, inside the transaction that takes it.
    std::function<void(const VarnekCom::Message &message)> handle;
    // After the commit: other programs may see what was done now.
    std::function<void()> taken;

signals:
    void connectionChanged(const QString &terminal, int port, bool isConnected);

private:
    void takePort();
    void answerRequest(QTcpSocket *socket, const QString &request);
    TerminalSession *sessionFor(const QString &terminal);
    bool freePort();

    bool take(const QList<TerminalMessage> &messages, TerminalSession::Delivery delivery);
    QList<TerminalMessage> withoutRepeated(const QList<TerminalMessage> &messages,
                                           TerminalSession::Delivery delivery);
    void tellPresent(const TerminalMessage &message);
    void forgetTaken(const QString &terminal);
    // What the messages of one transaction have to be followed by.
    struct Aftermath {
        timeLine::Touched timeLines;
        EntryConflicts entries;
        HandedOver handedOver;
        MissedUpdates missed;
        OrderConflicts orders;
        workOrders::Touched sums;
    };
    void store(TerminalMessage &message, Aftermath &aftermath);
    void carryOut(const TerminalMessage &message, bool writes);
    bool writes(const TerminalMessage &message) const;
    bool haveCopies() const; // any terminal
    void keepForTerminals(TerminalMessage message);
    bool mayStillReadOthers(const QString &terminal);
    QHash<QString, qint64> m_hadMessages; // when, by terminal
    void passOn(const TerminalMessage &message);
    void sendToTerminal(TerminalSession &session, const QString &content);
    void keepForCopies(const QString &change) const;
    void tellCopies(const QString &change);
    void sendPresentStates();

    void readTerminals();
    void sendChangedOptions();
    void processDatabaseMessages();

    struct Terminal {
        QString id;
        bool hasCopies = false; // works on copies of the tables, and must get every change
    };
    QList<Terminal> m_terminals;
    bool isKnown(const QString &terminal) const;
    bool hasCopies(const QString &terminal) const;
    QStringList m_uninformed; // with copies; the machines' present states may be news for them

    LongAway m_longAway;

    bool m_isOn = true;
    QTcpServer m_requests;
    LatestSockets m_openRequests{2000};
    std::map<QString, TerminalSession *> m_sessions; // by terminal
    QString m_lastOptions;
    std::map<QString, Interval> m_cleaning; // by terminal
};
