// A terminal without a server must give the same answers from its local copies, and keep what is changed.
#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/ScopeGuard.h"
#include "data/area/AreaStates.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/LineSet.h"
#include "data/area/LinsSet.h"
#include "data/area/OeeL.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/consumption/consumptionLimits.h"
#include "data/fields/Comv.h"
#include "data/fields/ProF.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldNumbers.h"
#include "data/fields/fieldTexts.h"
#include "data/listCaches.h"
#include "data/machine/Devi.h"
#include "data/machine/MachSet.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtbf.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Oees.h"
#include "data/machine/TaDe.h"
#include "data/machine/Tius.h"
#include "data/machine/indicators.h"
#include "data/machine/machineProducts.h"
#include "data/order/Prod.h"
#include "data/order/Prpr.h"
#include "data/order/ScheSet.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/PersonnelFields.h"
#include "data/people/Shif.h"
#include "data/people/Team.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/crew.h"
#include "data/people/inOut.h"
#include "data/quality/ListedTask.h"
#include "data/quality/LotSamples.h"
#include "data/quality/MeasSet.h"
#include "data/quality/MeasureSeries.h"
#include "data/record/Even.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/Units.h"
#include "data/record/activeProduction.h"
#include "data/record/openLots.h"
#include "data/record/orderQuantities.h"
#include "data/record/periodNames.h"
#include "data/record/periodRows.h"
#include "data/record/presentStamp.h"
#include "data/record/productStock.h"
#include "data/record/timeUsageAt.h"
#include "data/record/tstc.h"
#include "data/record/usedMaterials.h"
#include "data/usersOf.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

