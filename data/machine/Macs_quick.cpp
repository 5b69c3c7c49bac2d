// The short exchanges with the central station over a machine's state, and readers of a few columns.
#include "core/common/VarnekUtiCommon.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Both colour readers below use this one list, so they ask for the same columns.
const QString colourColumns = record::columnNames<SignalRoles>().join(u',');

// False stands for a missing row and for an unanswered question alike.
bool readColumns(const QString &machine, const QString &columns, Macs &target) {
    const EdbRows rows(
        {.table = u"Macs"_s, .fields = columns, .where = u"Id="_s + sqlText(machine), .limit = 1});
    return rows && record::read(rows.number(), target);
}

// None when the question could not be asked; 0 without a row.
std::optional<int> storedBits(const QString &machine, const QString &lock = {}) {
    // The lock text goes on the end of the statement; the machine is bound as a parameter.
    const auto rows = edb().query(u"SELECT QuickUpd FROM z9macs WHERE Id=?"_s + lock, {machine});
    if (!rows)
        return {};
    return rows->rowCount() > 0 ? rows->utf8(0, 0).toInt() : 0;
}

// The whole field is written: nobody else may change other bits meanwhile.
template <typename Change>
bool changeBits(const QString &machine, const ChangeRecord &assignments, const Change &change) {
    // Reading and writing share one transaction: the row lock of FOR UPDATE lasts until it ends,
    // so two callers that change different bits take turns and neither writes back a stale value.
    return runInTransaction([&] {
        const std::optional<int> bits = storedBits(machine, u" FOR UPDATE"_s);
        // Without an answer nothing is sent; taking a failure for 0 would wipe the other bits.
        return bits &&
               record::sendUpdate<Macs>(machine, ChangeRecord(assignments).set(u"QuickUpd"_s, change(*bits)));
    });
}

} // namespace

int Macs::QuickUpdGet(const QString &machine) {
    // A failed question reads as 0 here, like a missing row.
    return storedBits(machine).value_or(0);
}

bool Macs::QuickUpdSet(const QString &machine, int bit, bool set) {
    return changeBits(machine, ChangeRecord::update(u"Macs"_s), [&](int bits) {
        return int(set ? VarnekUtiCommon::SetBit(bits, bit) : VarnekUtiCommon::ClearBit(bits, bit));
    });
}

bool Macs::QuickUpdClearAllSendProdBits(const QString &machine) {
    // Bits 1 to 9, together 1022. A value of 1027 (bits 0, 1 and 10) becomes 1025: bit 1 goes,
    // bits 0 and 10 stay.
    constexpr int requestBits = 0b11'1111'1110;
    // The stamp is emptied in the same update that clears the bits, so the two can't disagree
    // halfway.
    return changeBits(machine, ChangeRecord::update(u"Macs"_s).set(u"QUDateTime"_s, ""),
                      [](int bits) { return bits & ~requestBits; });
}

bool Macs::TimeUsageNextUpdate(const QString &machine, const QString &next, const QString &limit) {
    return record::sendUpdate<Macs>(
        machine, ChangeRecord::update(u"Macs"_s).setKey(u"Id_TUnext"_s, next).setKey(u"Id_TUlimit"_s, limit));
}

QString Macs::SPCReqGet(const QString &machine) {
    Macs row;
    readColumns(machine, u"SPCReq"_s, row);
    return row.SPCReq;
}

bool Macs::GetRecord_Colours(const QString &machine) {
    // Limit is a reserved word in MySQL; behind a table name and a dot it needs no quotes.
    return readColumns(machine, u"NextPiece,z9macs.Limit,"_s + colourColumns, *this);
}

QList<Macs> Macs::getDevice_Colours() {
    const QString &device = program().device.CurrentDeviceId;
    if (device.isEmpty())
        return {};
    return record::load<Macs>(
        {.table = u"Macs"_s,
         .fields = colourColumns,
         .join1 = u"DeMa"_s,
         .whereJoin1 = u"z9macs.Id=z9dema.Id_Mach AND z9dema.Id_Devi="_s + sqlText(device)});
}

bool Macs::getDataForMachineActPr(const QString &machine) {
    return readColumns(machine,
                       u"LastResultId,PN,Id_Prod,LastResultWhen,LastResultId_Paused,LastResultModified,"
                       "LastResultPaused,PNSince,Id_ProdSince"_s,
                       *this);
}
