// Lets the database refuse changes of a table, as when somebody else holds it for too long or the disk is
// full.
#pragma once
#include "tests/support/ScratchDatabase.h"

// Each trigger looks for its own name in the table "refused", so begin() and end() switch refusals
// on and off by rows alone, while the triggers stay in place for the object's lifetime.
class Refusals {
public:
    Refusals(ScratchDatabase &database, const QStringList &tables) : m_database(database) {
        m_database.run(QStringLiteral("CREATE TABLE refused (name VARCHAR(20))"));
        for (const QString &table : tables) {
            for (const char *operation : {"INSERT", "UPDATE", "DELETE"}) {
                // Table "unit" gives "unitINSERT" on z9unit, which is also the name that begin()
                // expects. The column holds 20 characters.
                const QString name = table + QLatin1StringView(operation);
                names << name;
                m_database.run(
                    QStringLiteral("CREATE TRIGGER %1 BEFORE %2 ON z9%3 FOR EACH ROW IF EXISTS (SELECT "
                                   "1 FROM refused WHERE name='%1') THEN SIGNAL SQLSTATE '45000'; END IF")
                        .arg(name, QLatin1StringView(operation), table));
            }
        }
    }
    // The triggers go first, because they read the table that is dropped last.
    ~Refusals() {
        for (const QString &name : names)
            m_database.run(QStringLiteral("DROP TRIGGER ") + name);
        m_database.run(QStringLiteral("DROP TABLE refused"));
    }
    void begin(const QString &name) {
        m_database.run(QStringLiteral("INSERT INTO refused VALUES ('%1')").arg(name));
    }
    // Lifts all refusals at once, however many have begun.
    void end() { m_database.run(QStringLiteral("DELETE FROM refused")); }

    QStringList names; // table and operation

private:
    ScratchDatabase &m_database;
};