namespace {

// Records with columns() become their column texts joined by a bar, so a difference in one column
// shows up in the comparison. Other values, such as numbers and plain strings, go through QDebug;
// noquote() keeps strings without quotation marks and escapes.
template <typename Value>
QString shown(const Value &value) {
    if constexpr (requires { Value::columns(); }) {
        return record::texts(value, record::Numbers::Plain).join(u'|');
    } else {
        QString text;
        QDebug(&text).noquote() << value;
        return text;
    }
}

// Keeps the order of the list, so two answers with the same rows in another order count as
// different. An empty list gives an empty text, which LocalCopiesGiveTheSameAnswers reports as a
// question that asks for nothing.
template <typename Value>
QString shown(const QList<Value> &values) {
    QStringList rows;
    for (const Value &value : values)
        rows << shown(value);
    return rows.join(u'\n');
}

template <typename Value>
QString shown(const QHash<QString, Value> &values) {
    QStringList rows;
    for (auto entry = values.begin(); entry != values.end(); ++entry)
        rows << entry.key() + u": "_s + shown(entry.value());
    // A QHash has no fixed order of iteration, so two equal hashes could give different texts.
    // Sorting the finished lines makes them comparable.
    rows.sort();
    return rows.join(u'\n');
}

QString now() {
    return VarnekUtiCommon::GetNowStamp();
}

// The name only labels a failure. ask is a plain function pointer, so the lambdas in the table
// cannot capture anything: they work with the constants of this namespace and the state of the
// program, such as the current person.
struct Question {
    const char *name;
    QString (*ask)();
};

const QString machine = u"IM01"_s;

// Looks the product up again at each call instead of remembering it, so the offline round has to
// find it in the copies as well.
QString productOf(const QString &id) {
    return modMain::GetMachineActiveProduction(id, now()).Id_Prod;
}
const QString hall = u"HALL1"_s;
const QString area = u"MOULD"_s;

// Each entry is asked for each person with the server and again with the local copies, and both
// texts must be equal and not empty. An entry therefore has to give the same text when it is asked
// twice and must put back what it changes in the program. Expectations inside an entry are checked
// in both rounds too.
constexpr Question questions[] = {
    {"machines", [] { return shown(Mach::Load(false, true)); }},
    {"consumption",
     [] {
         const QString yesterday = VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-1));
         QStringList rows =
             ConsTypeSet::RelatedTo({{u"CoMp"_s, machine + u'-'}, {u"CoM1"_s, machine + u'-'}});
         for (const QString &type : ConsumptionSet::LoadTypes({machine, {}, yesterday, now()})) {
             // Naming Consumption shows each result with the columns of that type. The rate and
             // the first limit are added by hand, so that these are compared as well.
             for (const auto &one : modCons::LoadConsAndLimits({machine, type, yesterday, now()}).records)
                 rows << shown<Consumption>(one) + u' ' + QString::number(one.ConsRate) + u'/' +
                             QString::number(one.limits.Targ1);
         }
         return rows.join(u'\n') +
                shown(record::load<tstc>(
                    {.table = u"TsTc"_s, .where = tstc::reachesInto(machine, yesterday, now())}));
     }},
    {"machines with states",
     [] {
         QStringList rows;
         for (const Mach &found : Mach::LoadWithStates())
             rows << shown(found) + shown(found.State);
         return rows.join(u'\n');
     }},
    {"machines with figures",
     [] {
         QStringList rows;
         for (const Mach &found : MachSet::LoadByIds({machine, u"DB01"_s}, true, true))
             rows << shown(found) + shown(found.OEE);
         return rows.join(u'\n');
     }},
    {"machines of an area", [] { return shown(Mach::LoadFiltered(area, {.addDescription = true})); }},
    {"machines of a hall", [] { return shown(Mach::LoadFiltered(hall, {.inDepth = true})); }},
    {"previous machines", [] { return shown(Mach::FindPrev(u"DB01"_s)); }},
    {"areas", [] { return shown(LineSet::ViewLoadLines()); }},
    {"filtered areas",
     [] {
         QString message;
         return shown(LineSet::LoadFiltered(hall, true, message)) + message;
     }},
    {"area states",
     [] {
         AreaStates states(true);
         QStringList found;
         for (const Line &line : LineSet::LoadByIds({hall, area}, true, true))
             found << line.Id + QString::number(states.of(line));
         return found.join(u' ');
     }},
    {"live rows of areas",
     [] {
         return shown(LinsSet::LoadByIds({hall, area}));
     }},
    {"members of areas", [] { return shown(LiMa::Machines()) + shown(LiLi::Children()); }},
    {"rights",
     [] {
         return shown(peli::VisibleLinesByPerson()) + shown(peli::LoadByLine(area)) +
                shown(PeMa::MachinesByPerson()) + shown(PeMa::LoadByProc(machine));
     }},
    {"terminals",
     [] { return shown(Devi::LoadId()) + shown(DeMa::MachinesByDevice()) + shown(DeLi::LinesByDevice()); }},
    {"people",
     [] { return shown(CurrentPerson().Load()) + shown(CurrentPerson().LoadId_NameAndLastName()); }},
    {"who may log in",
     [] {
         QStringList found;
         for (const Pers::Candidate &candidate : Pers::LoadIdPass())
             found << candidate.id + candidate.pass;
         return found.join(u' ');
     }},
    {"shifts and teams", [] { return shown(Shif::Load()) + shown(Team::Load()); }},
    {"clock-ins",
     [] {
         QStringList persons;
         QList<float> shares;
         Tspe().ProcessActPersonsWithInOutPct(machine, now(), persons, shares);
         QString found = shown(persons) + shown(shares) + Tste::MachineActTeam(machine, now());
         // No machine, one machine and several, so that the empty list is asked about too.
         for (const QStringList &machines : {QStringList(), {machine}, {machine, u"IM02"_s, u"DB01"_s}})
             found += shown(Tspe().PersonsOfMachines(now(), machines));
         // StampAfter counts in seconds, and a negative number goes back: at 20260105220000 this
         // gives 20260105100000.
         const QString earlier = VarnekUtiCommon::StampAfter(now(), -12 * 3600);
         for (const QString &person : Pers().LoadId()) {
             for (const auto &[left, stamp] : Tspe().DeparturesOf(person, machine, earlier, true))
                 found += left + stamp;
         }
         return found;
     }},
    {"time usages",
     [] {
         return shown(Tius::Load(false)) + shown(Mtp1::Load(machine, Mtp1::AllTypes, u"en"_s)) +
                Tius::GetNext(machine, u"BRK"_s);
     }},
    {"states of a day",
     [] {
         return shown(Tstu::LoadPeriod(
                    machine, VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-1)), now())) +
                modMain::GetMachineTimeUsageAt(machine, now(), Tius::Production);
     }},
    {"time sheet and production of a day",
     [] {
         const QString yesterday = VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-1));
         QStringList rows;
         modMain::LoadTimeUsageRows(
             u"TSTU"_s, {.machine = machine, .from = yesterday, .to = now(), .lookBack = true}, false, rows);
         modMain::LoadProductionRows({.machine = machine, .from = yesterday, .to = now()},
                                     {.orderNumber = u"0"_s}, rows);
         // The same machine twenty times makes a long list, 20 times 4 characters and 19 commas,
         // or 99 characters, which still names only IM01. Server and copies have to treat the
         // repetitions alike.
         const QString many = QStringList(20, machine).join(u',');
         const QString longAgo = VarnekUtiCommon::DateToStamp(clockwork::localNow().addYears(-1));
         modMain::LoadProductionRows({.machine = many, .from = longAgo, .to = now(), .withHistory = true}, {},
                                     rows);
         // The braces set the sums to zero, so an element that the call leaves alone still has a
         // defined value.
         modMain::TypeSeconds seconds{};
         modMain::SumTimeUsageSecs(machine, now(), {.from = yesterday}, seconds);
         return shown(rows) + QString::number(seconds[0]) +
                modMain::GetMachineActiveProduction(machine, yesterday, modMain::GoodProduct, 0).Id;
     }},
    {"a shift that may have gone to history",
     [] {
         // The setting belongs to the whole program. The scoped value limits the change to this
         // question, as those that follow must be asked with the usual number of days.
         const ScopedValue days(program().options->RealTimeDays, 1);
         const QString then = VarnekUtiCommon::StampAfter(now(), -12 * 3600);
         const Crew crew = crewAt(machine, then);
         // The answer holds much more than the crew, so an empty crew would not make it empty and
         // would pass unnoticed when both rounds lack it.
         EXPECT_FALSE(crew.persons.isEmpty());
         QStringList rows{crew.team, crew.persons, QString::number(modMain::HasGoneOn(machine, then))};
         modMain::LoadTimeUsageRows(
             u"TSTU"_s,
             {.machine = machine, .from = then, .to = now(), .lookBack = true, .withHistory = true}, false,
             rows);
         for (const auto &one : Tstu::MachGetClosedIntervals(machine, then))
             rows << one.start + one.finish;
         for (const QString &each : {machine, u"IM03"_s})
             rows << shown(tstc::LoadByPeriod(each, then, now()));
         return shown(rows) + shown(modMain::commentsOn(Tstu::LoadPeriod(machine, then, now())));
     }},
    {"states for planning",
     [] {
         const QString yesterday = VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-1));
         QString found = Tstu::DateTimeToProduction(machine, yesterday);
         // The same period is read with three filters, so a filter that the copies apply
         // differently shows up even if the unfiltered rows are equal.
         for (const int filter : {Tstu::Productive, Tstu::ClosedTimes, Tstu::AllStates}) {
             for (const auto &one :
                  Tstu::MachGetStatusIntervals(u"TSTU"_s, machine, yesterday, now(), filter))
                 found += one.start + one.finish + one.timeUsage;
         }
         for (const auto &one : Tstu::CalendarAppointmentsDataGet(u"TSTU"_s, {machine}, yesterday, now()))
             found += one.id + one.finish;
         return found;
     }},
    {"standards",
     [] {
         Mtp2 standard;
         standard.GetRecord(machine, u"0"_s, u"HOUS100"_s);
         return shown(standard) + shown(Mtp2::Load(machine, u"0"_s, u"en"_s, {.history = true}));
     }},
    {"products",
     [] {
         return shown(record::load<Mapr>({.table = u"MaPr"_s})) + shown(Prpr::ProdBadRel(u"HOUS100"_s, 1));
     }},
    {"stock, also of lots that were counted long ago",
     [] {
         const QString material = u"PA66"_s, longAgo = u"20200101000000"_s;
         QStringList texts, counts;
         // The ids gathered here are handed to the two loads below, so this loop has to run first.
         for (const StockRecord::Lot &lot : productStock(material)) {
             texts << lot.fields + QString::number(lot.quantity);
             counts << lot.id;
         }
         for (const StockQuantity &moved : Tspr::LoadStockByProd(material, longAgo, counts) +
                                               tsio::LoadStockByProd(material, longAgo, counts))
             texts << moved.record + QString::number(moved.quantity);
         return shown(texts);
     }},
    {"productions and materials",
     [] {
         sche working;
         // Fills working with the order at work on the machine. Its OrderId and Id_Prod are needed
         // by the lookups further down, so nothing that uses them may move above this call.
         working.ProcessHasOrderInStatus(machine, Scst::Working);
         QStringList rows{Prod::GetGrouper(machine, u"0"_s, now())};
         for (const Tspr &made : Tspr::LoadByOrderId(machine, {}, working.OrderId, true))
             rows << made.Id;
         QList<modIO::Material> inputs, outputs;
         // With append the two lists grow over the orders. They are shown only once, after the
         // loop.
         for (const sche &order : record::load<sche>({.table = u"Sche"_s}))
             EXPECT_TRUE(tsio::Load(order.Id, inputs, outputs, {.append = true}));
         // The materials are asked for twice, for a product that goes on and for one that is new,
         // as the two cases need not give the same lists.
         for (const bool isNew : {false, true}) {
             const auto used = modIO::MaterialsOf({.machine = machine,
                                                   .product = working.Id_Prod,
                                                   .stamp = now(),
                                                   .orderId = working.OrderId,
                                                   .isNewProduct = isNew});
             EXPECT_TRUE(used && !used->isEmpty());
             // If the lookup failed, value_or() and value(0) supply an empty material, so the
             // expectation above reports it and the question still runs to its end.
             inputs << used.value_or(modIO::MaterialLists()).inputs.value(0).IORecord;
         }
         for (const modIO::Material &material : inputs + outputs)
             rows << modIO::BuildIORow(material) + QString::number(material.pieces);
         return shown(rows) + Tspr::GetQuantityLot(now(), machine, u"LOT"_s).lot +
                shown(Tspr::LoadByPeriod(
                    machine, VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-1)), {}, true));
     }},
    {"lots that an order goes on with",
     [] {
         // Ordering by MachDate with a limit of one picks the first production that has a row in
         // z9tsio, so both rounds start from the same record. Without such a production value(0)
         // gives an empty Tspr, and the expectation on the inputs fails.
         const Tspr old =
             record::load<Tspr>({.table = u"TSPR"_s,
                                 .where = machineRange(machine) + u" AND Id IN (SELECT Id2 FROM z9tsio)"_s,
                                 .orderBy = u"MachDate"_s,
                                 .limit = 1})
                 .value(0);
         auto inputs = modIO::MaterialsOfRecord(old.Id).value_or(modIO::MaterialLists()).inputs;
         EXPECT_FALSE(inputs.isEmpty());
         // The mark is set by hand on the loaded inputs, because both lookups below are to be
         // asked about inputs that go over to a next lot.
         for (IORecordWithFieldValues &input : inputs)
             input.IORecord.isNextLot = true;
         QStringList lots;
         for (const auto &found : {modIO::OpenLots({}, old.Id, inputs), modIO::LotsOfNextContainers(inputs)})
             lots << found.keys() + found.values();
         return shown(lots);
     }},
    {"what productions add to orders",
     [] {
         QStringList added;
         // Goes through the productions of the machine one by one; each may add to several orders,
         // and the order, its id and the quantity are compared for each part.
         for (const Tspr &made : record::load<Tspr>({.table = u"TSPR"_s, .where = machineRange(machine)})) {
             for (const sche::Quantity &one : orderQuantities::of(made, sche::Good))
                 added << one.order + one.orderId + QString::number(one.quantity);
         }
         return shown(added);
     }},
    {"orders",
     [] {
         sche order;
         order.ProcessHasOrderInStatus(machine, Scst::Working);
         // The same work is looked up in several ways: by machine, by product and by order number.
         // Asking with Lock and calling LockRecordById() makes sure that requests for a lock are
         // also answered from the copies.
         const auto active = orderOfPieces::atWork(machine, now());
         const auto inspected = orderOfPieces::ofMachine(machine, now());
         const auto working = orderOfPieces::find({machine, false, order.Id_Prod, now()});
         const auto worked = orderOfPieces::ofNumber(machine, order.OrderId, now(), orderOfPieces::Lock);
         sche present;
         present.GetRecordByProcessAndOrder(machine, order.OrderId);
         sche locked;
         locked.LockRecordById(order.Id);
         QStringList pending{Scst::MachNeedGoodQtSche(machine)};
         for (const orderOfPieces::Work &work : orderOfPieces::workOn(order.OrderId))
             pending << work.Id + work.countsUntil;
         sche::GetPendingOders({machine}, pending);
         sche::GridRows list;
         ScheSet::Load({.withDrafts = true, .withPredecessors = true}, sche::ColPlanned, list);
         QStringList texts, ids;
         // The ids are taken before the second load, because that one is given the same list and
         // the ids are its condition.
         for (const sche::Row &row : std::as_const(list.rows))
             ids << row.order.Id;
         ScheSet::Load({.behind = ids}, sche::ColPlanned, list);
         // If no order stood behind the listed ones, both rounds would agree without having tested
         // anything. The list must therefore have more rows than the first load gave.
         EXPECT_GT(list.rows.size(), ids.size());
         for (const sche::Row &row : std::as_const(list.rows))
             texts << row.text(sche::All);
         return shown(order) + shown(*active) + inspected.Id + working.Id + working.since + shown(*worked) +
                shown(present) + shown(locked) + shown(pending) + shown(texts) +
                shown(Scst::LoadById(order.Id, order.Id_Prod));
     }},
    {"inspections and failures",
     [] {
         // The variable hides the function of the same name from here on, even inside its own
         // initializer, hence the ::now() for its first member.
         const Caut::Situation now{::now(), machine, productOf(machine), u"SET"_s};
         QString updated;
         Caut task;
         task.GetRecord(machine + u"-1"_s);
         QStringList listed;
         // Asks without a machine and with one. Stamps are compared as text and those of this
         // century begin with 2, so "9" as the end comes after them and leaves the period open.
         for (const QString &place : {QString(), machine})
             for (const ListedTask &row : LoadTasks({.machine = place, .to = u"9"_s, .search = u"2"_s}))
                 listed << row.control.Id + row.task->Id + QString::number(row.colorRole);
         for (const Caut &equal : Caut::LoadEquals({machine}))
             listed << equal.RealId;
         return shown(listed) + shown(task) +
                shown(Caut::LaunchWhenProdOrScheChange_Check(now, true, u"1"_s, true)) +
                shown(Caut::LaunchWhenManual_Check(now)) + shown(Caut::LaunchWhenStatus_Check(now)) +
                shown(Mtbf::GetRecord(machine, {}, false, updated));
     }},
    {"register",
     [] {
         // The second search needs a subject with an É. LocalCopiesGiveTheSameAnswers appends "
         // Évora" to the messages of level 1 before the first round, so there is something to
         // find, and the copies have to cope with a letter outside ASCII.
         return shown(Regi::GetRecords({})) + u'\n' +
                shown(Regi::GetRecords({.text = u"É"_s, .onlyLastOfEachLevel = true}));
     }},
    {"measured values",
     [] {
         MeasureSeries measured{
             .machine = u"PK01"_s, .product = productOf(u"PK01"_s), .program = u"TAPE"_s, .code = u"BACK"_s};
         measured.load({}, VarnekUtiCommon::GetNowStamp(), 9);
         QStringList samples;
         for (const Spcd::Sample &sample : std::as_const(measured.samples))
             samples << u"%1~%2 %3 %4"_s.arg(sample.average).arg(sample.range).arg(sample.id2, sample.stamp);
         // Without samples the answer is left empty on purpose. The unit or the other rows could
         // otherwise fill the text and hide that nothing was measured.
         return samples.isEmpty() ? QString()
                                  : shown(samples + measured.gapReasons) + measured.unit +
                                        shown(MeasSet::LoadByProductAndProcess(measured.product, {}));
     }},
    {"lots and their samples",
     [] {
         QStringList texts;
         for (const Meas::FieldValue &lot : Meas::GetFieldValues(u"LOT"_s, productOf(machine), machine))
             texts << lot.value + lot.stamp;
         EXPECT_FALSE(texts.isEmpty());
         // Finds the sample that the constructor of the fixture inserts. Its Id2 ends with the 14
         // digits of a production's MachDate.
         const QString measured = Spcd::GetId2(u"LOT"_s);
         // Only ids that exist may come back, so "none" has to drop out and the list must hold one
         // entry.
         EXPECT_EQ(Spcd::AlreadyTaken({measured, u"none"_s}), QStringList(measured));
         // Reverses what the constructor did: IM01 and the last 14 digits of the sample's id, say
         // 20260105220000, give the MachDate IM0120260105220000 and so the production the sample
         // was taken from.
         const QList<Tspr> lot = record::load<Tspr>(
             {.table = u"TSPR"_s,
              .where = u"MachDate="_s + sqlText(machine + VarnekUtiCommon::StampOf(measured))});
         EXPECT_TRUE(!lot.isEmpty() && LotSamples(lot.value(0)).follow()) << "it stays there";
         const QString packed = u"PK01-"_s + productOf(u"PK01"_s);
         const QString longAgo = VarnekUtiCommon::DateToStamp(clockwork::localNow().addYears(-1));
         // The first beginning covers whatever was measured for the product, the second only the
         // program TAPE and the code BACK that the question of measured values uses.
         for (const QString &beginning : {packed, packed + u"-TAPE-BACK"_s}) {
             for (const Spcd::Row &row : Spcd::GetData(beginning, longAgo, now()))
                 texts << row.Id + row.issue;
         }
         return shown(texts);
     }},
    {"what still needs a record",
     [] {
         return usersOf::machine(machine) + usersOf::area(area) + usersOf::person(u"JKELLER"_s) +
                usersOf::calculation(u"PIECES"_s);
     }},
    {"units and events", [] { return shown(Units::Load()) + shown(Even::Load(true, false)); }},
    {"what the main window shows",
     [] {
         QStringList found;
         // The machines are loaded again for each pair, because ColorMachines() writes colour,
         // label and tooltip into them and a second call should not start from the results of the
         // first.
         for (const auto &[period, figure] : {std::pair(0, 0), std::pair(1, 0), std::pair(2, 2)}) {
             QList<Mach> machines = Mach::LoadWithStates();
             Mach::ColorMachines(machines, period, figure);
             for (const Mach &shownOne : machines)
                 found << QString::number(shownOne.VisColor) + shownOne.VisLabel + shownOne.VisToolTip;
         }
         return found.join(u'\n');
     }},
    {"figures",
     [] {
         float timeBase = 0;
         QString updated;
         // timeBase and updated are filled by this call, so they may be read only after it.
         const double ofArea = OeeL::GetOEE2(area, 1, 0, timeBase, updated);
         const Oees::Shown ofMachine = Oees::GetData(machine, 1, 0, now());
         return shown(QList<double>{ofArea, timeBase, Oees::Lines(area, 1, 0)}) + updated + ofMachine.info +
                ofMachine.value;
     }},
    {"choice of products",
     [] {
         MachineProducts choice;
         // The choice is returned through the last argument, so until and the products have to be
         // read afterwards.
         Mtp2::LFP(machine, u"0"_s, {}, now(), 255, u"en"_s, true, choice);
         QStringList found{choice.until};
         for (const MachineProduct &product : choice.products)
             found << product.Id + product.Desc + QString::number(product.ProdType);
         return found.join(u'|');
     }},
    {"who works where",
     [] {
         QDateTime begin, end;
         QString shift;
         // Fills begin, end and shift from the present time; begin and shift go into the answer
         // below.
         Shif::GetTime(machine, clockwork::localNow(), true, begin, end, shift);
         QString found = Mach::OperGetMachWork(u"TWEBER"_s, now(), false) +
                         Pers::LoadPersIdByProcess(machine) + VarnekUtiCommon::DateToStamp(begin) + shift;
         for (const Pers::Candidate &candidate : Pers::LoadByLines({area}, true))
             found += candidate.id + candidate.code;
         return found;
     }},
    {"messages for the person",
     [] { return shown(Regi::GetPopUpRecords(true)) + Regi::PendingLogRec(true); }},
    {"fields and reports",
     [] {
         return shown(fieldsByPerson<PersonnelFieldsProducts>()) + shown(Comv::Load(u"COLOUR"_s)) +
                shown(record::load<ProF>({.table = u"ProF"_s})) +
                shown(TaDe::LoadByDeviAndMach(u"TERM1"_s, machine, u"ADMIN"_s));
     }},
    {"fields of orders",
     [] {
         QString found;
         for (const sche &order : record::load<sche>({.table = u"Sche"_s, .where = u"Id_Prod='HOUS100'"_s})) {
             // GetFieldValuePairsText() takes no arguments and depends on what was prepared here,
             // so the two calls must stay together for each order.
             modFields::PrepareOwnerFields({.owner = order.Id_Prod, .record = order.Id, .machine = machine});
             found += modFields::GetFieldValuePairsText() +
                      QString::number(modFields::ReadFactorFieldValue(order.Id_Prod, machine, order.Id, 2));
         }
         return found;
     }},
    {"the present moment, with a clock that was set back",
     [] {
         // The step is in milliseconds, so 3,600,000 is one hour. SafeNow() has to run first,
         // while the clock still shows the later time; then the clock goes back and PresentStamp()
         // is asked in that situation. The second step restores the time, because the clock is
         // shared with the questions that follow.
         constexpr qint64 hour = 3'600'000;
         Regional::SafeNow();
         clockwork::step(-hour);
         const QString stamp = modMain::PresentStamp(machine);
         clockwork::step(hour);
         return stamp;
     }},
    {"existence",
     [] {
         // Asks with an id in small letters and with one that is only the beginning of an id. The
         // copies must decide as the server does whether such a record exists, and likewise
         // whether a table holds rows.
         return shown(QList<int>{edb().ExistsRecordById(u"Mach"_s, u"im01"_s), edb().CheckOne(u"Mach"_s),
                                 edb().ExistsRecordById(u"Mach"_s, u"IM"_s), edb().CheckOne(u"CoM1"_s)});
     }},
};

} // namespace

