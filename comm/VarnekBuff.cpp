/*
 * Keeps received messages in a local record file and applies them in the order they came.
 * BufferMessage appends a row; ProcessBuffer hands the first row to VarnekCom::ApplyMessage and
 * removes it once it is applied or given up. A row that fails stays first and holds back those
 * behind it, so the order of changes survives. CollectOutgoing works apart from that file: it
 * picks the packets that may leave now.
 */
#include "comm/VarnekBuff.h"

#include "comm/Outbox.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"

using namespace Qt::StringLiterals;

namespace VarnekBuff {
namespace {

constexpr int mostMessages = 500;
constexpr int messagesAtOnce = 20;
constexpr int patienceSeconds = 5 * 60;

const QString table = u"Buff"_s;
// BufferMessage appends in this order: id, sender, content, change, time of buffering.
// ProcessBuffer reads the fields by index 0 to 4, so a new column must be added in all these
// places and in the count below.
const QString schema = u"DateTime String, From String, Subject String, DbOper String, BuffDateTime String"_s;
constexpr int columns = 5;

bool processing = false;

// Without the database nothing can be decided about a message: all of them wait.
bool isCutOff() {
    return !program().device.KI && !edb().BolOnline();
}

bool openBuffer(RecordFile &file) {
    return VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite) ||
           (PrepareBuffer() && VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite));
}

QStringList currentRecord(const RecordFile &file) {
    QStringList record;
    for (int column = 0; column < columns; ++column)
        record << file.text(column);
    return record;
}

// Buffered at 10:00:00, a message that fails is retried until 10:04:59 and given up from 10:05:00
// on.
bool isOld(const QString &buffered) {
    return VarnekUtiCommon::StampToDate(buffered).secsTo(Regional::SafeNow()) >= patienceSeconds;
}

// While a message was handled, others may have come and pushed it out.
bool isStillFirst(RecordFile &file, const QStringList &record) {
    return openBuffer(file) && file.first() && currentRecord(file) == record;
}

void removeRecord(const QStringList &record) {
    RecordFile file;
    if (isStillFirst(file, record))
        file.remove();
}

// After the clock was set back: its time to wait begins now, or those behind it would wait as well.
void stampAnew(const QStringList &record) {
    RecordFile file;
    if (isStillFirst(file, record))
        file.update({{u"BuffDateTime"_s, VarnekUtiCommon::GetNowStamp()}});
}

// A change that comes late, behind newer ones, or never: the copy of its table is looked through.
void copyMayDiffer(const QString &change) {
    if (program().device.KI && !change.isEmpty())
        program().link.incompleteCopies << change.section(u'\t', 0, 0);
}

} // namespace

bool BufferMessage(const VarnekCom::Message &message) {
    RecordFile file;
    const bool isOpen = openBuffer(file);
    // Counted before the append: at 501 rows the oldest goes and the file stays at 501. While the
    // terminal is cut off nothing is dropped, and the file may grow past that.
    if (isOpen && file.count() > mostMessages && !isCutOff() && file.first()) {
        qWarning().noquote() << "Incoming buffer full, dropped" << file.text(2).left(4);
        copyMayDiffer(file.text(3));
        file.remove();
    }
    const bool kept = isOpen && file.append({message.id, message.sender, message.content, message.change,
                                             VarnekUtiCommon::GetNowStamp()});
    if (!kept)
        copyMayDiffer(message.change);
    else if (VarnekCom::link.incomingBuffered)
        VarnekCom::link.incomingBuffered();
    return kept;
}

bool ProcessBuffer() {
    // Handling a message can lead back here while its row is still first; a nested round would
    // apply it twice.
    if (processing)
        return true;
    const ScopedValue<bool> busy(processing, true);
    for (int handled = 0; handled < messagesAtOnce; ++handled) {
        QStringList record;
        {
            // Closed again before the message is applied, because handling it may open the same
            // file to buffer another one.
            RecordFile file;
            if (!openBuffer(file) || !file.first())
                return false;
            record = currentRecord(file);
        }
        QString error;
        // With Origin::Kept a failure comes back as false; Received would append the message again
        // at the end.
        if (!VarnekCom::ApplyMessage({record[0], record[1], record[2], record[3]}, VarnekCom::Origin::Kept,
                                     &error)) {
            if (record[4] > VarnekUtiCommon::GetNowStamp())
                stampAnew(record);
            if (isCutOff() || !isOld(record[4]))
                return true;
            // Without the arguments: some hold passwords.
            qWarning().noquote() << "Dropped a message that could not be applied:" << record[2].left(4)
                                 << error;
        }
        // Reached by applied messages as well as dropped ones.
        copyMayDiffer(record[3]);
        removeRecord(record);
    }
    // Also true when the twentieth message was the last; the next call finds no row and returns
    // false.
    return true;
}

bool PrepareBuffer(bool empty) {
    RecordFile file;
    const bool isOpen = VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite);
    // The number of columns is checked only here; openBuffer accepts whatever file opens.
    if (!empty && isOpen && file.columns().size() == columns)
        return true;
    return (isOpen || file.mayBeReplaced()) && VarnecPDB::CreatePdbTable(file, table, schema);
}

QStringList CollectOutgoing() {
    const Outbox &outbox = Outbox::instance();
    // Once everything is settled, no packet has to be checked for an undecided mark.
    const bool isSettled = Outbox::instance().settle();
    QStringList packets;
    bool isHeldBack = false; // so are those behind: others hear of changes in their order
    for (const QString &packet : VarnekCom::ListPackets()) {
        if (!VarnekCom::KeepsMessages(packet)) {
            VarnekCom::DeletePacket(packet);
            continue;
        }
        if (!isSettled && !isHeldBack) {
            const auto header = VarnekCom::ReadPacketHeader(packet);
            isHeldBack = header && outbox.isUndecided(header->reserved);
        }
        if (!isHeldBack)
            packets << packet;
    }
    program().link.packetsWaiting = !packets.isEmpty();
    return packets;
}

} // namespace VarnekBuff
