#include "station/MessageHandler.h"

#include "core/common/Regional.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/keyRange.h"
#include "core/db/valuesByKey.h"
#include "data/machine/monitors.h"
#include "data/order/Scst.h"
#include "data/people/dashboards.h"
#include "data/record/Regi.h"
#include "data/record/presentStamp.h"
#include "platform/identity.h"
#include "station/Settings.h"
#include "station/TableFeed.h"
#include "station/database.h"
#include "station/invitations.h"
#include "station/machineStates.h"
#include "station/workOrders.h"

using namespace Qt::StringLiterals;

namespace {

// A stamp as the sender gave it; now for one that is none, or that lies ahead of all clocks.
QString stampOrNow(const QString &stamp) {
    constexpr int mostAhead = 60;
    const QDateTime time = QDateTime::fromString(stamp, u"yyyyMMddHHmmss"_s);
    const QString latest = VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(mostAhead));
    return time.isValid() && stamp <= latest ? stamp : VarnekUtiCommon::GetNowStamp();
}

// Of something that has happened at the machine: now, or a while ago at a terminal that was cut off.
QString momentOf(const QString &stamp, const QString &machine) {
    constexpr int late = 60;
    const QString given = stampOrNow(stamp), now = VarnekUtiCommon::GetNowStamp();
    const QString present = modMain::PresentStamp(machine);
    const bool isNow = VarnekUtiCommon::SecondsBetween(given, now) < late;
    return isNow && present > now ? present : given;
}

} // namespace

const QHash<QString, MessageHandler::Handler> &MessageHandler::handlers() {
    static const QHash<QString, Handler> all{
        {u"[IM]"_s, &MessageHandler::noteProgram},
        {u"[SO]"_s, &MessageHandler::notePerson},
        {u"[T2]"_s, &MessageHandler::trace},
        {u"[OS]"_s, &MessageHandler::changeState},
        {u"[UL]"_s, &MessageHandler::nothing}, // a change of state follows
        {u"[SR]"_s, &MessageHandler::renewMachine},
        {u"[IC]"_s, &MessageHandler::countProduction},
        {u"[SU]"_s, &MessageHandler::updateOrder},
        {u"[AP]"_s, &MessageHandler::holdControlTasks},
        {u"[AS]"_s, &MessageHandler::holdControlTasks},
        {u"[PD]"_s, &MessageHandler::deleteMachine},
        {u"[A2]"_s, &MessageHandler::renameAreas},
        {u"[SC]"_s, &MessageHandler::dropSubscriptions},
        {u"[PI]"_s, &MessageHandler::invitePerson},
        {u"[TL]"_s, &MessageHandler::alertPerson},
        {u"[SW]"_s, &MessageHandler::sendTables},
        {u"[UM]"_s, &MessageHandler::updateCopies},
        {u"[ST]"_s, &MessageHandler::noteCopies},
        {u"[AC]"_s, &MessageHandler::planCalendar},
        {u"[AR]"_s, &MessageHandler::tellCalendar},
        {u"[UO]"_s, &MessageHandler::sendFigures},
        {u"[UC]"_s, &MessageHandler::sendFigures},
        {u"[UE]"_s, &MessageHandler::sendFigures},
        {u"[MB]"_s, &MessageHandler::sendFigures},
        {u"[D4]"_s, &MessageHandler::createDashboard},
        {u"[DC]"_s, &MessageHandler::copyDashboards},
        {u"[PC]"_s, &MessageHandler::prepareMachines},
        {u"[PR]"_s, &MessageHandler::renewCopies},
    };
    return all;
}

void MessageHandler::handle(const VarnekCom::Message &message) {
    if (!message.content.startsWith(u'['))
        return; // only names the change record
    const QString code = message.content.left(4);
    if (const Handler handler = handlers().value(code))
        return (this->*handler)({message, message.content.mid(5).split(u'|')});
    // Without the arguments: some hold passwords.
    VarnekLogWin::WriteLogRecord(VarnekLogWin::HighDetail, u"Central"_s, message.sender + u' ' + code);
}

// --- Programs and persons

void MessageHandler::noteProgram(const Call &call) {
    m_status.noteProgram(call.message.sender, call.arguments.join(u' '));
}

void MessageHandler::notePerson(const Call &call) {
    m_status.notePerson(call.message.sender, call[0]);
}

// Person, level, procedure, text
void MessageHandler::trace(const Call &call) {
    static const QString host = identity::computerName();
    database::execute(
        u"INSERT INTO z9logs (Host,PID,Id_Devi,Proc,DateTime,Type,Text) VALUES (?,?,?,?,?,0,LEFT(?,1024))"_s,
        {host, QCoreApplication::applicationPid(), call.message.sender, call[2], call.message.id.left(14),
         call.arguments.mid(3).join(u'|')});
}

// Who logged off at a terminal that was cut off may have come back since, and asked anew.
void MessageHandler::dropSubscriptions(const Call &call) {
    database::execute(u"DELETE FROM z9subs WHERE Id_Pers=? AND Occurred='' AND Created<=?"_s,
                      {call[0], stampOrNow(call.message.id.left(14))});
}