// Each test starts with a server that holds the example plant and with TERM1 as the current
// terminal. Data that the copies shall contain has to be written before goOffline(), and answers
// for comparison have to be fetched before it too. Later writes through database() reach only the
// server.
class OfflineTest : public DatabaseTest {
protected:
    OfflineTest() {
        useTexts();
        // The questions use the present moment as the end of their periods. With a running clock
        // the second round would ask about another period than the first.
        clockwork::freezeAt(clockwork::localNow());
        database().fillWithExamplePlant(3);
        // The last two statements belong together: a measurement of LOT for the present product of
        // IM01, and one sample for it. The sample's id ends with the last 14 characters of
        // MachDate of the machine's newest production, from which the question about lots finds
        // that production again.
        database().run(u"UPDATE z9prod SET `Group`=1 WHERE Id='HOUS150';" // others are made with it
                       "INSERT INTO z9meas (Id,SizeSb,Id_Mach,FieldVar) SELECT "
                       "CONCAT(Id_Prod,'-LOTS-D1-20240101000000'),1,Id,'LOT' FROM z9macs WHERE Id='IM01';"
                       "INSERT INTO z9spcd (Id,Id2,SubGroup,Value) SELECT 'LOT',CONCAT('IM01-',Id_Prod,"
                       "'-LOTS-D1-',RIGHT(MachDate,14)),'LOT',1 FROM z9tspr WHERE MachDate LIKE 'IM01%' "
                       "ORDER BY MachDate DESC LIMIT 1"_s);
        program().device.CurrentDeviceId = u"TERM1"_s;
    }
    ~OfflineTest() override {
        // Connection mode, person, device, caches and clock belong to the whole program and
        // outlive the fixture. The next test would otherwise begin offline, with old rows in
        // memory or with a clock that stands still.
        edb().setBolOnlyOffline(false);
        SetCurrentPerson({});
        SetCurrentDevice({});
        forget();
        clockwork::unfreeze();
    }

