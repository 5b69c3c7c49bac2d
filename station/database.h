// Writing as the station does it: whatever is refused ends the work that it belongs to.
#pragma once
#include "core/db/Record.h"
#include "core/db/statements.h"
#include "core/system/ScopeGuard.h"

#include <functional>

namespace database {

// Writes a change record. Terminals that work on copies of the tables get it too.
void write(const ChangeRecord &change);

// As long as it lives, data classes write as the station does, too, in the name of the central station.
class WritesOfData {
public:
    WritesOfData();

private:
    ScopedValue<std::function<bool(const ChangeRecord &change, QString *error)>> m_writer;
    ScopedValue<QString> m_author;
};

// For a new row of a table that tasks of the server write as well, perhaps in the same second.
QString newId();

// The terminal that has made the record.
QString makerOf(const QString &id);

// How those terminals hear what the station writes; the central station plugs itself in.
struct CopyHolders {
    std::function<void(const QString &change)> keep; // until every one has it
    std::function<void(const QString &change)> tell; // who is connected now
};
CopyHolders &copyHolders();

// Did the server refuse what it would refuse at any time? Anything else may go well later: a lock, a full
// disk, a lost connection.
bool isHopeless(const RunTimeError &failure);

// For the log. What is tried each second and goes on failing stands there once an hour.
void warn(const QString &text);

// What is refused now is done again later; what comes behind it doesn't wait for that. False: it was refused.
template <typename Work>
bool guarded(const Work &work) {
    try {
        work();
        return true;
    } catch (const RunTimeError &failure) {
        warn(failure.description());
        return false;
    }
}

// Writes the columns in which two states of a row differ that shows how things are now.
template <typename T>
void writeLiveRow(const T &before, const T &after, const QString &key, const QString &id) {
    QStringList assignments;
    QVariantList values;
    record::forEachColumn<T>([&](const auto &column) {
        const auto &value = after.*column.member;
        if (before.*column.member == value)
            return;
        assignments << u'`' + QLatin1String(column.name) + QStringLiteral("`=?");
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>)
            values << value;
        else
            values << ChangeRecord::numberText(value);
    });
    if (assignments.isEmpty())
        return;
    execute(QStringLiteral("UPDATE %1 SET %2 WHERE %3=?")
                .arg(sqlTable(QLatin1String(T::table)), assignments.join(u','), key),
            values << id);
    if (copyHolders().tell)
        copyHolders().tell(record::replacement(after).text());
}

} // namespace database
