/*
 * Finds, stores and removes messages for the current person and this terminal. Small functions
 * build pieces of SQL in which an empty text means no restriction; lists, pop-ups and the search
 * for pending messages take the right to read from the same piece. Messages lie in Regi or, when
 * old, in Regi_h, and isOld carries that from reading to SetViewed. Other records point to a
 * message in their column Link, so Delete turns that pointer to another message before it removes
 * this one.
 */
#include "data/record/Regi.h"

#include "comm/VarnekCom.h"
#include "comm/longestText.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/realTime.h"
#include "data/record/Even.h"
#include "data/recordChanges.h"

#include <ranges>
#include <set>

using namespace Qt::StringLiterals;

// The functions start empty, and calling an empty one would throw, so each use below tests it
// first.
Regi::Windows Regi::windows;

namespace {

constexpr int longestDestination = 750;
// Id decides between messages of the same moment, as it does in onlyLast.
const QString latestFirst = u"DateTime DESC,Id DESC"_s;

// Empty conditions drop out: A, an empty text and B become A AND B, and nothing but empty ones
// gives an empty text. No brackets are added, so a condition with OR at its top must bring its
// own.
QString both(const QStringList &conditions) {
    QStringList given = conditions;
    given.removeAll(QString());
    return given.join(u" AND "_s);
}

// The type is tested along with the id, so that a person's id can't match a terminal's. The outer
// brackets hold the OR together when more conditions follow.
QString receivers(bool alsoForUsers) {
    const QString terminal =
        u"(DestinationType=1 AND Destination="_s + sqlText(program().device.CurrentDeviceId) + u')';
    return alsoForUsers ? u"((DestinationType=0 AND Destination="_s + sqlText(program().person.Id) +
                              u") OR "_s + terminal + u')'
                        : terminal;
}

// Messages about the machines that the current person may see, and those about none that fulfil the
// condition; empty for all.
QString readable(const QString &aboutNone) {
    const PersonState &person = program().person;
    if (VarnekUtiCommon::IsBitSet(person.Roles, Pers::SuperAdministrator))
        return {};
    const QString general = both({u"Id_Mach=''"_s, aboutNone});
    // Messages without a machine would match an empty list.
    const QStringList machines = person.Processes.split(u',', Qt::SkipEmptyParts);
    // AND binds tighter than OR, so aboutNone narrows just the messages without a machine; those
    // about a listed machine pass whatever it says.
    return u"(%1)"_s.arg(machines.isEmpty() ? general
                                            : u"Id_Mach IN (%1) OR %2"_s.arg(sqlTextList(machines), general));
}

QString addressedHere(bool alsoForUsers) {
    return both({receivers(alsoForUsers), readable({})});
}

// By a person: log-ons and wrong passwords have neither machine nor addressee, too.
QString isWritten() {
    return u"(Level=%1 OR Level>=%2)"_s.arg(int(Regi::Comment)).arg(Even::FirstOwn);
}

QString comparison(const char *column, const char *operation, const QString &value) {
    return value.isEmpty() ? QString()
                           : QLatin1StringView(column) + QLatin1StringView(operation) + sqlText(value);
}

// Joins what the filter asks for with what the person may read. An empty filter still leaves the
// latter: messages without a machine must be addressed to the person or this terminal, be written
// by the person, or be written for everybody.
QString conditionOf(const Regi::Filter &filter) {
    const QString written = isWritten();
    const QString forEverybody = u"Id_Mach='' AND Destination='' AND "_s + written;
    const QString own = u"Id_Author="_s + sqlText(program().person.Id) + u" AND "_s + written;
    // Both ends of the period count. LOCATE takes % and _ in the text as plain characters, where
    // LIKE would see wildcards.
    return both({comparison("DateTime", ">=", filter.start), comparison("DateTime", "<=", filter.end),
                 comparison("Id_Mach", "=", filter.machine),
                 filter.level == 0 ? QString() : u"Level="_s + QString::number(filter.level),
                 filter.destination.isEmpty()
                     ? QString()
                     : u"(Destination=%1 OR %2)"_s.arg(sqlText(filter.destination), forEverybody),
                 filter.onlyUnattended ? u"Viewed=''"_s : QString(),
                 filter.text.isEmpty() ? QString() : u"LOCATE("_s + sqlText(filter.text) + u",Subject)>0"_s,
                 readable(u"(%1 OR %2 OR %3)"_s.arg(receivers(true), own, forEverybody))});
}

// The latest message of each level among those that fulfil the condition.
QString onlyLast(const QString &table, const QString &condition) {
    // A stamp has 14 characters, so in DateTime and Id written together the Id begins at 15. MAX
    // finds the latest moment and, among equal ones, the greatest Id: of 20240510080000A1 and
    // 20240510080000A2 the second wins, and A2 is cut out.
    return u"Id IN (SELECT SUBSTRING(MAX(CONCAT(DateTime,Id)),15) FROM "_s + sqlTable(table) +
           (condition.isEmpty() ? QString() : u" WHERE "_s + condition) + u" GROUP BY Level)"_s;
}

QString isRecommendation(const QString &link) {
    // BETWEEN includes both ends, so levels 20, 21 and 22 match. The values go in with one call of
    // arg, so a %2 inside the link stays text.
    return u"Link=%1 AND Level BETWEEN %2 AND %3"_s.arg(sqlText(link), QString::number(Regi::StillRunning),
                                                        QString::number(Regi::Longer));
}

// Asks the live table only. Without a row the message keeps its former content, because read isn't
// reached.
bool readLatest(const QString &condition, Regi &message) {
    const EdbRows rows({.table = u"Regi"_s, .where = condition, .orderBy = latestFirst, .limit = 1});
    return rows && record::read(rows.number(), message);
}

// What a record leads to when this message is gone: the latest of the others that were written about it.
QString nextLink(const Regi &gone) {
    Regi other;
    // The message is still stored when this is asked, so its own Id has to be left out.
    // Recommendations don't count as successors.
    return readLatest(u"Link=%1 AND Id<>%2 AND Level NOT BETWEEN %3 AND %4"_s.arg(
                          sqlText(gone.Link), sqlText(gone.Id), QString::number(Regi::StillRunning),
                          QString::number(Regi::Longer)),
                      other)
               ? u"Regi"_s + other.Id
               : QString();
}

bool isForCentral(quint8 level) {
    return level == Regi::Comment || (level >= Regi::FirstOrderEvent && level <= Regi::LastOrderEvent);
}

} // namespace