    // The next start of the program, for a terminal that works on local copies.
    static void goOffline() {
        // The change is made in the database first, because Devi::DevicesUpdate() takes it from
        // the terminal's row there.
        database().run(u"UPDATE z9devi SET KI=1 WHERE Id='TERM1'"_s);
        Devi::DevicesUpdate();
        // A failed ASSERT leaves only this function, not the test that called it, which then goes
        // on with the server still connected.
        ASSERT_TRUE(edb().BolOnlyOffline());
    }
    static void forget() {
        // Lists kept in memory by the round with the server could answer the questions of the
        // offline round, and the comparison would prove nothing about the copies.
        modMain::ClearMachineListCache();
        modMain::ClearAreaListCache();
        Tius::TUClearCache();
        VarnecPDB::ForgetAllLookups();
    }
    static QStringList answers(const QString &person) {
        // The caches are emptied before the person is loaded, so that the person is also read from
        // the source that is being tested. The result has one text for each question at the same
        // index, which the comparison relies on.
        forget();
        Pers current;
        EXPECT_TRUE(current.LoadById(person));
        SetCurrentPerson(current);
        QStringList texts;
        for (const Question &question : questions)
            texts << question.ask();
        return texts;
    }
};

TEST_F(OfflineTest, LocalCopiesGiveTheSameAnswers) {
    // Adds cases that are easily treated differently. The ids '2' and '10' change places when
    // sorted as numbers instead of text, 'Colour' and 'COLOUR' differ only in case, and 'ä' lies
    // outside ASCII. The messages become unread ones for TERM1, so that the questions about
    // pop-ups have something to return.
    database().run(u"UPDATE z9regi SET Subject=CONCAT(Subject,' Évora'),PopUp=1,Viewed='',DestinationType=1,"
                   "Destination='TERM1' WHERE Level=1;"
                   "INSERT INTO z9mapr (Id,Y0,Weight) VALUES ('IM01-HOUS100',0.1,2.5);"
                   "INSERT INTO z9comv (Id_Comb,Val) VALUES ('Colour','rot'),('COLOUR','Blau'),('x','y');"
                   "INSERT INTO z9prof (Id,Id2,`Order`,Var) VALUES ('2','IM01',2,'b'),('10','IM01',1,'ä');"
                   "INSERT INTO z9pefp (Id_Pers,Id_Var) VALUES ('ADMIN','b'),('TWEBER','ä');"
                   "UPDATE z9sche SET CycleT=0,EstiMethod=1 WHERE Status=2;"
                   "INSERT INTO z9catu (Id_Caut,Id_Tius) SELECT Id,'SET' FROM z9caut"_s);
    // goOffline() makes the same call, so with this one both rounds are asked after the terminal
    // was updated.
    Devi::DevicesUpdate();
    // Answers depend on who is logged in: z9pefp, for instance, was given 'b' for ADMIN and 'ä'
    // for TWEBER.
    const QStringList persons{u"ADMIN"_s, u"TWEBER"_s};
    QList<QStringList> expected;
    for (const QString &person : persons)
        expected << answers(person);
    goOffline();
    for (qsizetype person = 0; person < persons.size(); ++person) {
        const QStringList found = answers(persons[person]);
        for (size_t i = 0; i < std::size(questions); ++i) {
            EXPECT_EQ(found[qsizetype(i)], expected[person][qsizetype(i)]) << questions[i].name;
            // Two empty answers would be equal as well. This makes sure that the example data
            // reaches each question, also when a new one is added to the table.
            EXPECT_FALSE(found[qsizetype(i)].isEmpty()) << questions[i].name << " asks for nothing";
        }
    }
}

