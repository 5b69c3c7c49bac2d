#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"

#include <QRegularExpression>
#include <QSet>

using namespace Qt::StringLiterals;

namespace modCommon {

namespace {

// ODBC type codes whose values stand in quotes.
constexpr int textTypes[] = {1, 12, -1, -8, -9, -10, 9, 10, 11, -2, -3, -4};
constexpr int decimalType = 3;
constexpr int bitType = -7;

[[noreturn]] void refuse(const QString &what) {
    throw RunTimeError(RunTimeError::TypeMismatch, what);
}

const odbc::ColumnInfo &columnNamed(const std::vector<odbc::ColumnInfo> &columns, const QString &name) {
    const auto found = std::find_if(columns.begin(), columns.end(), [&](const odbc::ColumnInfo &column) {
        return column.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    if (found == columns.end())
        refuse(u"Unknown column "_s + name);
    return *found;
}

QString conditionSql(const QString &column, const QString &operation, const QString &literal) {
    if (operation == u"(RG)")
        return u"Right(%1,14)>="_s.arg(column) + literal;
    if (operation == u"(RL)")
        return u"Right(%1,14)<="_s.arg(column) + literal;
    if (operation == u"(R8)")
        return u"Right(%1,CHAR_LENGTH(%1)-8)<="_s.arg(column) + literal;
    if (operation == u"(S1)")
        return u"substring_index(%1,'-',1)="_s.arg(column) + literal;
    return column + operation + literal;
}

// All values of a row in column order; those that are not given are empty.
QStringList rowLiterals(const std::vector<odbc::ColumnInfo> &columns, const QString &list) {
    const QStringList values = list.split(u'|');
    if (values.size() > qsizetype(columns.size()))
        refuse(u"More values than columns"_s);
    QStringList literals;
    for (const odbc::ColumnInfo &column : columns)
        literals << SqlValueText(column.type, values.value(literals.size()));
    return literals;
}

// The values of a row as "column=literal": its key columns or the others.
QStringList equations(const std::vector<odbc::ColumnInfo> &columns, const QString &table, const QString &list,
                      bool ofKey) {
    const QStringList values = list.split(u'|');
    QStringList texts;
    for (qsizetype i = 0; i < qsizetype(columns.size()); ++i) {
        const odbc::ColumnInfo &column = columns[size_t(i)];
        if (column.key == ofKey)
            texts << table + u'.' + column.name + u'=' + SqlValueText(column.type, values.value(i));
    }
    return texts;
}

// Takes the row of an insert and writes it over the one that has its key.
QString updateByKey(const std::vector<odbc::ColumnInfo> &columns, const QString &table, const QString &list) {
    const QStringList keys = equations(columns, table, list, true);
    QStringList assignments = equations(columns, table, list, false);
    if (keys.isEmpty())
        refuse(u"Table without a key"_s);
    if (assignments.isEmpty()) // a link is nothing but its key
        assignments = keys;
    return u"UPDATE "_s + table + u" SET "_s + assignments.join(u',') + u" WHERE "_s + keys.join(u" and "_s);
}

QString changeSql(odbc::Connection &connection, const QString &table, const QString &operation,
                  const QString &values, const QString &conditions, bool keyFirst) {
    const auto &columns = connection.columns(table);
    if (columns.empty())
        refuse(connection.lastError().connectionLost() ? connection.lastError().text
                                                       : u"Unknown table "_s + table);
    if (operation == u"I" || operation == u"IU") {
        QStringList names; // a column may be added while this program is at work
        for (const odbc::ColumnInfo &column : columns)
            names << u'`' + column.name + u'`';
        return (operation == u"I" ? u"INSERT INTO "_s : u"REPLACE INTO "_s) + table + u" ("_s +
               names.join(u',') + u") VALUES ("_s + rowLiterals(columns, values).join(u',') + u')';
    }
    const QString where = BuildConditionList(connection, conditions, table, u" and "_s);
    if (operation == u"U" || operation == u"UO") {
        if (keyFirst)
            return updateByKey(columns, table, values);
        const QString assignments = BuildConditionList(connection, values, table, u","_s);
        if (assignments.isEmpty() || where.isEmpty())
            refuse(u"Update without assignments or condition"_s);
        return u"UPDATE "_s + table + u" SET "_s + assignments + u" WHERE "_s + where;
    }
    if (operation == u"D" || operation == u"DO")
        return u"DELETE FROM "_s + table + (where.isEmpty() ? QString() : u" WHERE "_s + where);
    refuse(u"Unknown operation "_s + operation);
}

// Relations as a map from each area to those below it, in the order of the table.
QHash<QString, QStringList> areaRelations(const QString &personId, const QString &lineId = {}) {
    EdbQuery query{.table = u"LiLi"_s, .fields = u"z9lili.Id_Line1,z9lili.Id_Line2"_s};
    if (!lineId.isEmpty())
        query.where = u"z9lili.Id_Line1="_s + sqlText(lineId);
    if (!personId.isEmpty()) {
        query.join1 = u"PeLi"_s;
        query.whereJoin1 =
            u"z9peli.Id_Pers="_s + sqlText(personId) + u" AND z9lili.Id_Line1=z9peli.Id_Line"_s;
    }
    QHash<QString, QStringList> relations;
    for (EdbRows rows(query); rows; rows.next())
        relations[rows.text("Id_Line1").toUpper()] << rows.text("Id_Line2");
    return relations;
}

} // namespace

bool IsLocalCopyTable(const QString &table) {
    static const QSet<QString> tables = [] {
        const QStringList codes =
            u"Calc CAPr CAuE CAuF CAuP CAut CoM1 CoM2 Comb CoMd CoMe CoMi CoMp ComV CoPc CoPd CoPe CoPi CoTy "
            "Curr DeLi DeMa Devi Even FiFA FiFP GrLi Lang LiLi LiMa Line Mach MaPr Meas MTP1 MTP2 PeFA PeFP "
            "PeLi PeMa Peri Pers Prod ProF PrPg PrPr Rous Rout Shie Shif Sour SPCi Team TePe TiEx TiUs Unit"_s
                .split(u' ');
        return QSet<QString>(codes.begin(), codes.end());
    }();
    return tables.contains(table);
}

QString EscapeSqlText(QString text) {
    return text.replace(u'\\', u"\\\\"_s).replace(u'\'', u"''"_s);
}

QString CommaToPoint(QString text) {
    return text.replace(u',', u'.');
}

QString SqlValueText(int type, const QString &value) {
    if (std::find(std::begin(textTypes), std::end(textTypes), type) != std::end(textTypes))
        return u'\'' + EscapeSqlText(value) + u'\'';
    if (!odbc::isNumberType(type))
        refuse(u"Column of an unknown type"_s);
    if (value.isEmpty())
        return type == decimalType || type == bitType ? u"(NULL)"_s : u"0"_s;
    static const QRegularExpression numberForm(uR"(^[+-]?(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?$)"_s);
    const QString number = CommaToPoint(value);
    if (!numberForm.match(number).hasMatch())
        refuse(u"No number: "_s + value);
    return number;
}

QString BuildConditionList(odbc::Connection &connection, const QString &list, const QString &table,
                           const QString &separator) {
    const auto &columns = connection.columns(table);
    QStringList parts;
    for (const QString &element : list.split(u'|', Qt::SkipEmptyParts)) {
        const auto [name, operation, value] = VarnekUtiCommon::SplitCondition(element);
        if (separator == u"," && operation != u"=")
            refuse(u"No assignment: "_s + element);
        const odbc::ColumnInfo &column = columnNamed(columns, name);
        parts << conditionSql(table + u'.' + column.name, operation, SqlValueText(column.type, value));
    }
    return parts.join(separator);
}

bool BuildChangeSql(odbc::Connection &connection, const QString &table, const QString &operation,
                    const QString &values, const QString &conditions, bool keyFirst, QString &sql,
                    QString *error) {
    sql.clear();
    try {
        sql = changeSql(connection, table.toLower(), operation, values, conditions, keyFirst);
        return true;
    } catch (const RunTimeError &reason) {
        if (error)
            *error = reason.description();
        return false;
    }
}

QString KeyCondition(odbc::Connection &connection, const QString &table, const QString &values) {
    return equations(connection.columns(table), table, values, true).join(u" AND "_s);
}

QString FillAtPlaceholders(const QString &text, const QStringList &arguments) {
    const QStringList parts = text.split(u'@');
    QString filled = parts.first();
    for (qsizetype place = 1; place < parts.size(); ++place)
        filled += arguments.value(place - 1) + parts[place];
    return filled;
}

QString LookupLangText(const QString &key, const QString &language, const QStringList &arguments) {
    const QString column = language.isEmpty() ? program().language.CurrentLanguage : language;
    static const QRegularExpression columnForm(u"^[A-Za-z_]+$"_s);
    if (!columnForm.match(column).hasMatch())
        return key;
    // 1 is the main program's bit among the programs that use a text.
    const auto text =
        edb().query(u"SELECT `%1` FROM z9lang WHERE Target & 1<>0 AND Id=?"_s.arg(column), {key});
    if (!text || text->rowCount() == 0 || text->utf8(0, 0).isEmpty())
        return key;
    const QString found = text->text(0, 0);
    static const QRegularExpression numberedPlace(u"@[1-5]"_s);
    if (arguments.isEmpty() || found.contains(numberedPlace))
        return VarnekLan::FillPlaceholders(found, arguments);
    return FillAtPlaceholders(found, arguments);
}

QStringList GetChildLines(const QString &personId, const QString &lineId) {
    return areaRelations(personId, lineId).value(lineId.toUpper());
}

QStringList AreasWithin(const QString &personId, const QString &lineId) {
    const QHash<QString, QStringList> relations = areaRelations(personId);
    QStringList areas{lineId};
    for (qsizetype i = 0; i < areas.size(); ++i) {
        for (const QString &below : relations.value(areas[i].toUpper())) {
            if (!areas.contains(below, Qt::CaseInsensitive))
                areas << below;
        }
    }
    return areas;
}

} // namespace modCommon
