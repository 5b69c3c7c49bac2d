#include "core/localstore/modDatabases.h"

#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

// A resource of a static library must be asked for, and outside of any namespace.
static void initializeSchema() {
    Q_INIT_RESOURCE(schema);
}

namespace modDatabases {
namespace {

struct Table {
    QStringList columns; // "Id String"
    QStringList keys;
    QString sameAs;
};

QString localType(const QString &type) {
    const auto is = [&](QLatin1StringView word) { return type.startsWith(word); };
    return is("tinyint"_L1)                      ? u"Byte"_s
           : is("smallint"_L1)                   ? u"Integer"_s
           : is("int"_L1) || is("bigint"_L1)     ? u"Long"_s
           : is("double"_L1) || is("decimal"_L1) ? u"Double"_s
           : is("float"_L1)                      ? u"Single"_s
                                                 : u"String"_s;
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
        if (fields[1] == u'*') {
            table.sameAs = fields[2].mid(qsizetype(sizeof "like")).toLower();
            continue;
        }
        table.columns << fields[1] + u' ' + localType(fields[2]);
        if (fields[3].split(u',').contains(u"PK"_s))
            table.keys << fields[1];
    }
    return tables;
}

const Table &tableOf(const QString &code) {
    static const QHash<QString, Table> tables = readTables();
    static const Table none;
    const auto found = tables.constFind(code.toLower());
    if (found == tables.cend())
        return none;
    return found->sameAs.isEmpty() ? *found : tableOf(found->sameAs);
}

bool hasColumns(const RecordFile &file, const QStringList &wanted) {
    QStringList present;
    for (const RecordFile::Column &column : file.columns())
        present << column.name + u' ' + column.type;
    return present == wanted;
}

bool createCopy(RecordFile &file, const QString &name, const QString &table) {
    const QString schema = LocalSchema(table);
    if (schema.isEmpty() || !VarnecPDB::CreatePdbTable(file, name, schema))
        return false;
    // Changes come by key, one after the other, into tables that may be long.
    return file.setSortOrder(EDB::DbOrderFields(table).split(u',')) &&
           file.addIndex(LocalKeys(table).first());
}

} // namespace

QString LocalSchema(const QString &table) {
    return tableOf(table).columns.join(u", "_s);
}

QStringList LocalKeys(const QString &table) {
    const QStringList &keys = tableOf(table).keys;
    return keys.isEmpty() ? EDB::DbOrderFields(table).split(u',') : keys;
}

bool CreateLocalTable(RecordFile &file, const QString &table) {
    return createCopy(file, table, table);
}

bool OpenLocalTable(RecordFile &file, const QString &table) {
    const bool isOpen = VarnecPDB::OpenPdbTable(file, table, false, RecordFile::ReadWrite);
    if (isOpen ? hasColumns(file, tableOf(table).columns) : !file.isDamaged())
        return isOpen;
    program().link.copiesAreIncomplete = true;
    return isOpen ? RebuildLocalTable(file, table) : CreateLocalTable(file, table);
}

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