// --- What the current person may read

bool Regi::IsAddressedHere() const {
    return Destination ==
           (DestinationType == Person ? program().person.Id : program().device.CurrentDeviceId);
}

bool Regi::WaitsForPerson() const {
    return DestinationType == Person && IsAddressedHere() && Viewed.isEmpty();
}

bool Regi::IsForSomebodyElse() const {
    // An empty Destination names nobody, so such a message isn't somebody else's.
    return DestinationType == Person && !Destination.isEmpty() && Destination != program().person.Id;
}

QString Regi::PendingLogRec(bool alsoForUsers, const QStringList &except) {
    const QString others = except.isEmpty() ? QString() : u"Id NOT IN ("_s + sqlTextList(except) + u')';
    const EdbRows rows({.table = u"Regi"_s,
                        .fields = u"Id"_s,
                        .where = both({u"Viewed=''"_s, addressedHere(alsoForUsers), others}),
                        .limit = 1});
    return rows ? rows.text("Id") : QString();
}

QList<Regi> Regi::GetRecords(const Filter &filter) {
    const QString condition = conditionOf(filter);
    QList<Regi> messages;
    // Live messages are gathered before old ones, and the stable sort below keeps them in front at
    // equal moments. An empty start is less than any limit, so history is searched as soon as
    // there is one.
    for (const QString &table : realTime::tablesSince(u"Regi"_s, filter.start) | std::views::reverse) {
        // One row more than wanted shows that there are too many without counting them: with most
        // = 100, a 101st row tells.
        for (Regi &message : record::load<Regi>({.table = table,
                             .where = filter.onlyLastOfEachLevel ? onlyLast(table, condition) : condition,
                             .orderBy = latestFirst,
                             .limit = filter.most + 1})) {
            message.isOld = table != u"Regi";
            messages << std::move(message);
        }
        if (!wasAnswered())
            return {}; // a part would pass for all
    }
    // What was written lately about an old record is no history yet.
    std::ranges::stable_sort(messages, std::greater(), &Regi::DateTime);
    // Each table has given its own last message of a level, so there may be two. The list begins
    // with the latest, and the second insert of a level fails, which removes the older message.
    if (filter.onlyLastOfEachLevel) {
        std::set<quint8> levels;
        messages.removeIf([&](const Regi &message) { return !levels.insert(message.Level).second; });
    }
    const bool areTooMany = messages.size() > filter.most;
    // Cutting comes before turning the list round: now the oldest are at the end and get lost,
    // afterwards it would be the latest.
    if (areTooMany)
        messages.resize(filter.most);
    if (!filter.onlyLastOfEachLevel)
        std::reverse(messages.begin(), messages.end());
    if (areTooMany)
        VarnekLan::ShowMessage(u"Max_Rec"_s, QString::number(filter.most));
    return messages;
}