// Values that are easily read or sorted in another way, in every column of every table.
TEST_F(OfflineTest, EveryCopyReadsAsItsTable) {
    const QStringList texts{u"'b'"_s, u"'A10'"_s, u"'a2 '"_s, u"'É1'"_s, u"'ñ_%'"_s, u"''"_s, u"'a-B'"_s};
    // Different ones also as whole numbers: rows of the same place have no order.
    const QStringList numbers{u"0"_s, u"1.1"_s,      u"200"_s,     u"33.333333333"_s,
                              u"7"_s, u"2.000001"_s, u"12345678"_s};
    const QStringList tables = modDatabases::CopiedTables();
    QString statements;
    for (const QString &table : tables) {
        // The tables are emptied first, so that the rows of the example plant do not mix with the
        // test values.
        statements += u"DELETE FROM "_s + sqlTable(table) + u';';
        for (qsizetype row = 0; row < texts.size(); ++row) {
            QStringList values;
            // values.size() is the number of the column being filled. Row 5, column 3 takes entry
            // (5 + 3) % 7 = 1, so 'A10' or 1.1. Each column thus gets each of the seven values
            // once, while neighbouring columns differ.
            for (const RecordFile::Column &column : modDatabases::LocalColumns(table))
                values << (column.isText() ? texts : numbers)[(row + values.size()) % texts.size()];
            // IGNORE lets the server leave out a row whose key is already there and adjust a value
            // that does not fit its column, instead of stopping the whole batch. Fewer than seven
            // rows may therefore remain.
            statements += u"INSERT IGNORE INTO %1 VALUES (%2);"_s.arg(sqlTable(table), values.join(u','));
        }
    }
    // The deletion above also took the terminals. Without a row for TERM1 the UPDATE in
    // goOffline() would change nothing and the terminal would stay with the server.
    database().run(statements + u"REPLACE INTO z9devi (Id,KI) VALUES ('TERM1',0)"_s);
    const auto rowsOf = [](const QString &table) {
        QStringList found;
        // No order is asked for, so the comparison also covers the order in which rows come by
        // default. The values are read by position through the same interface for server and
        // copies, so the sequence of columns counts as well.
        for (EdbRows rows({.table = table}); rows; rows.next()) {
            const odbc::ResultSet *result = edb().Res(rows.number());
            QStringList values;
            for (int column = 0; column < result->columnCount(); ++column)
                values << result->text(edb().CurrentIndex(rows.number()), column);
            found << values.join(u'|');
        }
        return found;
    };
    QList<QStringList> expected;
    for (const QString &table : tables)
        expected << rowsOf(table);
    goOffline();
    for (qsizetype i = 0; i < tables.size(); ++i) {
        // goOffline() itself changes the row of TERM1 after the expected rows were read, so this
        // table cannot be equal. Its number of rows is still checked below.
        if (tables[i] != u"Devi") {
            EXPECT_EQ(rowsOf(tables[i]), expected[i]) << tables[i].toStdString();
        }
        // With IGNORE rows may drop out, and a table left with one row or none would say nothing
        // about sorting.
        EXPECT_GT(expected[i].size(), 1) << tables[i].toStdString();
    }
}

