// The SQL files beside the program from which databases are made. A statement ends with its line; "DELIMITER
// $$" changes what ends it.
#pragma once
#include <QString>

#include <functional>

namespace console {

struct TemplateStatement {
    QString text;
    QString table;                // the latest one that was created
    bool createsDatabase = false; // the first one that does
};

// In its folder; without ".sql". Empty when there is none.
QString readTemplate(const QString &name);
// The database that the file names gets the name of the schema, from where it is created on. False: it names
// none.
bool forEachStatement(const QString &sql, const QString &schema,
                      const std::function<void(const TemplateStatement &)> &run);

} // namespace console
