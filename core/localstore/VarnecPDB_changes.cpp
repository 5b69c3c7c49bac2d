/*
 * Applies one change record, four fields parted by tabs, either to the shared database through SQL
 * or to the local record files. ApplyChange is the way in: it checks the record, sends it down one
 * of the two branches and then makes the lookups forget the table. Both branches leave their
 * reason in a text, which the caller gets only when the result isn't Applied. While a transaction
 * or a gathering is open, the local branch works on the files of copyTransaction, so its changes
 * are written or dropped together.
 */
#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace VarnecPDB {
namespace {

constexpr int tries = 3;

// Only the lack of any condition means the whole table.
bool hasEmptyConditions(const Change &change) {
    // conditionsOf drops empty parts, so a list such as "||" would come out as no condition at all
    // and reach every row. ApplyChange turns it down first.
    const QString &all = change.conditions;
    return !change.isInsertion() && !all.isEmpty() && all.count(u'|') == all.size();
}

// --- The shared database

ApplyResult writeDatabase(const Change &change, const TransactionMark *mark, QString &error) {
    const auto execute = [&](const QString &statement) {
        return mark ? edb().executeMarked(statement, *mark, &error) : edb().execute(statement, {}, &error);
    };
    const auto attempt = [&](const QString &operation, bool byKey) {
        error = u"08S01 No connection to the database"_s;
        // Inside a transaction a new connection would know nothing of the statements before, so
        // there is one try only, and likewise with a mark.
        for (int left = edb().inTransaction() || mark ? 1 : tries; left > 0 && edb().ConWrite(); --left) {
            QString statement;
            if (!modCommon::BuildChangeSql(*edb().ConWrite(), sqlTable(change.table), operation,
                                           change.values, change.conditions, byKey, statement, &error)) {
                if (!edb().ConWrite()->lastError().connectionLost())
                    return Malformed;
                edb().execute(u"DO 0"_s); // so that it notices and connects anew
            } else if (execute(statement) >= 0) {
                return Applied;
            } else if (!edb().writeError().connectionLost()) {
                return Failed;
            }
        }
        return NoDatabase;
    };
    const ApplyResult result = attempt(change.operation, false);
    // With a mark even a duplicate key stays a failure. Without one, "I" counts as applied and
    // "IU" goes on as "UO", found by its key.
    if (result != Failed || !change.isInsertion() || !edb().writeError().duplicateKey() || mark)
        return result;
    // Who inserts what is there already has what they want.
    return change.operation == u"IU" ? attempt(u"UO"_s, true) : Applied;
}

// --- The local copy

QList<RecordFile::Condition> conditionsOf(const QString &list) {
    QList<RecordFile::Condition> conditions;
    for (const QString &element : list.split(u'|', Qt::SkipEmptyParts)) {
        const auto parts = VarnekUtiCommon::SplitCondition(element);
        conditions.append({parts.left, parts.operation, parts.right});
    }
    return conditions;
}

// Shares the parser of conditions, hence the check: an operation other than "=" throws before a
// row is touched, and ApplyChange answers Malformed.
QList<RecordFile::Assignment> assignmentsOf(const QString &list) {
    QList<RecordFile::Assignment> assignments;
    for (const RecordFile::Condition &part : conditionsOf(list)) {
        if (part.operation != u"=")
            throw RunTimeError(RunTimeError::InvalidArgument, part.column + part.operation);
        assignments.append({part.column, part.value});
    }
    return assignments;
}

// Gives 1 for a written row, 0 when "I" finds the key there already, -1 when the file fails. The
// key is picked from the values by its column: with the key in column 0, "7|A" looks for 7. "IU"
// removes the old row and appends the new one between one begin and commit, so a failure in
// between doesn't lose the row.
int insertInto(RecordFile &file, const Change &change) {
    const QStringList values = change.values.split(u'|');
    QList<RecordFile::Condition> sameRow;
    for (const QString &key : modDatabases::LocalKeys(change.table))
        sameRow.append({key, u"="_s, values.value(file.columnIndex(key))});
    const bool replace = change.operation == u"IU";
    if (!replace && file.countWhere(sameRow) > 0)
        return 0;
    if (!file.begin())
        return -1;
    if ((!replace || file.removeWhere(sameRow) >= 0) && file.append(values) && file.commit())
        return 1;
    file.rollBack();
    return -1;
}

ApplyResult writeCopy(const Change &change, bool fromThisDevice, QString &error) {
    if (modDatabases::LocalSchema(change.table).isEmpty()) {
        error = u"unknown table "_s + change.table;
        return Malformed;
    }
    RecordFile file;
    if (change.operation == u'X') {
        // Gathered files are written and let go first, so that none stays open on a table that is
        // about to be made anew.
        if (copyTransaction::isGathering())
            copyTransaction::commit();
        const bool made = modDatabases::CreateLocalTable(file, change.table);
        error = file.error();
        return made ? Applied : Failed;
    }
    RecordFile *copy = nullptr;
    if (edb().inTransaction() || copyTransaction::isGathering())
        copy = copyTransaction::open(change.table, error);
    else if (modDatabases::OpenLocalTable(file, change.table))
        copy = &file;
    // copyTransaction::open() sets a text only when a copy is there but can't be changed. Without
    // a text the terminal counts as having no copy.
    if (!copy && !error.isEmpty())
        return Failed;
    // Of its own changes a terminal keeps what it has copies of; the central station gets them all.
    if (!copy) {
        error = file.error();
        const bool isMissed = !fromThisDevice && modDatabases::CopiedTables().contains(change.table);
        return isMissed ? NoLocalFile : Applied;
    }
    int hits = -1;
    if (change.isInsertion())
        hits = insertInto(*copy, change);
    else if (change.isUpdate())
        hits = copy->updateWhere(assignmentsOf(change.values), conditionsOf(change.conditions));
    else
        hits = copy->removeWhere(conditionsOf(change.conditions));
    if (hits < 0) {
        error = copy->error();
        return Failed;
    }
    // "U" and "D" tell of a row that must exist. It may still be on its way here.
    const bool mustHit = change.operation == u'U' || change.operation == u'D';
    // No hit is a failure only for "U" and "D" from elsewhere; "UO", "DO" and the terminal's own
    // changes pass.
    return hits == 0 && mustHit && !fromThisDevice ? Failed : Applied;
}

} // namespace