TEST_F(OfflineTest, SpeaksTheLanguageOfTheServer) {
    database().run(
        u"DELETE FROM z9unit;INSERT INTO z9unit VALUES ('Étui',1),('zß',2),('a_b',3),('M1\\\\',4)"_s);
    // The right answers are not written down: the server gives them. Many texts differ from the
    // rows in case, accent or trailing spaces, so comparison is tested along with the functions.
    // Some edge cases: RIGHT(Id,9) asks for more characters than there are, SUBSTRING(Id,-2)
    // counts from the end, CHAR_LENGTH(Id)<LENGTH(Id) holds for ids with a character of several
    // bytes, and Order & 1 holds for 1 and 3. In the LIKE with backslashes the pattern becomes
    // %\_%, which looks for a real underscore.
    const QStringList conditions{u"Id='ETUI'"_s,
                                 u"Id='etui  '"_s,
                                 u"Id='ZS'"_s,
                                 u"Id>'b'"_s,
                                 u"Id LIKE 'é%'"_s,
                                 u"Id LIKE 'a!_b' ESCAPE '!'"_s,
                                 u"Id LIKE '%\\\\_%'"_s,
                                 u"Id='M1\\\\'"_s,
                                 u"LEFT(Id,1)='e'"_s,
                                 u"RIGHT(Id,9)='ETUI'"_s,
                                 u"LOCATE('T',Id,2)=2"_s,
                                 u"LOCATE('é',Id)=1"_s,
                                 u"LOCATE('E',Id)=0"_s,
                                 u"INSTR(Id,'B')=3"_s,
                                 u"SUBSTRING(Id,-2)='UI'"_s,
                                 u"SUBSTRING(Id,2,1)='_'"_s,
                                 u"CHAR_LENGTH(Id)<LENGTH(Id)"_s,
                                 u"SUBSTRING_INDEX(Id,'_',-1)='B'"_s,
                                 u"CONCAT(Id,`Order`)='A_B3'"_s,
                                 u"FIND_IN_SET(Id,'x,A_B')=2"_s,
                                 u"z9unit.Order & 1"_s,
                                 u"Id=\"a_b\" OR `Order`='2'"_s,
                                 u"Id IN (SELECT MAX(Id) FROM z9unit)"_s};
    const auto rows = [&] {
        QStringList found;
        for (const QString &condition : conditions) {
            // FORCE INDEX and FOR UPDATE are there because statements written for the server
            // contain them and must not fail on the copies. ORDER BY Id makes the digits show the
            // sort order of the ids too.
            const auto answer = edb().query(u"SELECT `Order` FROM z9unit FORCE INDEX (PRIMARY) WHERE "_s +
                                            condition + u" ORDER BY Id FOR UPDATE"_s);
            // The condition stands before its digits, so a difference in the lists names the
            // condition. A query that fails leaves nothing after the colon.
            found << condition + u':';
            for (int row = 0; answer && row < answer->rowCount(); ++row)
                found.last() += answer->text(row, 0);
        }
        return found;
    };
    const QStringList expected = rows();
    goOffline();
    EXPECT_EQ(rows(), expected);
}

