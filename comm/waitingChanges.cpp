#include "comm/waitingChanges.h"

#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/localstore/incomingCopies.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace waitingChanges {
namespace {

QString mark() {
    return VarnecPDB::PdbFolder() + u"/unfinished"_s;
}

void setMark() {
    if (!program().device.KI)
        return;
    QFile file(mark());
    if (!file.exists() && !file.open(QIODevice::WriteOnly))
        qWarning().noquote() << file.fileName() << file.errorString();
}

// Only those that this terminal carries out itself, too.
void repeatPacket(const QString &packet) {
    constexpr int all = std::numeric_limits<int>::max();
    const auto part = VarnekCom::ReadPacketMessages(packet, all, all);
    if (!part || (!part->destinations.startsWith(u'1') && !part->destinations.startsWith(u'0')))
        return;
    const QStringList fields = part->messages.split(u'~');
    for (int message = 0; message < part->count; ++message) {
        QString change = fields[3 * message + 2];
        // What changes several rows now also hits those that were added after it: they become as they were.
        if (change.section(u'\t', 1, 1) == u"I")
            change.insert(change.indexOf(u'\t') + 2, u'U');
        VarnecPDB::ApplyChange(change, true);
    }
}

} // namespace

Unfinished::Unfinished() {
    setMark();
}

Unfinished::~Unfinished() {
    if (program().device.KI && !program().link.copiesOvertaken)
        QFile::remove(mark());
}

void overtaken() {
    if (!std::exchange(program().link.copiesOvertaken, true))
        setMark();
}

void repeat() {
    if (!program().device.KI || !QFile::exists(mark()))
        return;
    incomingCopies::resume();
    {
        const copyTransaction::Gathering changes;
        for (const QString &packet : VarnekBuff::CollectOutgoing())
            repeatPacket(packet);
    }
    program().link.copiesOvertaken = false;
    QFile::remove(mark());
}

} // namespace waitingChanges
