// Writes the language files that are delivered with the program: make_language_files texts.tsv FOLDER
#include "core/lang/LanguageFiles.h"
#include "core/system/RunTimeError.h"
#include "texts/TextSource.h"

#include <QDir>

int main(int argc, char **argv) {
    if (argc != 3)
        qFatal("Usage: make_language_files texts.tsv FOLDER");
    const QString folder = QString::fromLocal8Bit(argv[2]);
    try {
        const TextSource source = readTextSource(QString::fromLocal8Bit(argv[1]));
        LanguageTable table{source.languages, {}};
        for (const TextRow &row : source.rows)
            table.rows.append({row.key, row.style, row.texts});
        if (!QDir().mkpath(folder) || !languagefiles::write(table, folder))
            qFatal("Could not write to %s", argv[2]);
        // Every user of the machine copies them into a folder of their own.
        const QFileInfoList files = QDir(folder).entryInfoList({QStringLiteral("*.pdb")}, QDir::Files);
        for (const QFileInfo &file : files)
            QFile::setPermissions(file.filePath(), file.permissions() | QFile::ReadGroup | QFile::ReadOther);
    } catch (const RunTimeError &error) {
        qFatal("%s", error.what());
    }
    return 0;
}
