// Reads texts.tsv, from which all language files and the table of texts are made.
#pragma once
#include <QStringList>

struct TextRow {
    QString key;
    int style = 0;     // buttons and icon of the message box
    QString arguments; // what "@1" to "@5" stand for, for translators
    QStringList texts; // one a language, in the order of TextSource::languages
};

struct TextSource {
    QStringList languages; // two letters each
    QList<TextRow> rows;
};

// Throws RunTimeError when the file cannot be read or a row has not all columns.
TextSource readTextSource(const QString &file);