QList<Regi> Regi::GetPopUpRecords(bool alsoForUsers) {
    const QDateTime oldest = Regional::SafeNow().addDays(-program().options->RealTimeDays);
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Only these columns are filled. Destination, DateTime and Viewed keep their defaults, so
    // WaitsForPerson and IsForSomebodyElse can't be asked of these messages.
    QList<Regi> messages =
        record::load<Regi>({.table = u"Regi"_s,
                            .fields = u"Id,Subject,SubjectExternal,Created,Level,Id_Author,Id_Mach,Link"_s,
                            .where = u"PopUp<>0 AND Viewed='' AND "_s + addressedHere(alsoForUsers) +
                                     u" AND DateTime>="_s + sqlText(VarnekUtiCommon::DateToStamp(oldest)),
                            .orderBy = u"Created DESC"_s});
    messages.removeIf([&](const Regi &message) {
        // A snooze that ends exactly now is over, and an empty stamp is less than now, so both let
        // the message through.
        return (windows.snoozedUntil && windows.snoozedUntil(message.Id) > now) ||
               (windows.isBeingRead && windows.isBeingRead(message.Id));
    });
    return messages;
}

// --- Single messages

bool Regi::GetRecord(const QString &id) {
    // The two calls of loadById look alike, but isOld is set before each and switches code() from
    // Regi to Regi_h. When neither table has the message, isOld ends as false.
    isOld = false;
    if (record::loadById(id, *this))
        return true;
    isOld = true;
    isOld = record::loadById(id, *this);
    return isOld;
}

bool Regi::GetRecordByLink(const QString &link) {
    return readLatest(u"Link="_s + sqlText(link), *this);
}

bool Regi::GetRecommendation(const QString &link) {
    return readLatest(isRecommendation(link), *this);
}

bool Regi::LoadIdsByLink(const QString &link, QStringList &ids, QStringList &subjects) {
    ids.clear();
    subjects.clear();
    // Both tables are asked whatever the age, history first. The lists grow together, so one index
    // belongs to one message in both.
    for (const QString &table : {u"Regi_h"_s, u"Regi"_s}) {
        for (EdbRows rows({.table = table, .fields = u"Id,Subject"_s, .where = u"Link="_s + sqlText(link)});
             rows; rows.next()) {
            ids << rows.text("Id");
            subjects << rows.text("Subject");
        }
    }
    return !ids.isEmpty();
}

bool Regi::SPCContextJump(const QString &stamp, const QString &machine) {
    // A hit among the live messages ends the search before history is asked.
    for (const QString &table : {u"Regi"_s, u"Regi_h"_s}) {
        const EdbRows rows({.table = table,
                            .fields = u"Id"_s,
                            .where = u"Id_Mach=%1 AND Level=%2 AND DateTime<=%3"_s.arg(
                                sqlText(machine), QString::number(SpcContext), sqlText(stamp)),
                            .orderBy = latestFirst,
                            .limit = 1});
        // Without a viewer plugged in the answer is false, even when a message was found.
        if (rows)
            return windows.openViewer && windows.openViewer(rows.text("Id"));
    }
    return false;
}

