#include "console/company/processChanges.h"
#include "console/company/processIds.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/db/statements.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

using modCommon::ProcessIdChange;
using Rows = std::shared_ptr<const odbc::ResultSet>;

// Keys of measures end with the moment since when they hold. A copy holds from now on, and its older versions
// follow before it, a second each.
class MeasureKeys {
public:
    MeasureKeys()
        : m_now(VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp())),
          m_taken(database::query(u"SELECT Id FROM z9meas"_s)->texts(0)) {}

    QString next(const QString &former) {
        if (former.size() < VarnekUtiCommon::stampLength)
            throw RunTimeError(RunTimeError::InvalidArgument, u"Measure %1 has no stamp"_s.arg(former));
        const QString measure = former.chopped(VarnekUtiCommon::stampLength);
        QString key;
        for (QDateTime since = m_now; key.isEmpty() || m_taken.contains(key, Qt::CaseInsensitive);
             since = since.addSecs(-1))
            key = measure + VarnekUtiCommon::DateToStamp(since);
        m_taken << key;
        return key;
    }

private:
    QDateTime m_now;
    QStringList m_taken;
};

class ProcessCopy {
public:
    ProcessCopy(const QString &source, const QString &copy, const QString &area)
        : m_source(source), m_copy(copy), m_area(area) {}

    bool run(QString &error) {
        return runInTransaction(
            [&] {
                try {
                    copyRows();
                    putLast();
                    putIntoArea();
                    modCommon::tellTerminals({}, m_copy);
                    return true;
                } catch (const RunTimeError &failure) {
                    error = u"Query: %1, generated the error: %2"_s.arg(shortened(m_statement),
                                                                        QString::fromUtf8(failure.what()));
                    return false;
                }
            },
            &error);
    }

private:
    static QString shortened(const QString &statement) { // for a message box
        constexpr int longest = 1000;
        return statement.size() > longest ? statement.left(longest) + u"..."_s : statement;
    }
    void execute(const QString &statement) {
        m_statement = statement;
        database::execute(statement);
    }
    Rows query(const QString &statement) {
        m_statement = statement;
        return database::query(statement);
    }

    void copyRows() {
        const int lastMonitor = query(u"SELECT MAX(Id) FROM z9moni"_s)->text(0, 0).toInt();
        for (ProcessIdChange &change : modCommon::BuildProcessIdChanges(m_source, m_copy, true) +
                                           modCommon::copiedMentions(m_source, m_copy)) {
            if (change.table == "CoPi"_L1) {
                joinLists();
                continue;
            }
            if (change.table == "CAuE"_L1) // the exceptions of its own tasks
                change.values.append({u"Id_Task"_s, ofOwnTask()});
            if (change.table == "LiMa"_L1) // one machine represents the area
                change.values.append({u"IsRepresent"_s, u"0"_s});
            copyRows(change);
        }
        copyCameras(lastMonitor);
    }

    // What belongs to the monitors by number. The copied ones have theirs in the order of the catalogue:
    // first those whose topic is the process.
    void copyCameras(int lastMonitor) {
        const QString numbered = u"(SELECT Id,ROW_NUMBER() OVER (ORDER BY %1) Place FROM z9moni WHERE %2)"_s;
        const QString isSource = u"Id_Mach="_s + sqlText(m_source);
        const QString ofSource = numbered.arg(u"Topic<=>%1 DESC,Id"_s.arg(sqlText(m_source)), isSource);
        const QString ofCopy =
            numbered.arg(u"Id"_s, u"Id>%1 AND Id_Mach=%2"_s.arg(lastMonitor).arg(sqlText(m_copy)));
        const QString monitor =
            u"(SELECT n.Id FROM %1 s JOIN %2 n USING (Place) WHERE s.Id=Id_Moni)"_s.arg(ofSource, ofCopy);
        for (const QString &table : {u"Visi"_s, u"Viar"_s})
            copyRows({.table = table,
                      .condition = u"Id_Moni IN (SELECT Id FROM z9moni WHERE %1)"_s.arg(isSource),
                      .values = {{u"Id_Moni"_s, monitor}}});
    }

    QString ofOwnTask() const {
        const auto task = modCommon::processMentions(m_source, m_copy, modCommon::Mention::OfItsOwn).first();
        return u"IF(%1,%2,Id_Task)"_s.arg(task.condition, task.values.first().expression);
    }

    // An issue code has one row with all of its machines.
    void joinLists() {
        const QString isIn = u"INSTR(CONCAT(',',Id_Process,','),%1)>0"_s;
        execute(u"UPDATE z9copi SET Id_Process=CONCAT(Id_Process,%1) WHERE %2 AND NOT %3"_s.arg(
            sqlText(u',' + m_copy), isIn.arg(sqlText(u',' + m_source + u',')),
            isIn.arg(sqlText(u',' + m_copy + u','))));
    }

