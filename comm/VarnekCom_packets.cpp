#include "comm/Outbox.h"
#include "comm/VarnekCom.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace VarnekCom {
namespace {

constexpr int headerRecords = 5;
constexpr int messageRecords = 3;
constexpr int frameOverhead = 19; // of a data frame, beside its messages
constexpr auto packetPrefix = "A"_L1;
constexpr auto scratchPrefix = "TEMP"_L1;

// Reads the header and leaves the file on the first message.
std::optional<PacketHeader> readHeader(RecordFile &file) {
    QStringList values;
    file.first();
    for (const auto id : {"C"_L1, "T"_L1, "R"_L1, "Fr"_L1, "To"_L1}) {
        if (file.atEnd() || file.text(0) != id)
            return {};
        values << file.text(1);
        file.next();
    }
    if (values[0] != program().company.CurrentCompanyId)
        return {};
    return PacketHeader{values[1], values[2], values[3], values[4],
                        (file.count() - headerRecords) / messageRecords};
}

// Packets are written message by message as a whole. Should one be damaged all the same, the message that
// lacks a record goes, and no text is joined with another one's change.
void dropBrokenMessages(RecordFile &file) {
    std::vector<QString> ids;
    for (file.first(); !file.atEnd(); file.next())
        ids.push_back(file.text(0));
    std::vector<bool> whole(ids.size(), false);
    std::fill_n(whole.begin(), std::min<size_t>(headerRecords, whole.size()), true);
    bool anyBroken = false;
    for (size_t at = headerRecords; at < ids.size();) {
        const bool good =
            at + 2 < ids.size() && ids[at] == u'D' && ids[at + 1] == u'S' && ids[at + 2] == u'Q';
        const size_t length = good ? messageRecords : 1;
        std::fill_n(whole.begin() + std::ptrdiff_t(at), length, good);
        anyBroken |= !good;
        at += length;
    }
    if (!anyBroken || !file.begin())
        return;
    qWarning().noquote() << file.path() << "dropped a damaged message";
    file.first();
    for (const bool keep : whole)
        keep ? file.next() : file.remove();
    file.commit();
}

bool openPacket(RecordFile &file, const QString &packet, RecordFile::Mode mode) {
    Outbox::instance().letGo(packet);
    // A program keeps the packets that it fills: a second one on the same folder can't wait for them.
    file.setPatience(100);
    return VarnecPDB::OpenPdbTable(file, packet, false, mode);
}

// Changing a packet takes some room for itself, also when messages go out of it. This file keeps it free, or
// on a full disk no message could leave any more.
class Reserve {
public:
    // Tries once more with that room. True when the change was made.
    template <typename Change>
    static bool change(const Change &make) {
        const bool made = make() || (QFile::remove(path()) && make());
        if (made)
            keep();
        return made;
    }
    static void keep() {
        QFile file(path());
        if (file.exists())
            return;
        const QByteArray room(1 << 18, 'x');
        if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) || file.write(room) != room.size())
            file.remove();
    }

private:
    static QString path() { return VarnecPDB::PdbFolder() + u"/reserve"_s; }
};

bool writeState(const QString &packet, const QString &state, const QString &reserved) {
    RecordFile file;
    if (!openPacket(file, packet, RecordFile::ReadWrite) || !readHeader(file))
        return false;
    bool good = file.begin();
    if (!state.isEmpty())
        good = good && file.find(0, u"T"_s) && file.update({{u"Content"_s, state}});
    // Messages that leave are decided.
    if (state == u'E')
        good = good && file.find(0, u"R"_s) && file.update({{u"Content"_s, QString()}});
    if (!reserved.isEmpty())
        good = good && file.find(0, u"R"_s) && file.update({{u"Content"_s, reserved}});
    return good && file.commit();
}

