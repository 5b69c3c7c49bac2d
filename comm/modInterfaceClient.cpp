#include "comm/modInterfaceClient.h"

#include "comm/JsonBag.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/AliveMarker.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/http.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace modInterfaceClient {

namespace {

constexpr auto standardPassword = "QW7362540918ZP"_L1;

QString valueText(const QVariant &value) {
    return value.typeId() == QMetaType::Double
               ? VarnekUtiCommon::FieldToText(float(value.toDouble())) // as single precision
               : VarnekUtiCommon::FieldToText(value);
}

QString addressOf(const QString &operation, const Values &values) {
    const CompanyState &company = program().company;
    Values all{{u"ip"_s, company.CurrentDBIP},           {u"port"_s, company.CurrentDBPort},
               {u"coid"_s, company.CurrentCompanyId},    {u"op"_s, operation},
               {u"user"_s, QLatin1StringView(userName)}, {u"pass"_s, password()}};
    all << values << Values{{u"seq"_s, QTime::currentTime().msecsSinceStartOfDay() / 1000.0}};
    QStringList parts;
    for (const auto &[name, value] : std::as_const(all))
        parts << name + u'=' + http::encoded(valueText(value));
    return program().link.IntegrationURL + u'?' + parts.join(u'&');
}

// Without a bar everything behind "[1]" is the reason. So is a text without marks, but no web page: that
// tells nobody anything.
Reply understood(const QString &text, const QString &name) {
    Reply reply{.result = Refused, .error = text, .body = text, .answered = true};
    if (text.startsWith("[0]"_L1)) {
        reply.result = Accepted;
        reply.data = text.mid(3);
        reply.error.clear();
    } else if (text.startsWith("[1]"_L1)) {
        const QStringList parts = text.mid(3).split(u'|');
        reply.error = parts.size() == 1 ? parts[0] : parts[1];
        reply.data = parts.size() == 1 ? QString() : parts[0];
        if (reply.data.startsWith(u'*'))
            reply.result = RefusedWithId;
    }
    if (reply.result != Accepted && (reply.error.isEmpty() || text.startsWith(u'<'))) {
        reply.error = u"Interface: Could not understand the answer to "_s + name;
        reply.body.clear();
    }
    return reply;
}

Reply unanswered(const QString &name, const QString &failure) {
    return {.error = u"Error in "_s + name + u':' + failure, .failure = failure};
}

void tell(bool quiet, const QString &error) {
    if (!quiet)
        VarnekLan::ShowMessage(u"79"_s, error);
}

} // namespace

QString password() {
    const QString own = columnTexts({.table = u"Conf"_s,
                                     .fields = u"Val"_s,
                                     .where = u"Id_Devi='CENTRAL' AND Var='InterfacePassword'"_s},
                                    "Val")
                            .value(0);
    return own.isEmpty() ? QString(standardPassword) : own;
}

bool isSwitchedOn(MessageKind kind) {
    return VarnekUtiCommon::IsBitSet(program().options->ERPMessages, kind);
}

Reply send(const QString &operation, const Values &values, const QString &name) {
    Q_ASSERT(!edb().inTransaction());
    static http::Client client;
    const QString shownName = name.isEmpty() ? operation : name;
    std::optional<Progress> notice; // else the window would only seem to hang
    const auto showsThatItWaits = [&] {
        if (!notice)
            notice.emplace(VarnekLan::GetMessageText(u"ERP_Sync"_s));
        AliveMarker().refresh(); // nobody is offered to restart the program
    };
    const http::Reply reply = client.send({.address = addressOf(operation, values),
                                           .limits = http::ReportLimits,
                                           .whileSlow = showsThatItWaits});
    if (reply.error != 0)
        return unanswered(shownName, QString::number(reply.error) + u'-' + reply.errorText);
    if (!reply.ok())
        return {
            .error = u"Interface: Could not send "_s + shownName, .answered = true, .failure = reply.reason};
    return understood(reply.text().trimmed(), shownName);
}

Reply sendUnlessSilent(const QString &operation, const Values &values, bool quiet, const QString &name) {
    constexpr int longWait = 5, shortestPause = 60, longestPause = 960; // seconds
    static int pause = shortestPause;
    static QString failure = u"no answer"_s;
    QDateTime &silentUntil = program().link.erpSilentUntil;
    const QDateTime now = Regional::SafeNow();
    const qint64 left = silentUntil.isValid() ? now.secsTo(silentUntil) : 0;
    if (quiet && left > 0 && left <= longestPause) // else the clock was set back
        return unanswered(name.isEmpty() ? operation : name, failure);
    const qint64 start = clockwork::tickCount();
    const Reply reply = send(operation, values, name);
    const bool isSilent = !reply.answered && clockwork::secondsSince(start) >= longWait;
    if (!isSilent && !silentUntil.isValid())
        return reply;
    pause = isSilent && silentUntil.isValid() ? std::min(2 * pause, longestPause) : shortestPause;
    silentUntil = isSilent ? Regional::SafeNow().addSecs(pause) : QDateTime();
    if (isSilent)
        failure = reply.failure;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"ERPSilentUntil"_s,
                           isSilent ? VarnekUtiCommon::DateToStamp(silentUntil) : QString());
    return reply;
}