// Mail address, name, template machine, subject, text. A transaction that the server ends begins again, and
// nobody wants two mails.
void MessageHandler::invitePerson(const Call &call) {
    constexpr qsizetype text = 4;
    const QString terminal = call.message.sender, address = call[0], id = terminal + call.message.id;
    if (m_invitations.contains(id))
        return;
    m_invitations.insert(id);
    const auto tell = [this, terminal, address](const QString &reason) {
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"Central"_s, u"Invitation: "_s + reason);
        m_central.tellTerminals(
            QStringList{terminal},
            QStringList{u"[ME]"_s, u"InvitationNotSent"_s, u"0"_s, u"0"_s, address, reason}.join(u'|'));
    };
    sendInvitation({address, call[1], call[3], call.arguments.mid(text).join(u'|')}, tell);
}

// "Regi" and the id of a message, machine. Written off line, the message itself may still be on its way.
void MessageHandler::alertPerson(const Call &call) {
    constexpr qsizetype mostWaiting = 100; // some were deleted before they came
    if (m_alerts.size() == mostWaiting)
        m_alerts.removeFirst();
    m_alerts << call[0].mid(4);
}

void MessageHandler::alertPersons() {
    if (m_alerts.isEmpty())
        return;
    const auto written = database::query(
        u"SELECT Id,Destination,DestinationType FROM z9regi WHERE Id IN ("_s + sqlTextList(m_alerts) + u')');
    for (int row = 0; row < written->rowCount(); ++row) {
        m_alerts.removeAll(written->text(row, 0));
        if (written->text(row, 2).toInt() != Regi::Person)
            continue;
        for (const QString &person : written->text(row, 1).split(u',', Qt::SkipEmptyParts))
            m_central.tellTerminals(u"[AL]|"_s + person);
    }
}

// --- Copies of tables

// Terminals, group of tables, from, to, two flags of terminals that send, 1 to delete first
void MessageHandler::sendTables(const Call &call) {
    QStringList terminals = call[0].split(u',', Qt::SkipEmptyParts);
    terminals.removeAll(u"CENTRAL"_s);
    TableFeed::send(terminals, {call[1].toInt(), call[2], call[3], call[6] == u"1"_s});
}

// From, to, person, version, a sum for each group of tables, their total
void MessageHandler::updateCopies(const Call &call) {
    constexpr qsizetype firstSum = 4;
    TableFeed::update(call.message.sender, call[0], call[1], call.arguments.mid(firstSum));
}

void MessageHandler::sendFigures(const Call &call) {
    static const QHash<QString, QStringList> tables{{u"[UO]"_s, {u"OEEs"_s, u"OEEL"_s, u"OCEs"_s}},
                                                    {u"[UC]"_s, {u"OCEs"_s, u"OCEL"_s}},
                                                    {u"[UE]"_s, {u"Envi"_s}},
                                                    {u"[MB]"_s, {u"MTB2"_s, u"MTBF"_s}}};
    m_central.sendRows(call.message.sender, tables.value(call.message.content.left(4)));
}

void MessageHandler::noteCopies(const Call &call) {
    constexpr qsizetype version = 3;
    m_status.noteCopies(call.message.sender, call[0], call[1], call.arguments.mid(version));
}

// --- Machines

// Nothing, machines; none for all
void MessageHandler::planCalendar(const Call &call) {
    m_calendar.ask(call[1].split(u',', Qt::SkipEmptyParts));
}

void MessageHandler::tellCalendar(const Call &call) {
    m_central.tellTerminals(QStringList{call.message.sender},
                            u"[AU]|"_s + QString::number(m_calendar.percentDone()));
}

// Machine, 1 on or 0 off, stamp, force a new period, person, state
void MessageHandler::changeState(const Call &call) {
    const QString &machine = call[0];
    const QString stamp = momentOf(call[2], machine);
    const bool forceNew = call[3] == u"1"_s;
    const QString &state = call[5];
    QString writer;
    if (state.isEmpty())
        machineStates::turn(machine, call[1] == u"1"_s, stamp, call[4], forceNew);
    else if (forceNew)
        machineStates::begin(machine, stamp, state, call[4], forceNew);
    else {
        machineStates::entered(machine, stamp);
        writer = call.message.sender;
    }
    m_monitor.changed(Monitor::TimeUsage, machine, stamp, writer);
}

// Kind, machine, stamp
void MessageHandler::renewMachine(const Call &call) {
    const auto kind = Monitor::Kind(call[0].toInt());
    const QString stamp = stampOrNow(call[2]);
    if (kind == Monitor::TimeUsage)
        machineStates::entered(call[1], stamp);
    m_monitor.changed(kind, call[1], stamp, call.message.sender);
}

// Type of product, machine, stamp, quantity
void MessageHandler::countProduction(const Call &call) {
    m_monitor.changed(Monitor::Production, call[1], stampOrNow(call[2]), call.message.sender);
}

// Machine, product or state, 1 while the tasks are launched
void MessageHandler::holdControlTasks(const Call &call) {
    m_monitor.holdControlTasks(call[0], call[2] == u"1"_s);
}

