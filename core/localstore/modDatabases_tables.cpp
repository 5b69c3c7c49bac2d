/*
 * Knows the form of the shared tables from one definition, a resource of tab-separated lines, and
 * makes, checks and fetches the terminal's copies by it. The definition is read once and kept by
 * lower-case code; tableOf() answers from it. Fetched and rebuilt copies grow under a name ending
 * in "_new" and take the old file's place only when they are complete. Copies found damaged or
 * outdated are entered in the program's incompleteCopies, which makes KeepCopies fetch them again.
 */
#include "core/localstore/modDatabases.h"

#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

// A resource of a static library must be asked for, and outside of any namespace.
static void initializeSchema() {
    Q_INIT_RESOURCE(schema);
}

namespace modDatabases {
namespace {

// columns and lengths run in step, one element for each column. With sameAs set, tableOf() answers
// with the other table instead.
struct Table {
    QString code;
    QStringList columns; // "Id String"
    QList<int> lengths;  // of texts; else 0
    QStringList keys;
    QString sameAs;
};

// Goes by the beginning of the type, so "int(11)" gives Long and "decimal(10,2)" Double. What
// isn't named here, such as a date, becomes String.
QString localType(const QString &type) {
    const auto is = [&](QLatin1StringView word) { return type.startsWith(word); };
    return is("tinyint"_L1)                      ? u"Byte"_s
           : is("smallint"_L1)                   ? u"Integer"_s
           : is("int"_L1) || is("bigint"_L1)     ? u"Long"_s
           : is("double"_L1) || is("decimal"_L1) ? u"Double"_s
           : is("float"_L1)                      ? u"Single"_s
                                                 : u"String"_s;
}

// varchar(50) and char(14)
int lengthOf(const QString &type) {
    // "varchar(50)" leaves "50)" after the first section and "50" after the second. A type without
    // "char(" gives 0, which ExceededLength takes as no limit.
    return type.contains("char("_L1) ? type.section(u'(', 1).section(u')', 0, 0).toInt() : 0;
}

// The tables of a company by their lower-case codes, from the one definition of the shared database.
QHash<QString, Table> readTables() {
    initializeSchema();
    QFile source(u":/schema/tables.tsv"_s);
    QHash<QString, Table> tables;
    if (!source.open(QIODevice::ReadOnly))
        return tables;
    source.readLine();
    while (!source.atEnd()) {
        const QStringList fields = QString::fromUtf8(source.readLine()).split(u'\t');
        if (fields.size() < 4 || fields[0].contains(u'.'))
            continue;
        Table &table = tables[fields[0].toLower()];
        table.code = fields[0];
        if (fields[1] == u'*') {
            // sizeof counts the closing zero, so it is 5 and skips "like" together with its blank:
            // "like Sche" gives "sche".
            table.sameAs = fields[2].mid(qsizetype(sizeof "like")).toLower();
            continue;
        }
        table.columns << fields[1] + u' ' + localType(fields[2]);
        table.lengths << lengthOf(fields[2]);
        if (fields[3].split(u',').contains(u"PK"_s))
            table.keys << fields[1];
    }
    return tables;
}

const QHash<QString, Table> &allTables() {
    static const QHash<QString, Table> tables = readTables();
    return tables;
}

// Follows "like" from table to table, so the definition must not lead in a circle. An unknown code
// gives an empty Table, and its empty schema is how callers notice.
const Table &tableOf(const QString &code) {
    static const Table none;
    const auto found = allTables().constFind(code.toLower());
    if (found == allTables().cend())
        return none;
    return found->sameAs.isEmpty() ? *found : tableOf(found->sameAs);
}

bool hasColumns(const RecordFile &file, const QStringList &wanted) {
    QStringList present;
    for (const RecordFile::Column &column : file.columns())
        present << column.name + u' ' + column.type;
    return present == wanted;
}

// name is the file to make and table the form that it gets, as with "Sche_new" and "Sche". The
// index covers only the first key.
bool createCopy(RecordFile &file, const QString &name, const QString &table) {
    const QString schema = LocalSchema(table);
    if (schema.isEmpty() || !VarnecPDB::CreatePdbTable(file, name, schema))
        return false;
    // Changes come by key, one after the other, into tables that may be long.
    return SetLocalSortOrder(file, table) && file.addIndex(LocalKeys(table).first());
}

// What terminals read beside the configuration. Of records only the older part stays with the server.
bool isRecorded(const QString &table) {
    // The blank at the end of the first piece keeps "Regi" and "Envi" apart. Codes must match in
    // case too.
    static const QStringList tables =
        u"Macs Sche Scst Scsc Rost TSPR TSTU TSTF TSIO PrFi TsPe TsTe TsCo TsTc Ctrl CtFi SPCD SPCa Regi "
        "Envi TSST TSSV OEEs OEEL OCEs OCEL MTB2 MTBF LinS TsPF TaDe ReTa Conf Catu ErpL"_s.split(u' ');
    return tables.contains(table);
}

bool isOlderPart(const QString &table) {
    return table.endsWith("_h"_L1) && isRecorded(table.chopped(2));
}

bool isCopied(const QString &table) {
    return modCommon::IsLocalCopyTable(table) || isRecorded(table) || isOlderPart(table);
}

// Looks only at what is there: most terminals have no copies, and ask at each start.
bool removeCopies() {
    // Below, the deletion stands before good, so that one file that can't be removed doesn't spare
    // the rest.
    bool good = true;
    for (const QString &table : VarnecPDB::ListPdbTables({}))
        good = (!isCopied(table) || VarnecPDB::DeletePdbFile(table)) && good;
    return good;
}

// An older part stays empty: who reads both gets what there is.
bool fetchCopy(const QString &table) {
    // Rows are appended by position, so the shared table must have its columns in the order of
    // LocalSchema.
    const auto rows = edb().query(u"SELECT * FROM %1 WHERE %2%3"_s.arg(
        sqlTable(table), CopiedRows(table), isOlderPart(table) ? u" LIMIT 0"_s : QString()));
    const QString unfinished = table + u"_new"_s;
    RecordFile file;
    bool good = rows && createCopy(file, unfinished, table) && file.begin();
    for (int row = 0; good && row < rows->rowCount(); ++row) {
        QStringList values;
        for (int column = 0; column < rows->columnCount(); ++column)
            values << rows->text(row, column);
        good = file.append(values);
    }
    good = good && file.commit();
    if (!good)
        qWarning().noquote() << "No local copy of" << table << file.error();
    file.close();
    return good && RecordFile::replaceFile(VarnecPDB::PdbPath(unfinished), VarnecPDB::PdbPath(table));
}

} // namespace

QString LocalSchema(const QString &table) {
    return tableOf(table).columns.join(u", "_s);
}

std::vector<RecordFile::Column> LocalColumns(const QString &table) {
    std::vector<RecordFile::Column> columns;
    for (const QString &column : tableOf(table).columns)
        columns.push_back({column.section(u' ', 0, 0), column.section(u' ', 1)});
    return columns;
}

int TextLength(const QString &table, qsizetype column) {
    return tableOf(table).lengths.value(column);
}

// The blank after the name keeps "Id" from finding "IdOrder Long". An unknown column gives the
// place behind the last one, and the length there is 0.
int TextLength(const QString &table, const QString &column) {
    const QStringList &columns = tableOf(table).columns;
    const auto found = std::find_if(columns.begin(), columns.end(), [&](const QString &one) {
        return one.startsWith(column + u' ', Qt::CaseInsensitive);
    });
    return TextLength(table, found - columns.begin());
}

QStringList MissingColumns() {
    const auto rows = answerTo(u"SELECT CONCAT(TABLE_NAME,'.',COLUMN_NAME) FROM information_schema.COLUMNS "
                               "WHERE TABLE_SCHEMA=DATABASE()"_s);
    QSet<QString> present;
    for (int row = 0; row < rows->rowCount(); ++row)
        present.insert(rows->text(row, 0).toLower());
    QStringList missing;
    for (const Table &table : allTables()) {
        if (table.code.contains(".."_L1)) // baselines of plans
            continue;
        // A table that is like another is asked for under its own name, but with the other's
        // columns.
        for (const QString &column : tableOf(table.code).columns) {
            const QString name = sqlTable(table.code) + u'.' + column.section(u' ', 0, 0);
            if (!present.contains(name.toLower()))
                missing << name;
        }
    }
    missing.sort();
    return missing;
}

bool SetLocalSortOrder(RecordFile &file, const QString &table) {
    return file.setSortOrder(EDB::DbOrderFields(table).split(u','));
}

// Without a key in the definition the fields of the sort order serve. The list can't be empty,
// since split() gives at least one element here; createCopy relies on that with first().
QStringList LocalKeys(const QString &table) {
    const QStringList &keys = tableOf(table).keys;
    return keys.isEmpty() ? EDB::DbOrderFields(table).split(u',') : keys;
}

QString CopyPath(const QString &table) {
    // "z9mach" loses its 2 leading characters. The lookup then gives the code as the definition
    // writes it, which matters where file names tell case apart.
    const QString code = table.mid(qsizetype(sizeof "z9") - 1);
    const auto found = allTables().constFind(code.toLower());
    return VarnecPDB::PdbPath(found == allTables().cend() ? code : found->code);
}

QStringList CopiedTables() {
    QStringList codes;
    // Older parts, those with "_h", aren't listed here, though KeepCopies makes empty copies of
    // them.
    for (const Table &table : allTables()) {
        if (modCommon::IsLocalCopyTable(table.code) || isRecorded(table.code))
            codes << table.code;
    }
    codes.sort();
    return codes;
}

QString CopiedRows(const QString &table) {
    return table == u"Conf" ? u"Var NOT LIKE '%Pass%'"_s : u"TRUE"_s;
}

bool KeepCopies(bool keep) {
    if (!keep) {
        program().link.incompleteCopies.clear();
        return removeCopies();
    }
    bool good = true;
    for (const Table &table : allTables()) {
        if (!isCopied(table.code))
            continue;
        bool isThere = QFile::exists(VarnecPDB::PdbPath(table.code));
        if (isThere) {
            RecordFile present; // perhaps damaged, or in the form of an earlier version
            // The order counts: OpenLocalTable enters a damaged or outdated copy in
            // incompleteCopies, and the test after it then finds the name, so the copy is fetched.
            isThere =
                OpenLocalTable(present, table.code) && !program().link.incompleteCopies.contains(table.code);
        }
        good = (isThere || fetchCopy(table.code)) && good;
    }
    return good;
}

bool CreateLocalTable(RecordFile &file, const QString &table) {
    return createCopy(file, table, table);
}

bool OpenLocalTable(RecordFile &file, const QString &table) {
    const bool isOpen = VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite);
    // A file that can't be opened but isn't damaged gives false and is left alone; a new one in
    // its place would cost its rows.
    if (isOpen ? hasColumns(file, tableOf(table).columns) : !file.isDamaged())
        return isOpen;
    program().link.incompleteCopies << table;
    return isOpen ? RebuildLocalTable(file, table) : CreateLocalTable(file, table);
}

// Rows are carried over by column name, so columns may change places, and those no longer wanted
// are dropped. Both files are closed before the exchange. On success the caller's file is opened
// again at its old place; on failure it stays closed and the new one is removed.
bool RebuildLocalTable(RecordFile &file, const QString &table) {
    const QString place = file.path();
    RecordFile rebuilt;
    bool good = createCopy(rebuilt, table + u"_new"_s, table) && rebuilt.begin();
    for (file.first(); good && !file.atEnd(); file.next()) {
        QStringList values;
        for (const RecordFile::Column &column : rebuilt.columns())
            values << file.text(column.name);
        good = rebuilt.append(values);
    }
    good = good && rebuilt.commit();
    const QString newPlace = rebuilt.path();
    rebuilt.close();
    file.close();
    if (!good || !RecordFile::replaceFile(newPlace, place)) {
        RecordFile::removeFile(newPlace);
        return false;
    }
    return file.open(place, RecordFile::ReadWrite);
}

} // namespace modDatabases
