#include "data/record/Regi.h"

#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/record/Even.h"
#include "data/recordTexts.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

Regi::Windows Regi::windows;

namespace {

constexpr int mostRows = 32767; // that a grid shows
constexpr int longestDestination = 750;
const QString latestFirst = u"DateTime DESC,Id DESC"_s;

QString dateText(const QString &stamp) {
    return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
}

// Messages about the machines that the current person may see; empty for all.
QString readable() {
    const PersonState &person = program().person;
    if (VarnekUtiCommon::IsBitSet(person.Roles, Pers::SuperAdministrator))
        return {};
    const QStringList machines = person.Processes.split(u',', Qt::SkipEmptyParts);
    // Messages without a machine would match an empty list.
    return machines.isEmpty() ? u"1=0"_s : u"Id_Mach IN ("_s + sqlTextList(machines) + u')';
}

QString both(const QStringList &conditions) {
    QStringList given = conditions;
    given.removeAll(QString());
    return given.join(u" AND "_s);
}

QString addressedHere(bool alsoForUsers) {
    QString receivers =
        u"(DestinationType=1 AND Destination="_s + sqlText(program().device.CurrentDeviceId) + u')';
    if (alsoForUsers)
        receivers = u"((DestinationType=0 AND Destination="_s + sqlText(program().person.Id) + u") OR "_s +
                    receivers + u')';
    return both({receivers, readable()});
}

QString comparison(const char *column, const char *operation, const QString &value) {
    return value.isEmpty() ? QString()
                           : QLatin1StringView(column) + QLatin1StringView(operation) + sqlText(value);
}

QString conditionOf(const Regi::Filter &filter) {
    return both({comparison("DateTime", ">=", filter.start), comparison("DateTime", "<=", filter.end),
                 comparison("Id_Mach", "=", filter.machine),
                 filter.level == 0 ? QString() : u"Level="_s + QString::number(filter.level),
                 comparison("Destination", "=", filter.destination),
                 filter.onlyUnattended ? u"Viewed=''"_s : QString(),
                 filter.text.isEmpty() ? QString() : u"LOCATE("_s + sqlText(filter.text) + u",Subject)>0"_s,
                 readable()});
}

// The latest message of each level among those that fulfil the condition.
QString onlyLast(const QString &condition) {
    return u"Id IN (SELECT SUBSTRING(MAX(CONCAT(DateTime,Id)),15) FROM "_s + sqlTable(u"Regi"_s) +
           (condition.isEmpty() ? QString() : u" WHERE "_s + condition) + u" GROUP BY Level)"_s;
}

// What the rows name: events by number, machines by id.
struct Names {
    QHash<int, QString> events;
    QHash<QString, QString> machines;
    Names() {
        for (const QString &event : Even::Load(true, false))
            events.insert(event.section(u'\t', 0, 0).toInt(), event.section(u'\t', 1, 1));
        for (EdbRows rows({.table = u"Mach"_s, .fields = u"Id,`Desc`"_s}); rows; rows.next())
            machines.insert(rows.text("Id"), rows.text("Desc"));
    }
};

QString gridRow(const Regi &message, const Names &names) {
    return QStringList{message.Link.isEmpty() ? QString() : u'*' + message.Link,
                       dateText(message.DateTime),
                       QString::number(message.Level),
                       names.events.value(message.Level),
                       QString::number(message.DestinationType),
                       message.Destination,
                       message.Id_Mach,
                       names.machines.value(message.Id_Mach),
                       message.Subject,
                       message.SubjectExternal,
                       QString::number(message.PopUp),
                       modMain::DateWithMidnight(message.Viewed),
                       message.Id_Pers_Viewed,
                       message.Id_Author,
                       dateText(message.Created),
                       message.Id_Devi,
                       message.Id}
        .join(u'\t');
}

bool isForCentral(quint8 level) {
    return level == Regi::Comment || (level >= Regi::FirstOrderEvent && level <= Regi::LastOrderEvent);
}

} // namespace

// --- What the current person may read

QString Regi::PendingLogRec(bool alsoForUsers) {
    const EdbRows rows({.table = u"Regi"_s,
                        .fields = u"Id"_s,
                        .where = u"Viewed='' AND "_s + addressedHere(alsoForUsers),
                        .limit = 1});
    return rows ? rows.text("Id") : QString();
}

