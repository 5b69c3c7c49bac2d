// Changes of persons and passwords.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/belongings.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// A text for the central station, whose fields are parted by "|".
bool tellCentral(QStringList fields) {
    for (QString &field : fields)
        field = ChangeRecord::withBlanks(field);
    return VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, fields.join(u'|'), {});
}

// The station keeps an account for administrators and needs its password. Anybody can read it back: this text
// may never be shown or logged.
bool sendAccount(const QString &code, const Pers &person, const QString &plainPassword) {
    constexpr int never = -99999;
    const qint64 days = person.Expire.isEmpty()
                            ? never
                            : Regional::SafeNow().daysTo(VarnekUtiCommon::StampToDate(person.Expire));
    return tellCentral({code, person.Id, modCommon::EncryptText(plainPassword, person.Id), person.Name,
                        person.LastName, person.Email01, QString::number(days)});
}

} // namespace

void Pers::FillRecord(const Pers &values, bool isNew) {
    const auto take = [isNew](auto &own, const auto &value, bool always = false) {
        if (isNew || always || value != std::decay_t<decltype(value)>())
            own = value;
    };
    record::forEachColumn<Pers>([&](const auto &column) {
        const QLatin1StringView name(column.name);
        take(this->*column.member, values.*column.member,
             name == "ScheduleAtStart"_L1 || name == "MaxTime"_L1);
    });
    take(Lines, values.Lines);
    take(Processes, values.Processes);
}

bool Pers::Insert(const QString &lines, const QString &processes, const QString &plainPassword, bool replace,
                  QString *error) const {
    return runInTransaction(
        [&] {
            return (replace ? VarnekCom::SendChange(u"New Pers "_s + Id, record::replacement(*this), error)
                            : record::sendNew(*this, error)) &&
                   VarnekCom::SendChange(u"New GamP "_s + Id, ChangeRecord::insert(u"GamP"_s).key(Id),
                                         error) &&
                   peli::UpdateLines(Id, lines) && PeMa::Update(Id, lines, processes) &&
                   (plainPassword.isEmpty() || !IsAdmin() || sendAccount(u"[A4]"_s, *this, plainPassword));
        },
        error);
}

bool Pers::UpdateRecord(QString *error) const {
    static const QByteArrayList keptByOthers{"SSO",        "AlertsWeekDays", "AlertsType", "AlertsAt",
                                             "AlertsSent", "Free1",          "Free2",      "ResetPass"};
    return Update(Id, record::assignments(*this, "Id", keptByOthers), error);
}

bool Pers::Update(const QString &id, ChangeRecord assignments, QString *error) {
    return record::sendUpdate<Pers>(id, assignments, error);
}

bool Pers::UpdatePassOnLine(const QString &id, const QString &digest, QString *error) {
    return Update(id, ChangeRecord::update(u"Pers"_s).set(u"Pass"_s, digest), error);
}

bool Pers::UpdatePassOnLineWithNewConnection(odbc::Connection &connection, const QString &id,
                                             const QString &digest, QString *error) {
    if (connection.execute(u"UPDATE "_s + sqlTable(u"Pers"_s) + u" SET Pass=? WHERE Id=?"_s, {digest, id}) >=
        0)
        return true;
    if (error)
        *error = QString::number(connection.lastError().number) + u'-' + connection.lastError().text;
    return false;
}

bool Pers::TellCentralPassword(const QString &plainPassword) const {
    return sendAccount(u"[A5]"_s, *this, plainPassword);
}

bool Pers::Delete(const QString &id, QString *error) {
    return runInTransaction(
        [&] {
            return belongings::remove(belongings::Of::Person, id, error) && tellCentral({u"[A3]"_s, id}) &&
                   record::sendRemoval<Pers>(id, error);
        },
        error);
}
