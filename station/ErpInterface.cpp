/*
 * Plays the ERP system's side of the interface: a request is checked for user and password, its
 * "op" picks the method, and the method's data and refusal become the reply's text. Requests about
 * orders are checked against the database, or hand the planning to simulatedOrders. Reports are
 * held in m_reports alone, and stock is worked out from them each time it is asked for, so taking
 * or cancelling a report changes the next stock answer.
 */
#include "station/ErpInterface.h"

#include "comm/JsonBag.h"
#include "comm/modInterfaceClient.h"
#include "core/common/Regional.h"
#include "core/db/VarnekLogWin.h"
#include "station/areaMachines.h"
#include "station/database.h"
#include "station/simulatedOrders.h"

using namespace Qt::StringLiterals;

namespace {

// These let tests and users see what a refusal does.
constexpr auto refused = "REFUSE"_L1;
constexpr auto keptAndRefused = "KEEP"_L1;

// Compares exactly, so the word counts only in capitals and as the whole product or lot.
bool names(const HttpRequest &request, QLatin1StringView word) {
    return request[u"product"_s] == word || request[u"lot"_s] == word;
}

// The table name goes into the statement as it is, so pass only fixed names; the id is bound.
bool isKnown(const QString &table, const QString &id) {
    return database::query(u"SELECT 1 FROM %1 WHERE Id=?"_s.arg(table), {id})->rowCount() > 0;
}

} // namespace

// The start time in base 36 keeps ids of different starts apart, and cancelReport recognises ids
// by the leading E.
ErpInterface::ErpInterface()
    : m_series(u'E' + QString::number(Regional::SafeNow().toSecsSinceEpoch(), 36).toUpper() + u'.') {}

HttpReply ErpInterface::answer(const HttpRequest &request) {
    static const QHash<QString, Operation> operations{
        {u"ScheStatusChange"_s, &ErpInterface::takeStatus},
        {u"ScheReschedule"_s, &ErpInterface::takeMove},
        {u"SyncProductionPerformance"_s, &ErpInterface::takeReport},
        {u"CancelProductionPerformance"_s, &ErpInterface::cancelReport},
        {u"GetMaterialInformation"_s, &ErpInterface::tellStock},
        {u"GetProductionSchedule"_s, &ErpInterface::planOrder},
    };
    // Stands as the answer unless user and password both match.
    Answer answer{{}, u"Unknown user or password"_s};
    try {
        if (request[u"user"_s] == QLatin1StringView(modInterfaceClient::userName) &&
            request[u"pass"_s] == modInterfaceClient::password()) {
            // An operation that isn't in the table gives a null pointer, which becomes a refusal.
            const Operation operation = operations.value(request[u"op"_s]);
            answer = operation ? (this->*operation)(request) : Answer{{}, u"Unknown operation"_s};
        }
    } catch (const RunTimeError &failure) {
        // The operation alone: queries hold the password.
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ERP"_s,
                                     request[u"op"_s] + u": "_s + failure.description());
        return {.status = 500};
    }
    if (answer.refusal.isEmpty())
        return {.body = (u"[0]"_s + answer.data).toUtf8()};
    // A refusal keeps its data in front of the bar: an unknown order gives "[1]|Unknown order".
    return {.body = (u"[1]"_s + answer.data + u'|' + answer.refusal).toUtf8()};
}

// --- Orders

ErpInterface::Answer ErpInterface::takeStatus(const HttpRequest &request) {
    return {{}, isKnown(u"z9sche"_s, request[u"id"_s]) ? QString() : u"Unknown order"_s};
}

ErpInterface::Answer ErpInterface::takeMove(const HttpRequest &request) {
    if (!isKnown(u"z9sche"_s, request[u"id"_s]))
        return {{}, u"Unknown order"_s};
    return {{}, isKnown(u"z9mach"_s, request[u"mach"_s]) ? QString() : u"Unknown machine"_s};
}

ErpInterface::Answer ErpInterface::planOrder(const HttpRequest &request) {
    // The first machine of the area that gets an order ends the search and is the answer's data;
    // an unknown area has no machines and is refused.
    for (const QString &machine : areaMachines().value(request[u"root"_s])) {
        if (simulatedOrders::plan(machine, Regional::SafeNow()))
            return {machine, {}};
    }
    return {{}, u"No machine with orders there"_s};
}

// --- Reports and stock

ErpInterface::Answer ErpInterface::takeReport(const HttpRequest &request) {
    if (names(request, refused))
        return {{}, u"Not accepted"_s};
    QHash<QString, QString> told = request.parameters;
    // Terminals may reach the database by different addresses.
    for (const QString &sender : {u"ip"_s, u"port"_s, u"seq"_s, u"sync"_s, u"pers"_s, u"devi"_s})
        told.remove(sender);
    // A report that equals a held one in all other parameters gets the earlier id again and isn't
    // counted twice. Once cancelled, it can be taken anew.
    for (auto known = m_reports.cbegin(); known != m_reports.cend(); ++known) {
        if (known->told == told)
            return {known.key(), {}};
    }
    const QString id = m_series + QString::number(++m_lastId);
    if (names(request, keptAndRefused))
        return {u'*' + id, u"Kept, but not accepted"_s};
    const double quantity = Regional::CSafeDbl(request[u"qt"_s]);
    const bool isUsed = request[u"use"_s] == u"Consumed";
    // Consumption is held as a negative quantity, so 5 consumed is -5 and tellStock only has to
    // add. The product is put in capitals because tellStock compares it that way.
    m_reports.insert(id, {told, request[u"product"_s].toUpper(), isUsed ? -quantity : quantity});
    return {id, {}};
}

ErpInterface::Answer ErpInterface::cancelReport(const HttpRequest &request) {
    const QString id = request[u"sync"_s];
    // Removing the report also takes its quantity out of the stock.
    m_reports.remove(id);
    // An id that isn't there any more is from before the last start, or cancelled already.
    return {{}, id.startsWith(u'E') ? QString() : u"Unknown report"_s};
}

// Sums the reports of the material, whatever their lot or location, which are only repeated in the
// answer. With 200 consumed and 50 produced it tells 850; with 1200 consumed it tells 0, not -200.
ErpInterface::Answer ErpInterface::tellStock(const HttpRequest &request) {
    double stock = 1000; // at the beginning
    const QString material = request[u"id"_s].toUpper();
    for (const Report &report : std::as_const(m_reports))
        stock += report.material == material ? report.quantity : 0;
    const auto quantity = std::make_shared<JsonBag>();
    quantity->setItem("Quantity", ChangeRecord::numberText(std::max(0.0, stock)) + u'|' + request[u"uom"_s]);
    const auto item = std::make_shared<JsonBag>();
    item->setItem("MaterialDefinitionID", material);
    item->setItem("ID", request[u"lot"_s].toUpper());
    item->setItem("Location", request[u"location"_s].toUpper());
    item->setItem("Item", quantity);
    JsonBag list;
    list.setIsArray(true);
    list.setItem(nullptr, item);
    return {list.JSON(), {}};
}