bool SendScheduleReschedule(const QString &order, const QString &machine, double quantity, QString *error) {
    const Result result = TellSchedulePlace(order, machine, quantity, error);
    return result == Accepted || result == SwitchedOff;
}

Result TellSchedulePlace(const QString &order, const QString &machine, double quantity, QString *error) {
    if (!isSwitchedOn(Schedules))
        return SwitchedOff;
    const Reply reply =
        send(u"ScheReschedule"_s, {{u"id"_s, order}, {u"mach"_s, machine}, {u"qt"_s, quantity}},
             u"ScheAssignSendToInterface"_s);
    if (error && reply.result != Accepted)
        *error = reply.body.isEmpty() ? reply.error : reply.body;
    return reply.result;
}

bool GetProductionSchedule(const QString &root, bool quiet, QString &schedule, QString &error) {
    if (!isSwitchedOn(Schedules))
        return true;
    const Reply reply = send(
        u"GetProductionSchedule"_s,
        {{u"root"_s, root}, {u"pers"_s, program().person.Id}, {u"devi"_s, program().device.CurrentDeviceId}});
    schedule = reply.data;
    error = reply.error;
    if (!reply.answered) {
        const QString address =
            QUrl(program().link.IntegrationURL).toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery);
        error = u"Error trying to access: %1(%2)"_s.arg(address, reply.failure);
    } else if (reply.result == NotSent) {
        tell(quiet, error);
    }
    return reply.result == Accepted;
}

bool GetMaterialInformation(const Material &material, double required, bool quiet, QString &error) {
    error.clear();
    if (!isSwitchedOn(MaterialStock))
        return true;
    const Reply reply = send(u"GetMaterialInformation"_s, {{u"id"_s, material.id},
                                                           {u"lot"_s, material.lot},
                                                           {u"location"_s, material.location},
                                                           {u"uom"_s, material.unit}});
    if (reply.result == NotSent) {
        if (!quiet)
            error = reply.failure;
        return false;
    }
    error = reply.error;
    return reply.result == Accepted && CheckMaterialStock(reply.data, material, required);
}

// The service lists the asked material first; whatever follows another one belongs to that.
bool CheckMaterialStock(const QString &items, const Material &material, double required) {
    const auto fits = [](const JsonValue &value, const QString &wanted) {
        return wanted.isEmpty() || value.toString().compare(wanted, Qt::CaseInsensitive) == 0;
    };
    double total = 0;
    try {
        JsonBag list;
        list.setJSON(items);
        for (int i = 1; i <= list.Count(); ++i) {
            const JsonBagPtr item = list.Item(i).toDocument();
            if (!item || !fits(item->Item("MaterialDefinitionID"), material.id))
                break;
            if (!fits(item->Item("ID"), material.lot) || !fits(item->Item("Location"), material.location))
                continue;
            if (const JsonBagPtr stock = item->Item("Item").toDocument())
                total += Regional::CSafeDbl(stock->Item("Quantity").toString().section(u'|', 0, 0));
        }
    } catch (const RunTimeError &) {
        return false; // not what was asked for
    }
    return required == 0 ? total > 0 : total >= required;
}

} // namespace modInterfaceClient

namespace ModConsData {

using namespace modInterfaceClient;

bool SendScheduleStatusChange(const QString &order, int status, bool onlyTimes, bool quiet, QString *error) {
    const Result result = TellScheduleStatus(order, status, onlyTimes, quiet, error);
    return result == Accepted || result == SwitchedOff;
}

Result TellScheduleStatus(const QString &order, int status, bool onlyTimes, bool quiet, QString *error) {
    if (!isSwitchedOn(ProductionPerformance) && !isSwitchedOn(Schedules))
        return SwitchedOff;
    const Reply reply = sendUnlessSilent(
        u"ScheStatusChange"_s, {{u"id"_s, order}, {u"status"_s, status}, {u"onlytimes"_s, int(onlyTimes)}},
        quiet, u"ScheStatusChangeSendToInterface"_s);
    if (reply.result == NotSent)
        tell(quiet, reply.error);
    if (error)
        *error = reply.error;
    return reply.result;
}

bool SendScheduleStatusChanges(const QStringList &orders, const QList<int> &statuses, bool onlyTimes,
                               bool quiet, QString *error) {
    for (qsizetype i = 0; i < orders.size(); ++i) {
        if (!SendScheduleStatusChange(orders[i], statuses.value(i), onlyTimes, quiet, error))
            return false;
    }
    return !orders.isEmpty();
}

} // namespace ModConsData
