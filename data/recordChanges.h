// Sends new, changed and removed records. The messages name them, as the log of the other side shows it.
#pragma once
#include "comm/VarnekCom.h"
#include "core/db/Record.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"

namespace record {

// Tells the user that a change of something could not be stored. Not in a transaction: whoever began it
// tells.
void tellRefused(const QString &what, const QString &reason = {}); // or a table's code
// What people call the records of a table; other texts stay as they are.
QString inWords(const QString &table);

inline QString subject(const char *what, const QString &table, const QString &id) {
    return QLatin1StringView(what) + u' ' + table + u' ' + id;
}

// Inserting what exists counts as done, since messages are repeated. Whoever creates a record must hear that
// there is one already: for the database "Stück" is "Stuck". The condition finds that record, the name says
// to the user what it is.
bool sendCreation(const QString &subject, const ChangeRecord &insertion, const EdbQuery &existing,
                  const QString &name, QString *error = nullptr);

// The assignments of columns come without a condition. Those of a whole record: assignments(record).
bool sendUpdate(const QString &table, const QString &id, ChangeRecord assignments, QString *error = nullptr);
template <typename T>
bool sendUpdate(const QString &id, ChangeRecord assignments, QString *error = nullptr) {
    return sendUpdate(QLatin1StringView(T::table), id, std::move(assignments), error);
}

// For one message.
bool isTooLong(const ChangeRecord &change);

// The record without its longest texts, where one message doesn't take them all.
template <typename T>
T asMuchAsFits(T record) {
    while (isTooLong(insertion(record))) {
        QString none, *longest = &none;
        forEachColumn<T>([&](const auto &column) {
            if constexpr (std::is_same_v<std::decay_t<decltype(record.*column.member)>, QString>) {
                if (QString &text = record.*column.member; text.size() > longest->size())
                    longest = &text;
            }
        });
        longest->clear();
    }
    return record;
}

template <typename T>
bool sendNew(const T &source, QString *error = nullptr) {
    const T first = asMuchAsFits(source);
    const auto create = [&] {
        return sendCreation(subject("New", tableOf(source), source.Id), insertion(first),
                            {.table = tableOf(source), .where = QStringLiteral("Id=") + sqlText(source.Id)},
                            source.Id, error);
    };
    if (isSame(first, source))
        return create();
    return runInTransaction(
        [&] {
            return create() &&
                   sendUpdate(tableOf(source), source.Id, changedAssignments(first, source), error);
        },
        error);
}

// What somebody else has changed since the former record was read, and nobody here, is taken over.
template <typename T, typename Target>
void keepChangesOfOthers(Target &now, const Target &former, const T &present) {
    record::forEachColumn<T>([&](const auto &column) {
        if (now.*column.member == former.*column.member)
            now.*column.member = present.*column.member;
    });
}

// Two states of a row between which no person has changed anything: what programs note by themselves (reports
// to the ERP system, links of messages) doesn't count, and who made it when never changes.
template <typename T>
bool isSameToPeople(const T &one, const T &other) {
    static const QByteArrayList ofPrograms{"Id_Sync", "QTPrev",    "Link",      "Notified",
                                           "IFlag",   "IDateTime", "Id_Author", "Created"};
    bool isSame = true;
    record::forEachColumn<T>([&](const auto &column) {
        isSame = isSame && (one.*column.member == other.*column.member || ofPrograms.contains(column.name));
    });
    return isSame;
}

// In a transaction that changes what a person has read: the row as it is now, which nobody else changes until
// the end. Nothing when somebody has changed or deleted it since. Throws when there was no answer.
template <typename T>
std::optional<T> holdAsRead(const T &read) {
    const auto rows = answerTo(QStringLiteral("SELECT * FROM z9%1 WHERE Id=%2 FOR UPDATE")
                                   .arg(tableOf(read).toLower(), sqlText(read.Id)));
    T stored;
    const bool isThere = rows->rowCount() > 0 && readRow(*rows, 0, positions<T>(*rows), stored);
    return isThere && isSameToPeople(stored, read) ? std::optional(stored) : std::nullopt;
}

inline bool sendRemoval(const QString &table, const QString &id, QString *error = nullptr) {
    return VarnekCom::SendChange(subject("Del", table, id),
                                 ChangeRecord::remove(table).where(QStringLiteral("Id"), id), error);
}
template <typename T>
bool sendRemoval(const QString &id, QString *error = nullptr) {
    return sendRemoval(QLatin1StringView(T::table), id, error);
}

} // namespace record
