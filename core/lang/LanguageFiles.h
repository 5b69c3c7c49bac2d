// The record files that hold the texts of one language each, "Z9Lang_en.pdb" and so on.
#pragma once
#include <QStringList>
#include <functional>

struct LanguageRow {
    QString key;
    int style = 0; // buttons and icon of the message box
    QStringList texts;
};

// All texts in all languages, as the table z9lang holds them.
struct LanguageTable {
    QStringList languages; // two letters each, in the order of LanguageRow::texts
    QList<LanguageRow> rows;
};

namespace languagefiles {

// Name without folder and ending: "Z9Lang_en".
QString nameOf(const QString &language);

// Writes a file for each language. The old files are only replaced when all new ones are complete; there must
// be at least one row. Progress goes from 0 to 1.
bool write(const LanguageTable &table, const QString &folder,
           const std::function<void(double)> &progress = {});

// At the start of a program. A new one gets the company's texts with the next connection, since those may be
// newer, too.
void checkBuild();

} // namespace languagefiles