QList<Regi> Regi::SPCNoDataJusts(const QString &machine, const QString &beginning, const QString &from,
                                 const QString &to) {
    QList<Regi> found;
    // The message at from counts and the one at to doesn't, so periods that adjoin share none.
    // History comes first, which keeps the whole list in order of time.
    for (const QString &table : realTime::tablesSince(u"Regi"_s, from))
        found += record::load<Regi>(
            {.table = table,
             .fields = u"Id,DateTime,Subject"_s,
             .where = u"Id_Mach=%1 AND Level=%2 AND DateTime>=%3 AND DateTime<%4"_s.arg(
                 sqlText(machine), QString::number(SpcMissingData), sqlText(from), sqlText(to)),
             .orderBy = u"DateTime,Id"_s});
    // This comparison minds the letter case and knows no wildcards.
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
    // The name is made from Id_Devi, which must be set before.
    Id = modCommon::MakeUniqueName(Id_Devi);
    if (Id_Author.isEmpty())
        Id_Author = program().person.Id;
    Viewed = Id_Pers_Viewed.isEmpty() ? QString() : Created;
    Destination.truncate(longestDestination);
    // The whole statement must fit, so its length is measured again for each text. SubjectExternal
    // gives way first: with 300 plain characters too many and 200 in SubjectExternal, that one
    // ends empty and Subject loses 100.
    for (QString *text : {&SubjectExternal, &Subject}) {
        // A negative number means that the statement fits, and nothing is cut.
        const qsizetype tooMany = record::insertion(*this).text().size() - longestText;
        text->chop(std::max<qsizetype>(0, tooMany));
    }
    if (!VarnekCom::SendChange({}, record::insertion(*this), error))
        return false;
    // The caller's link is set only after the change was accepted; on failure it stays as it was.
    const QString ownLink = u"Regi"_s + Id;
    if (link)
        *link = ownLink;
    // The message is sent by now, so the result is true whatever becomes of this notice.
    if (isForCentral(Level))
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                               QStringList{u"[TL]"_s, ownLink, Id_Mach}.join(u'|'), {});
    return true;
}

// Takes recommendations and written messages alike, but from the live table only.
bool Regi::DeleteByLink(const QString &link) {
    return VarnekCom::SendChange(u"DEL WHERE LINK IS "_s + link,
                                 ChangeRecord::remove(u"Regi"_s).where(u"Link"_s, link));
}

bool Regi::DeleteRecommendations(const QString &link) {
    const QList<Regi> former =
        record::load<Regi>({.table = u"Regi"_s, .fields = u"Id"_s, .where = isRecommendation(link)});
    // The first removal that fails ends the loop with false, and the remaining ones stay. With
    // nothing to remove the result is true.
    return std::all_of(former.begin(), former.end(),
                       [](const Regi &message) { return record::sendRemoval<Regi>(message.Id); });
}

bool Regi::SetViewed(const QString &stamp, QString *error) const {
    // The condition on an empty Viewed protects the first reader: a second update finds no row.
    // code() chooses the table, so isOld must be right, as GetRecord and GetRecords leave it. The
    // object itself keeps its old Viewed.
    return VarnekCom::SendChange(u"Checked "_s + Id,
                                 ChangeRecord::update(code())
                                     .set(u"Viewed"_s, stamp)
                                     .setKey(u"Id_Pers_Viewed"_s, program().person.Id)
                                     .where(u"Id"_s, Id)
                                     .where(u"Viewed"_s, QString()),
                                 error);
}

bool Regi::IsLedToFrom(const QString &table) {
    static const QStringList tables{u"TSCO"_s, u"TSTU"_s, u"TSPR"_s, u"CTRL"_s, u"SPCD"_s, u"SCHE"_s};
    return tables.contains(table.toUpper());
}

bool Regi::Delete(QString *error) const {
    static const QHash<QString, PlantChanges::Kind> kinds{
        {u"TSPR"_s, PlantChanges::Production},  {u"TSTU"_s, PlantChanges::TimeUsage},
        {u"TSCO"_s, PlantChanges::Consumption}, {u"SCHE"_s, PlantChanges::Orders},
        {u"CTRL"_s, PlantChanges::Inspections}, {u"SPCD"_s, PlantChanges::Measures}};
    // A link is a table code of four letters and an id: TSTU4711 leads to the record 4711 of TSTU.
    const QString table = Link.left(4);
    // The record may have gone to history, so its table is looked up. It is changed only while its
    // Link still names this message; one that leads elsewhere by now is left alone.
    if (IsLedToFrom(table))
        VarnekCom::SendChange(u"DEL LINK "_s + table,
                              ChangeRecord::update(realTime::tableWith(table, Link.mid(4)))
                                  .setKey(u"Link"_s, nextLink(*this))
                                  .where(u"Id"_s, Link.mid(4))
                                  .where(u"Link"_s, u"Regi"_s + Id));
    if (!VarnekCom::SendChange(u"DEL "_s + Id, ChangeRecord::remove(u"Regi"_s).where(u"Id"_s, Id), error))
        return false;
    // Told only after the removal has succeeded. Links with another code, or none, tell nobody.
    if (const auto kind = kinds.constFind(table.toUpper()); kind != kinds.cend())
        emit plantChanges().changed(*kind, Id_Mach, DateTime);
    return true;
}
