#include "texts/TextSource.h"
#include "core/system/RunTimeError.h"
#include <QFile>

using namespace Qt::StringLiterals;

static constexpr int columnsBeforeTexts = 3;

TextSource readTextSource(const QString &file) {
    QFile input(file);
    if (!input.open(QIODevice::ReadOnly))
        throw RunTimeError(53, u"File not found: "_s + file);
    const QStringList lines = QString::fromUtf8(input.readAll()).split(u'\n', Qt::SkipEmptyParts);
    TextSource source;
    source.languages = lines.value(0).split(u'\t').mid(columnsBeforeTexts);
    for (const QString &line : lines.mid(1)) {
        const QStringList fields = line.split(u'\t');
        if (fields.size() != columnsBeforeTexts + source.languages.size())
            throw RunTimeError(RunTimeError::TypeMismatch, u"Not all columns filled: "_s + line);
        TextRow row{fields[0], fields[1].toInt(), fields[2], fields.mid(columnsBeforeTexts)};
        row.texts.replaceInStrings(u"\\n"_s, u"\n"_s);
        source.rows.append(row);
    }
    return source;
}
