/*
 * Loads stored values with their comments and writes back what has changed. load keeps each value
 * twice, once to be edited and once as it was read; store compares the two, refuses what somebody
 * else has changed meanwhile, and handles values and alerts in one transaction. For each value the
 * comment goes first, because storing it may set or clear the Link that storeValue then writes.
 */
#include "data/quality/capturedValues.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/quality/Spca.h"
#include "data/record/Regi.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

constexpr quint8 commentLevel = 8;
constexpr int tableCodeLength = 4;

// A link is a table code of four characters followed by an Id; an empty link gives an empty Id.
QString messageOf(const QString &link) {
    return link.mid(tableCodeLength);
}

QHash<QString, QString> commentsOf(const QList<Spcd> &values) {
    QStringList ids;
    for (const Spcd &value : values) {
        if (!value.Link.isEmpty())
            ids << sqlText(messageOf(value.Link));
    }
    QHash<QString, QString> comments;
    // Without links the list after IN would be empty, which is not valid standard SQL.
    if (ids.isEmpty())
        return comments;
    for (EdbRows rows(
             {.table = u"Regi"_s, .fields = u"Id,Subject"_s, .where = u"Id IN ("_s + ids.join(u',') + u')'});
         rows; rows.next())
        comments.insert(rows.text("Id"), rows.text("Subject"));
    return comments;
}

// Returns false in every case, so that callers can pass it on as their own failure.
bool isChangedElsewhere(QString *error) {
    if (error)
        *error = VarnekLan::TranslateText(u"ChangedElsewhere"_s);
    return false;
}

// Is the text still what the person has read?
bool isCommentAsRead(const CapturedValue &captured) {
    // FOR UPDATE holds the row until the transaction ends, so nobody changes the text between this
    // comparison and the write. A row that is gone counts as changed.
    const auto present = edb().query(
        u"SELECT Subject FROM z9regi WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(messageOf(captured.value.Link))));
    requireAnswer();
    return present->rowCount() > 0 && present->text(0, 0) == captured.formerComment;
}

bool storeComment(CapturedValue &captured, QString *error) {
    if (captured.comment == captured.formerComment)
        return true;
    Spcd &value = captured.value;
    if (value.Link.isEmpty()) {
        Regi message;
        message.Level = commentLevel;
        message.DateTime = VarnekUtiCommon::GetNowStamp();
        message.Id_Mach = value.part(0);
        message.Subject = captured.comment;
        // The message points to the value by its Id, so a new value must have one before it gets
        // here; Insert receives value.Link for the way back.
        message.Link = QLatin1StringView(Spcd::table) + value.Id;
        message.Id_Pers_Viewed = program().person.Id;
        return message.Insert(&value.Link, error);
    }
    if (!isCommentAsRead(captured))
        return isChangedElsewhere(error);
    const QString message = messageOf(value.Link);
    if (!captured.comment.isEmpty())
        return record::sendUpdate<Regi>(
            message, ChangeRecord::update(u"Regi"_s).set(u"Subject"_s, captured.comment), error);
    // Cleared so that storeValue also takes the reference out of the value.
    value.Link.clear();
    return record::sendRemoval<Regi>(message, error);
}

bool storeValue(CapturedValue &captured, QString *error) {
    Spcd &value = captured.value;
    if (captured.former.Id.isEmpty())
        return VarnekCom::SendChange(record::subject("New", QLatin1StringView(Spcd::table), value.Id),
                                     record::insertion(value), error);
    if (record::isSame(captured.former, value))
        return true;
    const std::optional<Spcd> present = record::holdAsRead(captured.former);
    if (!present || present->Link != captured.former.Link) // a comment of somebody else
        return isChangedElsewhere(error);
    // Set only after the comparison, or a value merely opened by another person would count as
    // changed.
    value.Id_Author = program().person.Id;
    return record::sendUpdate<Spcd>(value.Id, record::changedAssignments(captured.former, value), error);
}

} // namespace

QList<CapturedValue> capturedValues::load(const QList<Spcd> &stored) {
    const QHash<QString, QString> comments = commentsOf(stored);
    QList<CapturedValue> values;
    for (const Spcd &value : stored) {
        const QString comment = comments.value(messageOf(value.Link));
        values.append({value, comment, value, comment});
        // former keeps the old Link, so the two differ and the next store writes the cleared one.
        if (!comments.contains(messageOf(value.Link))) // its message is gone
            values.last().value.Link.clear();
    }
    return values;
}

bool capturedValues::store(const QList<CapturedValue> &values, const QList<AnsweredAlert> &alerts,
                           QString *error) {
    return runInTransaction(
        [&] {
            // Each value is a copy, so the Link that storeComment changes does not reach the
            // caller's list. The alerts have their turn only when all values are stored.
            return std::ranges::all_of(values,
                                       [&](CapturedValue value) {
                                           return storeComment(value, error) && storeValue(value, error);
                                       }) &&
                   std::ranges::all_of(alerts, [](const AnsweredAlert &alert) {
                       return Spca::MeasureDone(alert.id) && (!alert.isSeen || Spca::DeleteRecord(alert.id));
                   });
        },
        error);
}
