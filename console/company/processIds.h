// Where the database names a process, and how another id gets there.
#pragma once
#include <QList>
#include <QString>

namespace modCommon {

// Rows of one table that name a process in the same way.
struct ProcessIdChange {
    struct Value {
        QString column;
        QString expression; // for what it holds with the new id; may read the row
    };
    QString table;     // its code
    QString condition; // which rows these are
    QList<Value> values;
    bool SkipIdColumn = false; // the database numbers new rows
};

// What a process is made of, and what was recorded of it unless only its configuration is wanted. No id may
// be empty that is to be found.
QList<ProcessIdChange> BuildProcessIdChanges(const QString &OldId, const QString &NewId,
                                             bool ConfigurationOnly);

// What else names a process: together with the former all there is. A column of a new table that names one
// gets its line here.
enum class Mention {
    OfItsOwn,  // the row means nothing without the process
    InPassing, // the row stays when the process goes, and forgets it
    ForEver    // and keeps the name
};
QList<ProcessIdChange> processMentions(const QString &former, const QString &now, Mention kind);
// The part of them that a copy of the process needs, too.
QList<ProcessIdChange> copiedMentions(const QString &former, const QString &now);

} // namespace modCommon
