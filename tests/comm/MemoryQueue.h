// Packets in memory, for the side of a connection that has no files.
#pragma once
#include "comm/CommPort.h"

// Stands in for the file-based queue: a test fills `packets` by name and reads `received`
// afterwards. Asking about an unknown name through `[]` adds an empty packet that can be opened.
class MemoryQueue : public CommQueue {
public:
    bool keepsRefused = false;
    struct Packet {
        QString destinations;
        QStringList messages; // "id~content~change~"
        bool canOpen = true;
        bool isReleased = false;
    };

    int messageCount(const QString &packet) override { return int(packets[packet].messages.size()); }
    VarnekCom::PacketStart start(const QString &packet) override {
        if (!packets[packet].canOpen)
            return VarnekCom::CannotOpen;
        return packets[packet].messages.isEmpty() ? VarnekCom::NoMessages : VarnekCom::Usable;
    }
    // Takes messages in order until `atMost` or until the next would bring the frame, with 19
    // characters to spare, up to `frameSize`. With 1000 characters taken and a frame of 2048, 1028
    // more still fit, 1029 do not. The first message goes in at any length, or a long one would
    // block the packet.
    std::optional<VarnekCom::PacketPart> read(const QString &packet, int atMost, int frameSize) override {
        VarnekCom::PacketPart part{packets[packet].destinations, {}, 0};
        for (const QString &message : packets[packet].messages) {
            if (part.count == atMost ||
                (part.count > 0 && part.messages.size() + message.size() + 19 >= frameSize))
                break;
            part.messages += message;
            ++part.count;
        }
        return part;
    }
    // Gives -1 for a packet that cannot be opened, otherwise three for each message left: two
    // removed of five give 9.
    int removeSent(const QString &packet, int count) override {
        if (!packets[packet].canOpen)
            return -1;
        packets[packet].messages.remove(0, count);
        return int(packets[packet].messages.size()) * 3;
    }
    void remove(const QString &packet) override { packets.remove(packet); }
    bool mustArrive(const QString &) override { return keepsRefused; }
    void release(const QStringList &names, int exchangeState) override {
        for (const QString &name : names) {
            // `contains` comes first because `[]` would create the packet.
            if (exchangeState >= CommPort::Sending && packets.contains(name))
                packets[name].isReleased = true;
        }
    }
    void receive(const VarnekCom::Message &message) override {
        // Noted before the throw, so a test also sees the message that failed.
        received.append(message.id + u'/' + message.sender + u'/' + message.content + u'/' + message.change);
        if (message.content == QStringLiteral("[??]"))
            throw std::runtime_error("unknown");
    }

    QMap<QString, Packet> packets;
    QStringList received;
};