bool Regi::GetRecords(const Filter &filter, QStringList &rows) {
    EdbQuery query{.table = u"Regi"_s, .where = conditionOf(filter)};
    if (filter.onlyLastOfEachLevel) {
        query.where = onlyLast(query.where);
        query.orderBy = latestFirst;
    }
    const qsizetype room = mostRows - filter.rowsInGrid - rows.size() + 1;
    query.limit = int(std::max<qsizetype>(room, 1));
    const QList<Regi> messages = record::load<Regi>(query);
    if (messages.isEmpty())
        return false;
    const Names names;
    for (const Regi &message : messages)
        rows << gridRow(message, names);
    if (messages.size() >= room)
        VarnekLan::ShowMessage(u"Max_Rec"_s, QString::number(mostRows));
    return true;
}

QStringList Regi::GetPopUpRecords(bool alsoForUsers) {
    const QDateTime oldest = Regional::SafeNow().addDays(-program().options.RealTimeDays);
    const QString now = VarnekUtiCommon::GetNowStamp();
    QStringList rows;
    for (const Regi &message :
         record::load<Regi>({.table = u"Regi"_s,
         .fields = u"Id,Subject,SubjectExternal,Created,Level,Id_Author,Link"_s,
         .where = u"PopUp<>0 AND Viewed='' AND "_s + addressedHere(alsoForUsers) + u" AND DateTime>="_s +
                             sqlText(VarnekUtiCommon::DateToStamp(oldest)),
         .orderBy = u"Created DESC"_s})) {
        if (windows.snoozedUntil && windows.snoozedUntil(message.Id) > now)
            continue;
        rows << QStringList{message.Id,
                            message.Subject,
                            message.SubjectExternal,
                            QString::number(message.Level),
                            message.Id_Author,
                            dateText(message.Created),
                            message.Link}
                    .join(u'\t');
    }
    return rows;
}

// --- Single messages

bool Regi::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

bool Regi::GetRecordByLink(const QString &link) {
    const EdbRows rows(
        {.table = u"Regi"_s, .where = u"Link="_s + sqlText(link), .orderBy = latestFirst, .limit = 1});
    return rows && record::read(rows.number(), *this);
}

bool Regi::LoadIdsByLink(const QString &link, QStringList &ids, QStringList &subjects) {
    ids.clear();
    subjects.clear();
    for (EdbRows rows({.table = u"Regi"_s, .fields = u"Id,Subject"_s, .where = u"Link="_s + sqlText(link)});
         rows; rows.next()) {
        ids << rows.text("Id");
        subjects << rows.text("Subject");
    }
    return !ids.isEmpty();
}

bool Regi::SPCContextJump(const QString &stamp, const QString &machine) {
    const EdbRows rows({.table = u"Regi"_s,
                        .fields = u"Id"_s,
                        .where = u"Id_Mach=%1 AND Level=%2 AND DateTime<=%3"_s.arg(
                            sqlText(machine), QString::number(SpcContext), sqlText(stamp)),
                        .orderBy = latestFirst,
                        .limit = 1});
    return rows && windows.openViewer && windows.openViewer(rows.text("Id"));
}

QList<Regi> Regi::SPCNoDataJusts(const QString &machine, const QString &beginning, const QString &from,
                                 const QString &to) {
    QList<Regi> found = record::load<Regi>(
        {.table = u"Regi"_s,
         .fields = u"Id,DateTime,Subject"_s,
         .where = u"Id_Mach=%1 AND Level=%2 AND DateTime>=%3 AND DateTime<%4"_s.arg(
             sqlText(machine), QString::number(SpcMissingData), sqlText(from), sqlText(to)),
         .orderBy = u"DateTime,Id"_s});
    found.removeIf([&](const Regi &message) { return !message.Subject.startsWith(beginning); });
    return found;
}

QString Regi::SPCSearchNoDataJust(const QString &machine, const QString &beginning, const QString &from,
                                  const QString &to) {
    return SPCNoDataJusts(machine, beginning, from, to).value(0).Id;
}

// --- Changes

bool Regi::Insert(QString *link, QString *error) {
    Created = VarnekUtiCommon::GetNowStamp();
    Id_Devi = program().device.CurrentDeviceId;
    Id = modCommon::MakeUniqueName(Id_Devi);
    if (Id_Author.isEmpty())
        Id_Author = program().person.Id;
    Viewed = Id_Pers_Viewed.isEmpty() ? QString() : Created;
    Destination.truncate(longestDestination);
    if (!VarnekCom::SendChange({}, record::insertion(*this), error))
        return false;
    const QString ownLink = u"Regi"_s + Id;
    if (link)
        *link = ownLink;
    if (isForCentral(Level))
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                               QStringList{u"[TL]"_s, ownLink, Id_Mach}.join(u'|'), {});
    return true;
}

bool Regi::DeleteByLink(const QString &link) {
    return VarnekCom::SendChange(u"DEL WHERE LINK IS "_s + link,
                                 ChangeRecord::remove(u"Regi"_s).where(u"Link"_s, link));
}