TEST_F(OfflineTest, CountersGoOnInTheCopies) {
    // As text '9' would be the greatest value and the next number 10. Counted as numbers the
    // greatest is 10 and the next 11, and 'x' must not disturb this.
    database().run(u"INSERT INTO z9prof (Id,Id2,Var,FType) VALUES ('C','IM01','SERIAL',15);"
                   "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('1','O1','C','9'),('2','O1','C','10'),"
                   "('3','O1','C','x')"_s);
    goOffline();
    // Nothing is stored between the two calls, so the 12 shows that the first call itself
    // remembered its 11 while offline.
    for (const auto &next : {u"11"_s, u"12"_s})
        EXPECT_EQ(modFields::GetNextAutoIncrementValue(u"SERIAL"_s).text, next);
}

TEST_F(OfflineTest, PeriodsMeetInTheCopiesToo) {
    goOffline();
    // Roles is a set of bits numbered by the constants of Pers. The 1 is widened first, so that
    // the shift is done in 64 bits.
    program().person.Roles = qint64(1) << Pers::Supervisor;
    // The new period lies in the past: at 22:00 it would run from 20:00 to 20:10, in the midst of
    // what the machine already has.
    const QString start = VarnekUtiCommon::StampAfter(now(), -7200);
    const Tstu::Place place{machine, start, VarnekUtiCommon::StampAfter(start, 600), u"FAI"_s, u"ADMIN"_s};
    const QString id = Tstu::Insert(now(), place, {});
    // An empty id means that nothing was inserted, and the checks that follow would then have no
    // record to work on.
    ASSERT_FALSE(id.isEmpty());
    Tstu placed;
    placed.FillRecord(id, place);
    // Insert() must already have fitted the neighbours to the new period, so that asking again
    // finds nothing left to adjust.
    EXPECT_FALSE(placed.TimeUsagesAdjust({.nowInWindow = true}).needAdjustment);
    // Ten hours before the start, so that periods on both sides of the new one are loaded.
    const QList<Tstu> periods = Tstu::LoadPeriod(machine, VarnekUtiCommon::StampAfter(start, -36000), now());
    ASSERT_GT(periods.size(), 1);
    // Each period has to end exactly where the next begins. A gap or an overlap at the place of
    // the insertion would show here.
    for (qsizetype i = 1; i < periods.size(); ++i)
        EXPECT_EQ(periods[i - 1].EndTime, periods[i].StartTime());
    // The last period is the present state of the machine and still open, which an empty EndTime
    // expresses.
    EXPECT_EQ(periods.last().EndTime, QString());
}

