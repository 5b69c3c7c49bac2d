// Requests to the interface of the plant's ERP system. They may take over a minute: never send one inside a
// database transaction. What needs machines and their areas stands in data/record/erpPerformance.h.
#pragma once
#include <QStringList>
#include <QVariant>

namespace modInterfaceClient {

// Bits of the option ERPMessages: the kinds of requests that are switched on.
enum MessageKind {
    TimeUsagePerformance = 0,
    ProductionPerformance = 1,
    StockPerformance = 2, // and every cancellation
    Schedules = 3,
    MaterialStock = 4,
};
bool isSwitchedOn(MessageKind kind);

enum Result : quint8 {
    NotSent = 0,
    Accepted = 1,
    SwitchedOff = 2,
    Refused = 3,
    RefusedWithId = 4, // the record keeps that id, which begins with "*"
};
struct Reply {
    Result result = NotSent;
    QString data;
    QString error;
    QString body;          // as it came
    bool answered = false; // with whatever HTTP status
    QString failure;       // HTTP reason, or what went wrong on the way
};
using Values = QList<std::pair<QString, QVariant>>;
// Blocks until the answer is there. Error texts call the operation by that name.
Reply send(const QString &operation, const Values &values, const QString &name = {});
// The same for what can be told later (quiet). A system that doesn't even refuse holds everybody up for as
// long as a request may take: who has waited in vain leaves the next ones to the ledger for a while, and for
// longer each time, since an outage takes hours. What somebody asks for himself is tried.
Reply sendUnlessSilent(const QString &operation, const Values &values, bool quiet, const QString &name = {});

// Who asks: the ERP system lets nobody else in. The password is the setting InterfacePassword.
constexpr auto userName = "INTERFUS";
QString password();

// True when it was accepted or such requests are switched off.
bool SendScheduleReschedule(const QString &order, const QString &machine, double quantity,
                            QString *error = nullptr);
// The same, telling a refusal from a system that is away.
Result TellSchedulePlace(const QString &order, const QString &machine, double quantity,
                         QString *error = nullptr);
bool GetProductionSchedule(const QString &root, bool quiet, QString &schedule, QString &error);

struct Material {
    QString id;
    QString lot;      // empty: any
    QString location; // empty: any
    QString unit;
};
// Is there enough? Any quantity will do when none is required.
bool GetMaterialInformation(const Material &material, double required, bool quiet, QString &error);
bool CheckMaterialStock(const QString &items, const Material &material, double required);

} // namespace modInterfaceClient

namespace ModConsData {

// True when it was accepted or such requests are switched off.
bool SendScheduleStatusChange(const QString &order, int status, bool onlyTimes, bool quiet,
                              QString *error = nullptr);
// The same, telling a refusal from a system that is away.
modInterfaceClient::Result TellScheduleStatus(const QString &order, int status, bool onlyTimes, bool quiet,
                                              QString *error = nullptr);
// Stops at the first that is not accepted.
bool SendScheduleStatusChanges(const QStringList &orders, const QList<int> &statuses, bool onlyTimes,
                               bool quiet, QString *error = nullptr);

} // namespace ModConsData