bool IsChangeRecord(const QString &change) {
    return change.count(u'\t') == 3;
}

int ExceededLength(const QString &text) {
    const Change change(text);
    const QStringList values = change.values.split(u'|');
    for (qsizetype place = 0; place < values.size(); ++place) {
        const QString &value = values[place];
        // An insertion has bare values, so -1 makes the sums below take the whole text. "Name=Abc"
        // has its sign at 4, which leaves 8 - 4 - 1 = 3.
        const qsizetype equals = change.isInsertion() ? -1 : value.indexOf(u'=');
        const int length = change.isInsertion() ? modDatabases::TextLength(change.table, place)
                                                : modDatabases::TextLength(change.table, value.left(equals));
        // size() counts UTF-16 units, never fewer than there are characters, so the conversion is
        // needed only above the limit. With a limit of 50, 49 letters and one character of two
        // units make 51 units but 50 characters, and fit.
        if (length > 0 && value.size() - equals - 1 > length &&
            value.mid(equals + 1).toUcs4().size() > length)
            return length;
    }
    return 0;
}

ApplyResult ApplyChange(const QString &text, bool fromThisDevice, QString *error,
                        const TransactionMark *mark) {
    if (text.isEmpty())
        return Applied;
    QString reason;
    ApplyResult result = Malformed;
    if (!IsChangeRecord(text)) {
        reason = VarnekLan::GetMessageText(u"66"_s);
        if (fromThisDevice && !edb().inTransaction())
            VarnekLan::ShowMessage(u"66"_s);
    } else {
        const Change change(text);
        static const QStringList operations{u"I"_s, u"IU"_s, u"U"_s, u"UO"_s, u"D"_s, u"DO"_s, u"X"_s};
        try {
            // Where copies are in use, each accepted change goes into them, whoever made it.
            // Elsewhere only this device's own changes go to the database; those of others and "X"
            // write nothing and just reach ForgetLookups.
            if (!operations.contains(change.operation))
                reason = u"unknown operation "_s + change.operation;
            else if (hasEmptyConditions(change))
                reason = u"empty condition of "_s + change.table;
            else if (program().device.KI)
                result = writeCopy(change, fromThisDevice, reason);
            else if (fromThisDevice && change.operation != u'X')
                result = writeDatabase(change, mark, reason);
            else
                result = Applied;
        } catch (const RunTimeError &failure) {
            reason = QString::fromUtf8(failure.what());
        }
        ForgetLookups(change.table);
    }
    if (error && result != Applied)
        *error = reason;
    return result;
}

} // namespace VarnecPDB