TEST_F(OfflineTest, PersonsComeAndGo) {
    goOffline();
    const QString there = Tspe().ProcessActPersons(machine, now());
    ASSERT_FALSE(there.isEmpty());
    // A share of 1 lets the person come. With 0 the wanted list stays empty, and the person leaves
    // again.
    for (const float share : {1.0F, 0.0F}) {
        // The step is one minute, so that coming and leaving get different stamps.
        clockwork::step(60'000);
        // onlyPerson confines the change to MLIU. The empty list of the second pass would
        // otherwise stand for a machine with nobody at it, while the persons who were there have
        // to remain.
        modMain::PersonsInOut change{.machine = machine, .person = u"MLIU"_s, .onlyPerson = true};
        if (share != 0)
            change.wanted = {{u"MLIU"_s}, {share}};
        QString error;
        EXPECT_TRUE(modMain::ApplyPersonsInOut(change, now(), error)) << error.toStdString();
        EXPECT_EQ(Tspe().ProcessActPersons(machine, now()), share != 0 ? u"MLIU,"_s + there : there);
    }
}

// Questions name what is new before anybody has changed such a row.
TEST_F(OfflineTest, CopiesOfAnEarlierVersionGetItsNewColumns) {
    goOffline();
    // section() keeps what stands before the first ", Target", so the column and whatever follows
    // it in the schema are cut off.
    const QString former = modDatabases::LocalSchema(u"Scst"_s).section(u", Target"_s, 0, 0);
    RecordFile file;
    ASSERT_TRUE(VarnecPDB::CreatePdbTable(file, u"Former"_s, former));
    // The file is closed before it is moved over the copy of Scst, as it could still be held open
    // otherwise.
    file.close();
    ASSERT_TRUE(RecordFile::replaceFile(VarnecPDB::PdbPath(u"Former"_s), VarnecPDB::PdbPath(u"Scst"_s)));
    // Proves that the exchanged copy really lacks the column; without this the later check could
    // succeed for the wrong reason.
    EXPECT_FALSE(edb().query(u"SELECT Target FROM z9scst"_s));
    // Only a new start brings the copy up to date, so the terminal leaves the offline mode and
    // enters it again.
    edb().setBolOnlyOffline(false);
    goOffline();
    const auto rows = edb().query(u"SELECT COUNT(Target) FROM z9scst"_s);
    // COUNT(Target) leaves out NULL, so it equals the number of rows only if each row has a value
    // in the new column. database().run() ends a row with a line break, hence the one added here.
    EXPECT_EQ(rows->text(0, 0) + u'\n', database().run(u"SELECT COUNT(*) FROM z9scst"_s)) << "also old ones";
    EXPECT_EQ(program().link.incompleteCopies, QStringList(u"Scst"_s)); // the station compares it
    // The list belongs to the program and not to the fixture, so it would still be filled in the
    // next test.
    program().link.incompleteCopies.clear();
}

// What was changed before still has to reach the database.
TEST_F(OfflineTest, WorksWithTheServerAgainWhenToldTo) {
    goOffline();
    // Made while offline, so the change goes into the copy and into a packet that waits to be
    // sent.
    ASSERT_TRUE(VarnekCom::SendChange(u"New Unit"_s, ChangeRecord::insert(u"Unit"_s).key(u"box"_s).value(9)));
    database().run(u"UPDATE z9devi SET KI=0 WHERE Id='TERM1'"_s);
    // While offline Devi::DevicesUpdate() reads the terminal's row from the copy, which the UPDATE
    // on the server does not reach. The same change is therefore applied to the copy, as table,
    // kind of change, new value and key, separated by tabs.
    ASSERT_EQ(VarnecPDB::ApplyChange(u"Devi\tUO\tKI=0\tId=TERM1"_s, false), VarnecPDB::Applied);
    Devi::DevicesUpdate();
    EXPECT_FALSE(program().device.KI);
    EXPECT_TRUE(edb().BolOnline());
    EXPECT_FALSE(QFile::exists(VarnecPDB::PdbPath(u"Unit"_s))) << "nobody keeps it up to date";
    // The copies are given up, but the packet must stay: the new unit is in no other place yet.
    EXPECT_EQ(VarnekCom::ReadPacketHeader(VarnekCom::ListPackets().value(0))->destinations, u"1,CENTRAL"_s);
}

TEST_F(OfflineTest, KeepsChangesWithTheirMessages) {
    goOffline();
    // Sends the whole row as a replacement, so the same call serves for a new id and for one that
    // exists, such as box with 90 and then 91.
    const auto change = [](const QString &id, int order) {
        Units unit;
        unit.Id = id;
        unit.Order = order;
        return VarnekCom::SendChange(u"New Unit "_s + id, record::replacement(unit));
    };
    const auto orderOf = [](const QString &id) {
        const EdbRows rows({.table = u"Unit"_s, .where = u"Id="_s + sqlText(id)});
        // -1 stands for a row that is not there; the tests use only 90 to 92 as orders.
        return rows ? rows.integer("Order") : -1;
    };
    const auto waiting = [] {
        int messages = 0;
        // Counts messages and not packets, because one packet may carry several.
        for (const QString &packet : VarnekCom::ListPackets())
            messages += VarnekCom::ReadPacketHeader(packet)->messages;
        return messages;
    };
    EXPECT_TRUE(change(u"box"_s, 90));
    EXPECT_EQ(orderOf(u"BOX"_s), 90);
    // Returning false makes runInTransaction() take everything back: the changed box, the new
    // crate and the messages of both. Afterwards box has 90 again, crate is gone and only the
    // first message waits.
    EXPECT_FALSE(runInTransaction([&] {
        EXPECT_TRUE(change(u"box"_s, 91) && change(u"crate"_s, 92));
        // Opening this many tables forces files to be closed in the middle of the transaction. The
        // rows not yet committed must survive that, which the look at crate below confirms.
        for (const QString &table : modDatabases::CopiedTables()) // more than can be open
            EXPECT_FALSE(EdbRows({.table = table}).failed()) << table.toStdString();
        EXPECT_EQ(orderOf(u"crate"_s), 92) << "a transaction sees its rows";
        return false;
    }));
    EXPECT_EQ(orderOf(u"box"_s), 90);
    EXPECT_EQ(orderOf(u"crate"_s), -1);
    EXPECT_EQ(waiting(), 1);
    // Another file takes the place of the copy, as after a synchronisation.
    const QString place = VarnecPDB::PdbPath(u"Unit"_s);
    // The file under the path is now another one. Changes that follow must go into it and not into
    // the former file, which may still be open.
    ASSERT_TRUE(QFile::copy(place, place + u".new"_s) && RecordFile::replaceFile(place + u".new"_s, place));
    EXPECT_TRUE(runInTransaction([&] {
        return change(u"crate"_s, 92) &&
               VarnekCom::SendChange(u"Del Unit"_s, ChangeRecord::remove(u"Unit"_s).where(u"Id"_s, u"box"_s));
    }));
    EXPECT_EQ(orderOf(u"box"_s), -1);
    EXPECT_EQ(orderOf(u"crate"_s), 92);
    // The one message from before and the two of the transaction that was kept.
    EXPECT_EQ(waiting(), 3);
    RecordFile units;
    // Reads the file directly, past edb(), to show that the committed rows were really written to
    // the copy.
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(units, u"Unit"_s, false, RecordFile::Read));
    EXPECT_TRUE(units.find(0, u"crate"_s) && !units.find(0, u"box"_s));
    // The server must not have received anything yet; the changes only wait in the packets.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9unit WHERE Id IN ('box','crate')"_s), u"0\n"_s);

    // The next start finds no server.
    edb().TerminateWin();
    // With the connection ended, the decision can rest only on the local copy of the terminals.
    ASSERT_TRUE(Devi::WorksOffline(u"TERM1"_s));
    EXPECT_FALSE(Devi::WorksOffline(u"TERM2"_s));
    RecordFile terminals;
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(terminals, u"Devi"_s, false, RecordFile::ReadWrite));
    // Starts from the first row after each removal. If that is TERM1, next() moves on to the row
    // behind it, and that one is removed. The loop ends when TERM1 is the first row and nothing
    // follows it.
    while (terminals.first() && (terminals.text(0) != u"TERM1"_s || terminals.next()))
        ASSERT_TRUE(terminals.remove());
    EXPECT_TRUE(Devi::WorksOffline(u"INIT"_s)) << "nobody chose the name of the only one";
    // Puts the device back to the state before a start, so that the value checked below can come
    // only from the update and not from what was left in memory.
    SetCurrentDevice({});
    program().device.KI = false;
    Devi::DevicesUpdate();
    EXPECT_TRUE(program().device.KI);
    // The unit that was added offline is still there after the new start.
    EXPECT_EQ(orderOf(u"crate"_s), 92);
}
