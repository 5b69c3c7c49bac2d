/*
 * Writes a language table into one record file for each language, and finds out at the start of
 * the program whether the build or the shipped texts have changed. New files are first written
 * beside the old ones, with .new at the end of their names, and take their places after the last
 * one is complete. checkBuild itself loads no texts: it stores a mark that asks for them.
 */
#include "core/lang/LanguageFiles.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "platform/paths.h"
#include "platform/recordstore.h"

#include <QCryptographicHash>

using namespace Qt::StringLiterals;

namespace languagefiles {

namespace {

QString pathOf(const QString &language, const QString &folder) {
    return folder + u'/' + nameOf(language) + u".pdb"_s;
}

QString newPathOf(const QString &language, const QString &folder) {
    return pathOf(language, folder) + u".new"_s;
}

bool writeOne(const LanguageTable &table, qsizetype language, const QString &path,
              const std::function<void(qsizetype row)> &written) {
    RecordFile file;
    if (!file.create(path, u"Id String, Msg String, Type Integer"_s) || !file.begin())
        return false;
    for (qsizetype i = 0; i < table.rows.size(); ++i) {
        const LanguageRow &row = table.rows[i];
        // A row with fewer texts than languages gives an empty text here, no failure.
        if (!file.append({row.key, row.texts.value(language), QString::number(row.style)}))
            return false;
        written(i + 1);
    }
    return file.commit();
}

} // namespace

QString nameOf(const QString &language) {
    return u"Z9Lang_"_s + language;
}

bool write(const LanguageTable &table, const QString &folder, const std::function<void(double)> &progress) {
    const double steps = double(table.rows.size() * table.languages.size());
    // Without rows or languages nothing is written, the division by steps is never reached, and
    // the answer is false.
    bool complete = steps > 0;
    for (qsizetype i = 0; complete && i < table.languages.size(); ++i) {
        complete = writeOne(table, i, newPathOf(table.languages[i], folder), [&](qsizetype row) {
            // With two languages of 500 rows, row 100 of the second gives (500 + 100) / 1000 =
            // 0.6.
            if (progress && row % 100 == 0)
                progress(double(i * table.rows.size() + row) / steps);
        });
    }
    // Also clears up: once complete is false, be it through writing or through a replacement here,
    // the new files that are left are removed.
    for (const QString &language : table.languages) {
        const QString newPath = newPathOf(language, folder);
        if (complete)
            complete = RecordFile::replaceFile(newPath, pathOf(language, folder));
        else
            RecordFile::removeFile(newPath);
    }
    return complete;
}

// Of those that came with the program. The build number only tells which databases fit.
static QString shippedTexts() {
    QCryptographicHash sum(QCryptographicHash::Sha1);
    const QDir folder(paths::toOpen(paths::programFolder() + u"/PDBS"_s));
    // Sorted by name, since the sum depends on the order in which the contents are added.
    for (const QString &name : folder.entryList({nameOf(u"*"_s)}, QDir::Files, QDir::Name)) {
        QFile file(folder.filePath(name));
        if (file.open(QIODevice::ReadOnly))
            sum.addData(&file);
    }
    return QString::fromLatin1(sum.result().toHex());
}

void checkBuild() {
    const QString build = QString::number(programversion::build), texts = shippedTexts();
    if (VarnecPDB::PdbGetValue(u"Opt0"_s, u"AppBuildPrevious"_s) == build &&
        VarnecPDB::PdbGetValue(u"Opt0"_s, u"ShippedTexts"_s) == texts && !program().language.texts.isEmpty())
        return;
    // Stored at once, so that the next start finds them equal; the mark for the update stays on
    // its own.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"AppBuildPrevious"_s, build);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"ShippedTexts"_s, texts);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"1"_s);
}

} // namespace languagefiles
