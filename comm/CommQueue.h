// The messages that the framed protocol carries: where those to send wait, and who takes those that arrive.
#pragma once
#include "comm/VarnekCom.h"

class CommQueue {
public:
    virtual ~CommQueue() = default;

    // Of a packet; 0 or less when nobody needs it.
    virtual int messageCount(const QString &packet) = 0;
    // From now on the packet takes no more messages.
    virtual VarnekCom::PacketStart start(const QString &packet) = 0;
    virtual std::optional<VarnekCom::PacketPart> read(const QString &packet, int atMost, int frameSize) = 0;
    // How much is left in the packet; -1 when it can't be reached now.
    virtual int removeSent(const QString &packet, int count) = 0;
    virtual void remove(const QString &packet) = 0;
    // Must what the other side refuses to read stay? Its messages are then the only copy.
    virtual bool mustArrive(const QString &packet) = 0;
    // An exchange ended in that state (2 sending, 3 receiving): packets may take messages again.
    virtual void release(const QStringList &packets, int exchangeState) = 0;
    virtual void receive(const VarnekCom::Message &message) = 0;
};

// The packet files of a terminal.
class PacketFileQueue : public CommQueue {
public:
    int messageCount(const QString &packet) override;
    VarnekCom::PacketStart start(const QString &packet) override;
    std::optional<VarnekCom::PacketPart> read(const QString &packet, int atMost, int frameSize) override;
    int removeSent(const QString &packet, int count) override;
    void remove(const QString &packet) override;
    bool mustArrive(const QString &packet) override;
    void release(const QStringList &packets, int exchangeState) override;
    void receive(const VarnekCom::Message &message) override;
};
