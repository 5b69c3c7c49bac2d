// The terminal's connection to the central station: asks it for a port of its own, holds the session there,
// hands what arrives to the protocol and sends what waits. A program has one; the message sender finds it
// through VarnekCom::link.
#pragma once
#include "comm/CommPort.h"
#include "comm/FrameCutter.h"
#include "platform/tcp.h"

#include <QTimer>

class CentralLink : public QObject {
    Q_OBJECT
public:
    explicit CentralLink(QObject *parent = nullptr);
    ~CentralLink() override;

    CommPort Comm;

    // After a company was opened: takes its options over, and looks through everything that waits.
    void start();
    // After those of the link were changed on this terminal.
    void useOptions();
    // To be called every program().options->CheckMessagesEvery milliseconds. Does nothing while a received
    // frame or another tick is being worked on: both may show a message and wait.
    void tick();

    // Begins a new connection, unless one is being made for this terminal's name.
    void PortCommOpen();
    void PortCommClose();
    // Closes the connection and marks the link as lost.
    void PortHardReset();
    // Dropped while there is no connection.
    void SendToPort(const QString &text);
    // Shows that this terminal is there; the other side answers.
    void SendWhoToPort(bool hasMessages);
    // Greets the central station after its options have arrived.
    void CommInitiate();
    // Tells the central station who works here, once it has given this terminal a port.
    void SessionOpen();
    // Takes a text as if it had arrived on the connection.
    void sckConnDataWaiting(const QString &text);

    QString StrSckConnToCentralError() const { return m_error; } // empty once a session is there
    QString localAddress() const { return m_socket.localAddress(); }

    // What the next tick with an idle protocol does.
    bool BolManageBuffer = true; // a part of the incoming buffer
    bool BolManageMsg = true;    // collect the packets that wait

    // Keeps the answers to presence frames with the times that they carry. The first one after
    // correctClockSoon() sets the program's clock.
    void StartTrace();
    void StopTrace();
    QStringList trace() const { return m_trace; }
    void correctClockSoon();

signals:
    // This terminal's options are others: the central station has sent them, or somebody has changed them.
    void optionsChanged();

private:
    enum Stage {
        Down,
        Requesting, // connecting to the station's own port
        Asked,      // for a port of our own
        Granted,    // the next tick connects to it
        Joining,    // connecting to the port of our own
        InSession,
    };
    void PortOpen(int port, Stage stage);
    void enter(Stage stage);
    bool isOpening() const;
    void connected();
    void failed(int number, const QString &description);
    void closed();
    void rememberOpening();

    void takeRest();
    void takePortReply(const QString &reply);
    void takeData();
    void processBlocks();
    void processFrame(const QString &frame);
    int processTogether(const QString &frame);
    void takeOptions(const QString &options);

    // Steps of a tick
    void joinSession();
    void manageMessages();
    void SuperviseLink();
    void completeCopies();
    static bool isOnDemand(); // its pauses are meant
    void closeWhenIdle();
    void reopen();

    void CollectTrace(const QString &frame);
    void hideSyncNotice();
    void CorrectClockFromCentral();
    void askForTime();
    void superviseClock();

    tcp::Client m_socket;
    QString m_error;
    Stage m_stage = Down;
    int m_sessionPort = 0;
    int m_idleTicks = 0;
    bool m_reopenedForPackets = false;
    bool m_mayHaveMissedChanges = false;
    bool m_hadSession = false;
    bool m_isCatchingUp = false; // what was stored without a session goes before anything new
    bool m_isRefused = false;    // what this terminal has recorded, until the next session
    bool m_isTicking = false;
    QList<std::pair<qint64, std::function<void()>>>
        m_unconfirmed; // direct frames: receipt, what if it is lost

    // What has arrived and is not processed yet.
    QString m_portReply;
    QStringList m_blocks;
    FrameCutter m_cutter{Comm};
    QStringList m_frames;
    QTimer m_restTimer{this}; // for a text that may go on
    bool m_isProcessing = false;

    QStringList m_trace;
    bool m_isTracing = false;
    bool m_showsSync = false; // the notice that the clock is being set
    bool m_clockCorrectionPending = true;
    bool m_hasStationTime = false; // the program's clock
    qint64 m_clockLead;            // of the computer's clock

    // Ticks of the moments that time-outs count from.
    qint64 m_requestStart;
    qint64 m_stageStart = 0;
    qint64 m_traceStart = 0;
    qint64 m_timeAsked = 0;
};