    void copyRows(const ProcessIdChange &change) {
        const QString table = sqlTable(change.table);
        QStringList columns, values;
        const Rows empty = query(u"SELECT * FROM %1 LIMIT 0"_s.arg(table));
        for (int column = 0; column < empty->columnCount(); ++column) {
            const QString &name = empty->columnName(column);
            if (change.SkipIdColumn && name.compare("ID"_L1, Qt::CaseInsensitive) == 0)
                continue;
            const auto changed =
                std::ranges::find_if(change.values, [&](const ProcessIdChange::Value &value) {
                    return value.column.compare(name, Qt::CaseInsensitive) == 0;
                });
            columns << sqlColumn(name);
            values << (changed == change.values.end() ? sqlColumn(name) : changed->expression);
        }
        const QString selection =
            u"SELECT %1 FROM %2 WHERE %3"_s.arg(values.join(u','), table, change.condition);
        const QString insertion = u"INSERT INTO %1 (%2) "_s.arg(table, columns.join(u','));
        static const QStringList withOwnIds{u"CAuF"_s, u"ProF"_s, u"Meas"_s};
        if (!withOwnIds.contains(change.table))
            return execute(insertion + selection + (change.SkipIdColumn ? u" ORDER BY Id"_s : QString()));
        const QStringList tuples = tuplesOf(change.table, query(selection + u" ORDER BY Id DESC"_s));
        if (!tuples.isEmpty())
            execute(insertion + u"VALUES "_s + tuples.join(u','));
    }

    static QStringList tuplesOf(const QString &table, const Rows &rows) {
        std::optional<MeasureKeys> keys;
        if (table == "Meas"_L1)
            keys.emplace();
        QStringList tuples;
        for (int row = 0; row < rows->rowCount(); ++row) {
            QStringList values{
                sqlText(keys ? keys->next(rows->text(row, 0)) : modCommon::MakeUniqueName(u"CENTRAL"_s))};
            for (int column = 1; column < rows->columnCount(); ++column)
                values << literal(*rows, row, column, keys.has_value());
            tuples << u'(' + values.join(u',') + u')';
        }
        return tuples;
    }

    static QString literal(const odbc::ResultSet &rows, int row, int column, bool isMeasure) {
        static const QRegularExpression withDecimalComma(u"^[+-]?\\d*,\\d+$"_s);
        if (rows.isNull(row, column) && odbc::isNumberType(rows.columnType(column)))
            return u"NULL"_s;
        QString text = rows.text(row, column);
        if (isMeasure && withDecimalComma.match(text).hasMatch())
            text.replace(u',', u'.');
        return sqlText(text);
    }

    void putLast() {
        const int highest = query(u"SELECT MAX(`Order`) FROM z9mach"_s)->text(0, 0).toInt();
        execute(u"UPDATE z9mach SET z9mach.`Order`=%1,z9mach.`Desc`=%2 WHERE Id=%2"_s.arg(highest + 1)
                    .arg(sqlText(m_copy)));
    }

    void putIntoArea() {
        if (m_area.isEmpty())
            return;
        execute(u"INSERT IGNORE INTO z9lima VALUES (%1,%2,0)"_s.arg(sqlText(m_area), sqlText(m_copy)));
        const QString term = u'"' + m_copy + u'"';
        execute(u"UPDATE z9line SET Alg=IF(COALESCE(Alg,'')='',%1,CONCAT(Alg,%2)) WHERE Id=%3"_s.arg(
            sqlText(term), sqlText(u'+' + term), sqlText(m_area)));
    }

    const QString m_source, m_copy, m_area;
    QString m_statement; // the latest
};

} // namespace

bool modCommon::CopyProcess(const QString &SourceId, const QString &NewId, const QString &AreaId,
                            QString &ErrorText) {
    ErrorText = refusalOfProcessId(NewId);
    if (!ErrorText.isEmpty())
        return false;
    try {
        const QString source = storedId(u"Mach"_s, SourceId);
        const QString area = AreaId.isEmpty() ? QString() : storedId(u"Line"_s, AreaId);
        if (source.isEmpty())
            ErrorText = u"Process id %1 was not found."_s.arg(SourceId);
        else if (area.isEmpty() && !AreaId.isEmpty())
            ErrorText = u"Area id %1 was not found."_s.arg(AreaId);
        else
            ErrorText = refusalOfUsedId(NewId);
        return ErrorText.isEmpty() && ProcessCopy(source, NewId, area).run(ErrorText);
    } catch (const RunTimeError &failure) {
        ErrorText = QString::fromUtf8(failure.what());
        return false;
    }
}
