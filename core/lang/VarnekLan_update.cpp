/*
 * Gathers the texts of all languages from one database table and turns them into language files.
 * The table is first read whole into memory, then languagefiles::write makes the files from it in
 * the record folder and reports progress. Only when that has succeeded are the files copied one
 * folder up.
 */
#include "core/db/EDB.h"
#include "core/lang/LanguageFiles.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

namespace VarnekLan {

// Every column whose name has two letters holds a language.
static LanguageTable readLanguageTable() {
    const auto rows = edb().query(u"SELECT * FROM z9lang WHERE Target & 1 <> 0 ORDER BY Id"_s);
    LanguageTable table;
    if (!rows)
        return table;
    QList<int> columns;
    for (int column = 0; column < rows->columnCount(); ++column) {
        const QString name = rows->columnName(column);
        // "Id" has two letters as well and would pass for a language, so it is left out by name.
        if (name.size() != 2 || name.compare("Id"_L1, Qt::CaseInsensitive) == 0)
            continue;
        columns.append(column);
        table.languages.append(name);
    }
    const int key = rows->columnIndex("Id");
    const int style = rows->columnIndex("Type");
    for (int row = 0; row < rows->rowCount(); ++row) {
        QStringList texts;
        for (const int column : columns)
            texts.append(rows->text(row, column));
        // The texts stand in the same order as table.languages: the text at place 2 belongs to the
        // language at place 2.
        table.rows.append({rows->text(row, key), rows->text(row, style).toInt(), texts});
    }
    return table;
}

bool UpdateLanguageFiles(const std::function<void(double)> &progress) {
    const QString folder = VarnecPDB::PdbFolder();
    if (!languagefiles::write(readLanguageTable(), folder, progress))
        return false;
    CopyLanguageFiles(folder, folder + u"/.."_s); // the next company that is opened here begins with them
    return true;
}

} // namespace VarnekLan
