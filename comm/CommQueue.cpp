#include "comm/CommQueue.h"

#include "core/system/ProgramState.h"

int PacketFileQueue::messageCount(const QString &packet) {
    const auto header = VarnekCom::ReadPacketHeader(packet);
    return header ? header->messages : -1;
}

VarnekCom::PacketStart PacketFileQueue::start(const QString &packet) {
    return VarnekCom::StartPacket(packet);
}

std::optional<VarnekCom::PacketPart> PacketFileQueue::read(const QString &packet, int atMost, int frameSize) {
    return VarnekCom::ReadPacketMessages(packet, atMost, frameSize);
}

int PacketFileQueue::removeSent(const QString &packet, int count) {
    // All of them go with their packet: to empty it first would wait for the disk four times more.
    if (messageCount(packet) == count)
        return VarnekCom::DeletePacket(packet) ? 0 : -1;
    return VarnekCom::RemoveSentMessages(packet, count);
}

void PacketFileQueue::remove(const QString &packet) {
    VarnekCom::DeletePacket(packet);
}

// A terminal that works on copies has no other way to deliver.
bool PacketFileQueue::mustArrive(const QString &) {
    return program().device.KI;
}

void PacketFileQueue::release(const QStringList &packets, int exchangeState) {
    VarnekCom::ReleasePackets(packets, 0, int(packets.size()) - 1, exchangeState);
}

void PacketFileQueue::receive(const VarnekCom::Message &message) {
    VarnekCom::ReceiveMessage(message);
}