int takeOut(const QString &packet, int messages) {
    RecordFile file;
    if (!openPacket(file, packet, RecordFile::ReadWrite))
        return -1;
    if (!readHeader(file) || !file.begin())
        return -1;
    for (int record = 0; record < messages * messageRecords && !file.atEnd(); ++record) {
        if (!file.remove())
            return -1;
    }
    const int left = file.count() - headerRecords;
    return left >= 0 && file.commit() ? left : -1;
}

// A packet that was sent must not come back after a power cut.
bool writeFolder() {
    const int folder =
        ::open(QFile::encodeName(VarnecPDB::PdbFolder()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const bool isWritten = folder >= 0 && ::fsync(folder) == 0;
    if (folder >= 0)
        ::close(folder);
    return isWritten;
}

} // namespace

QStringList ListPackets() {
    // Without a company every packet would look like another one's.
    if (program().company.CurrentCompanyId.isEmpty())
        return {};
    return VarnecPDB::ListPdbTables(packetPrefix);
}

std::optional<PacketHeader> ReadPacketHeader(const QString &packet) {
    RecordFile file;
    if (!openPacket(file, packet, RecordFile::Read))
        return {};
    return readHeader(file);
}

bool KeepsMessages(const QString &packet) {
    RecordFile file;
    // A file that another program holds just now is no reason to lose its messages.
    if (!openPacket(file, packet, RecordFile::ReadWrite))
        return !file.isDamaged();
    dropBrokenMessages(file);
    const auto header = readHeader(file);
    return header && header->messages > 0;
}

void CleanPacketFiles() {
    Outbox::instance(); // follows transactions from now on
    for (const QString &packet : ListPackets()) {
        if (!KeepsMessages(packet))
            DeletePacket(packet);
    }
    for (const QString &scratch : VarnecPDB::ListPdbTables(scratchPrefix))
        VarnecPDB::DeletePdbFile(scratch);
    Reserve::keep();
}

bool SetPacketState(const QString &packet, const QString &state, const QString &reserved) {
    return Reserve::change([&] { return writeState(packet, state, reserved); });
}

PacketStart StartPacket(const QString &packet) {
    RecordFile file;
    if (!openPacket(file, packet, RecordFile::Read))
        return CannotOpen;
    const auto header = readHeader(file);
    file.close();
    if (!header)
        return NoHeader;
    if (header->messages == 0)
        return NoMessages;
    return SetPacketState(packet, u"E"_s) ? Usable : CannotOpen;
}

std::optional<PacketPart> ReadPacketMessages(const QString &packet, int atMost, int frameSize) {
    RecordFile file;
    if (!openPacket(file, packet, RecordFile::Read))
        return {};
    const auto header = readHeader(file);
    if (!header)
        return {};
    PacketPart part{header->destinations, {}, 0};
    while (!file.atEnd() && part.count < atMost) {
        QString message;
        for (int record = 0; record < messageRecords; ++record, file.next())
            message += file.text(1) + u'~';
        if (part.count > 0 && part.messages.size() + message.size() + frameOverhead >= frameSize)
            break;
        part.messages += message;
        ++part.count;
    }
    return part;
}

int RemoveSentMessages(const QString &packet, int count) {
    int left = -1;
    Reserve::change([&] { return (left = takeOut(packet, count)) >= 0; });
    return left;
}

bool DeletePacket(const QString &packet) {
    Outbox::instance().letGo(packet);
    const bool deleted = VarnecPDB::DeletePdbFile(packet) && writeFolder();
    if (link.packetsChanged)
        link.packetsChanged();
    return deleted;
}

void ReleasePackets(const QStringList &packets, int first, int last, int exchangeState) {
    if (exchangeState < 2)
        return;
    if (exchangeState > 2)
        return ReleaseAllPackets();
    for (int index = first; index <= last && !packets.value(index).isEmpty(); ++index)
        SetPacketState(packets[index], u"R"_s);
}

void ReleaseAllPackets() {
    for (const QString &packet : ListPackets()) {
        const auto header = ReadPacketHeader(packet);
        if (header && header->state == u'E')
            SetPacketState(packet, u"R"_s);
    }
}

} // namespace VarnekCom