// Some may be new.
void MessageHandler::prepareMachines(const Call &) {
    if (settings().isOn(u"MoniAutomaticUpdate"_s))
        modCentralWin::AddUsualMonitors(identity::computerName());
    for (const ChangeRecord &change : modCentralWin::RecalcMachineMan()) {
        if (database::copyHolders().keep)
            database::copyHolders().keep(change.text());
    }
}

// A machine has another id or was deleted, in all tables at once. 0: it is new, and has recorded nothing.
void MessageHandler::renewCopies(const Call &call) {
    TableFeed::renew(database::query(u"SELECT Id FROM z9devi WHERE KI<>0"_s)->texts(0), call[0] != u"0");
}

// What the machine has recorded stays.
void MessageHandler::deleteMachine(const Call &call) {
    database::write(ChangeRecord::remove(u"LiMa"_s).where(u"Id_Mach"_s, call[0]));
    for (const QString &table : {u"Mach"_s, u"MTB2"_s, u"OCEs"_s}) // figures may have come back meanwhile
        database::write(ChangeRecord::remove(table).where(u"Id"_s, call[0]));
    // Persons would stay planned where nobody sees them, and another machine with its code inherits the rest.
    const QString toCome = machineRange(call[0], VarnekUtiCommon::GetNowStamp());
    for (const QString &table : {u"TSTF"_s, u"TsPF"_s}) {
        for (const QString &id :
             database::query(u"SELECT Id FROM "_s + sqlTable(table) + u" WHERE "_s + toCome)->texts(0))
            database::write(ChangeRecord::remove(table).where(u"Id"_s, id));
    }
}

// Old ids, new ids
// Areas were configured; some have another id.
void MessageHandler::renameAreas(const Call &call) {
    const QStringList before = call[0].split(u',', Qt::SkipEmptyParts);
    const QStringList after = call[1].split(u',', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i < std::min(before.size(), after.size()); ++i) {
        for (const QString &table : {u"Sche"_s, u"GrLi"_s})
            database::write(
                ChangeRecord::update(table).setKey(u"Id_Line"_s, after[i]).where(u"Id_Line"_s, before[i]));
    }
    m_monitor.areasChanged();
}

// Template, language, person, area, machine, terminals
void MessageHandler::createDashboard(const Call &call) {
    const QString &machine = call[4], &sender = call.message.sender;
    const bool isCreated = dashboards::create(
        {call[1], call[2], call[3], machine, sender, call[5].split(u',', Qt::SkipEmptyParts)});
    m_central.tellTerminals(QStringList{sender}, (isCreated ? u"[D5]|"_s : u"[D6]|"_s) + machine);
}

// From whom, to whom
void MessageHandler::copyDashboards(const Call &call) {
    const QString &from = call[0], &to = call[1];
    const dashboards::Copied copied = dashboards::copy(from, to);
    const QString code = copied == dashboards::Everything ? u"[D2]"_s : u"[D3]"_s;
    m_central.tellTerminals(QStringList{call.message.sender}, copied == dashboards::Nothing
                                                                  ? u"[D6]|"_s + from
                                                                  : QStringList{code, from, to}.join(u'|'));
}

// --- Work orders

// Machine, order, status or nothing, person, 0 when the production was just reported, stamp. One sender puts
// the product first: the order knows its machine. The terminal writes the status itself.
void MessageHandler::updateOrder(const Call &call) {
    const QString &order = call[1];
    const auto found = database::query(u"SELECT MachDate,OrderId,IFlag FROM z9sche WHERE Id=?"_s, {order});
    if (found->rowCount() == 0)
        return;
    const QString planned = found->text(0, 0); // machine, perhaps none, and stamp
    const QString machine = VarnekUtiCommon::WithoutStamp(planned);
    const workOrders::Quantities sum = workOrders::recompute(order);
    const auto clearFault = [&](const QString &table, const QString &key) {
        database::write(
            ChangeRecord::update(table).set(u"IFlag"_s, 0).set(u"IDateTime"_s, QString()).where(key, order));
    };
    clearFault(u"Scst"_s, u"Id2"_s);
    if (found->text(0, 2).toInt() != 0)
        clearFault(u"Sche"_s, u"Id"_s);
    const int status = call[2].toInt();
    if (status > Scst::Working && settings().isOn(u"RequireGoodFromOrder"_s))
        workOrders::askForGoodQuantity(order, status, call[5]);
    m_monitor.changed(Monitor::Orders, machine, stampOrNow(call[5]), call.message.sender);
    if (status == Scst::Ended) {
        const auto terminals = valuesByKey({.table = u"DeMa"_s, .where = u"Id_Mach="_s + sqlText(machine)},
                                           "Id_Mach", "Id_Devi");
        // They show the sum of three quantities: what the order has in every list.
        m_central.tellTerminals(
            terminals.value(machine),
            u"[XE]|%1|%2|0|0"_s.arg(found->text(0, 1), ChangeRecord::numberText(sum.stillGood())));
    }
}
