// The protocol between a terminal and the central station. It takes each received frame and tells which one
// to send; it never touches the connection.
#pragma once
#include "comm/CommQueue.h"

#include <QObject>
#include <memory>

class CommPort : public QObject {
    Q_OBJECT
public:
    explicit CommPort(std::unique_ptr<CommQueue> queue = std::make_unique<PacketFileQueue>(),
                      QObject *parent = nullptr);

    // Longer ones are never taken; two texts and what names their way.
    static constexpr int LongestFrame = 65536;

    // Settings
    QString StrDeviceName;        // at most 8 characters; with a longer one no frame leaves
    QString StrDevToFind;         // who gets the packets: "CENTRAL" while there are any
    bool BolAddTime = false;      // frames that tell of presence carry the time too
    int LngMsgBunch = 2048;       // characters of a data frame; a longer message goes alone
    int IntMaxWait = 2;           // unanswered questions until the connection counts as dead
    int LngPortCheckTimeOut = 15; // seconds of silence or standstill
    int IntCommTried = 0;         // questions since data last arrived; the link sets it to 0 when some does
    // Of the program; frames are taken only with one of 10 characters.
    static QString StrCompanyIdentifier();

    enum State { Idle = 0, Asking = 1, Sending = 2, Receiving = 3 };
    int IntCommState() const { return m_state; }
    int LngCommNumber() const { return m_number; } // messages of this exchange so far
    int LngCommTotal() const { return m_total; }
    float SngProgress() const { return m_progress; } // 0 to 1
    bool BolProgress() const { return m_hasProgress; }
    QString StrOut() const { return m_out; } // the frame to send
    QString StrCommDevice() const { return m_peer; }
    qint64 LngLastAck() const { return m_lastReceipt; }

    // What became of a frame. Above 0 StrOut holds an answer that must be sent.
    enum Result {
        Ignored = 0,
        Granted = 1,
        Announced = 2,
        Ready = 3,
        DataSent = 4,
        TakenAndOwnFollow = 5,
        AllTaken = 6,
        Taken = 7,
        Ended = 11, // what follows in the same block belongs to nothing any more
        Present = 12,
        SentAgain = 13,
        ReceiptSent = 14,
        Failed = 15,
        AllSent = -1,
        PeerPresent = -2,
        PeerEnded = -3,
        Noted = -4,
    };
    int Process(const QString &frame);

    // These put a frame into StrOut.
    void SendWho(bool hasMessages);
    void SendInitiate(const QString &parameters);
    void SendDirect(const QString &payload);
    void SendAck(qint64 number);
    qint64 SendReqAck(); // the number that the receipt will have

    // To be asked from a timer while the connection is up.
    enum Management {
        Nothing = 0,
        AskToSend = 2,
        ShowPresence = 3,
        ConnectionDead = -4,
        ExchangeStalled = -5
    };
    int CommManage(bool hasPackets);
    // Ends the exchange. What was not acknowledged is sent again in a later one.
    void Reset();

    void AddToPacketsToSend(const QString &packet) { m_packets.append(packet); }
    void ClearPacketsToSend() { m_packets.clear(); }

    // Is this received text a whole frame? Its end may still be on the way.
    enum Completeness { Incomplete, PerhapsWhole, Whole };
    Completeness completeness(QStringView frame) const;

    // Characters that no user text may have, because frames and messages are made of them.
    static bool ForbiddenChars(QStringView text, bool allowSquareBrackets = false);
    static QString ForbiddenChars_String() { return QStringLiteral("~ # | ' ]"); }

signals:
    // A message that came at once, outside an exchange.
    void RecDirect(const VarnekCom::Message &message);
    void AckAnswReq(qint64 number);
    void CommStateChanged(int state);
    // The other side has refused the same messages three times. They stay, and the exchange has ended.
    void messagesRefused();
    // The options that the central station has for this terminal. The answer is SendInitiate("1").
    void optionsReceived(const QString &parameters);

private:
    int answer(const QString &frame);
    bool isOurs(QStringView frame) const;
    bool isOursAndEnded(QStringView frame) const;
    void setState(State state);
    QString frame(const char *kind, const QString &rest = {}) const;
    QString ownFrame(const char *kind) const;
    static QString countText(int count);
    static int countIn(QStringView frame); // behind the two characters of the kind; -1 when there is none
    void notePeer(QStringView frame);

    int takeDirect(const QString &frame);
    int takeReceiptRequest(const QString &frame);
    int takeReceipt(const QString &frame);
    int takePresence(const QString &frame);
    int takePresenceAnswer(const QString &frame);
    int takeQuestion(const QString &frame);
    int takeOptions(const QString &frame);
    int takeEnd(const QString &frame);

    // Receiving messages (CommPort_receiving.cpp)
    int takeAnnouncement(const QString &frame);
    int takeData(const QString &frame);
    void deliver(const QStringList &fields, int messages);
    int askAgain(Result result);
    int acknowledgeData();

    // Sending messages (CommPort_sending.cpp)
    bool selectPackets();
    bool startPacket();
    int takeGrant(const QString &frame);
    int takeReady(const QString &frame);
    int takeAcknowledgement(const QString &frame);
    int takeRefusal(const QString &frame);
    int sendData();
    int goOn();
    int endExchange();

    std::unique_ptr<CommQueue> m_queue;
    State m_state = Idle;
    QString m_out;
    QString m_peer;
    QString m_lastDestinations; // of the data frame received last
    qint64 m_lastReceipt = 0;

    int m_number = 0;
    int m_total = 0;
    float m_progress = 0;
    bool m_hasProgress = false;

    QStringList m_packets;
    qsizetype m_current = 0;    // the packet that is being sent
    int m_messagesInFlight = 0; // in the last data frame
    QString m_lastFrame;
    int m_refusals = 0; // of the last data frame

    // Ticks of the moments that time-outs count from.
    qint64 m_lastReception;
    qint64 m_lastQuestion;
    qint64 m_lastStep;
    int m_numberAtLastStep;
};
