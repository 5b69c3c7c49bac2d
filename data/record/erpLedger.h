// What the ERP system holds of the plant's records (table ErpL), in one place: each report that it has
// confirmed, and what is still to be sent or taken back, because it was away or refused. After a change,
// settle() compares both sides. Only sendOpen() and takeBack() wait for the ERP system.
#pragma once
#include "core/db/Record.h"
#include "data/record/erpPerformance.h"

#include <functional>

struct ErpL {
    QString Id;       // report: stamp, three letters, device
    QString Link;     // record it is about: table code and id
    quint8 State = 0; // 0 held,1 to send,2 to take back,3 taken back,4 refused,5 being changed
    QString Id_Sync;  // ERP id, empty not there
    QString Report;   // values that were told; of an order: were it only its times, or its place?
    QString Created;  // creation stamp
    QString Modified; // last change or attempt

    static constexpr const char *table = "ErpL";
    static constexpr auto columns() {
        return record::columns<ErpL>({{"Id", &ErpL::Id},
                                      {"Link", &ErpL::Link},
                                      {"State", &ErpL::State},
                                      {"Id_Sync", &ErpL::Id_Sync},
                                      {"Report", &ErpL::Report},
                                      {"Created", &ErpL::Created},
                                      {"Modified", &ErpL::Modified}});
    }
    enum Agreement : quint8 { Held, ToSend, ToTakeBack, TakenBack, Refused, BeingChanged };
};

namespace erpLedger {

using modInterfaceClient::Performance;
using modInterfaceClient::Result;

QString linkOf(const Performance &report); // the record it is about

// --- Before a change
// The ERP system is about to be asked for a change of what the plant has of a record. What it holds of it
// stands here as being changed until the transaction that stores the change settles it. If none does, because
// the database or this program has gone meanwhile, nobody knows what the ERP system holds: some minutes later
// all of it is taken back, and what the plant has is told anew.
struct Asked {
    Performance report; // what it holds; else what the plant has
    QString syncId;     // its id there; empty: it holds nothing
    QString entry;
    bool mayBeGone = false; // somebody has asked before, and was interrupted
};
// Nothing: the database is away, and nobody may ask. What the plant has is only needed when it isn't known
// here.
std::optional<Asked> begin(const QString &link, const QString &syncId,
                           const std::function<Performance()> &plant);
// Notes what the plant has until then. The entry's id; empty: it could not be written.
QString noteAsked(const Performance &plant, const QString &syncId = {});
// It has refused, or was away: it holds what it did.
void keep(const Asked &asked);
// It has taken it back, and the plant keeps the record all the same.
void stayWithdrawn(const QString &link);

// --- Whoever talks to the ERP system notes what it has confirmed
// False: it could not be written.
bool noteHeld(const Performance &report, const QString &syncId);
// Does a record with that id count there? It marks those that were refused with "*".
bool isReported(const QString &syncId);
// The central station has told it, or somebody has before there was a ledger. Where nothing is taken back,
// old ids mean nothing any more.
void noteReported(const Performance &report, const QString &syncId);
// What it was to hear of the record last; nothing when it never was.
std::optional<Performance> lastTold(const QString &table, const QString &record);

// --- After a change
// The plant has this of the record now; a quantity of 0 is nothing. What the ERP system holds otherwise stays
// open; what it refuses stands in the register. answer: the last one about it; what was refused is not sent
// again by itself. May be part of a transaction.
void settle(const Performance &plant, Result answer = modInterfaceClient::NotSent);
// The record is gone. May be part of a transaction.
void settleGone(const QString &table, const QString &record);
// A new record was told, and could not be stored.
void takeBack(const Performance &told, const QString &syncId);
// An order has another number: what the ERP system has heard of its time at a machine under the former one is
// taken back and told anew. One step of a transaction, while the records still have the former one.
bool settleNumber(const QString &machineTime, const QString &former, const QString &orderId);
// The same of one record, by table code and id. False: it wasn't told under the former one.
bool settleNumberOf(const QString &link, const QString &former, const QString &orderId);
// Several have corrected the record without knowing of each other, and this entry tells what holds. False:
// there is no other one.
bool settleLast(const QString &link, const QString &entry);
// Tells an order's status; what could not be told is told later. refusal: why the ERP system doesn't take it;
// stays as it is when it is only away.
bool tellStatus(const QString &order, int status, bool onlyTimes, QString *refusal = nullptr);

// Tells where an order is to be made and how many, as the plant has it now; what could not be told is told
// later.
void tellPlace(const QString &order);

// Sends and takes back what is open, as long as the ERP system answers. Never within a transaction. True: it
// answered, and there may be more.
bool sendOpen(int atMost = 20);
// The ERP system has just answered: the same one by one, so that people can go on working in between.
void sendOpenSoon();

} // namespace erpLedger
