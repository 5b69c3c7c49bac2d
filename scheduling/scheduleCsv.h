// Order lists as CSV files: fields parted by ";", texts in double quotes.
#pragma once
#include <QStringList>

namespace modGUI_Uti {

// Texts of rows (sche::RecordForGrid), behind a line of titles.
QStringList ScheduleRowsToCsv(const QStringList &rows);
// Replaces the file. False when it can't be written as a whole.
bool WriteLinesToFile(const QString &path, const QStringList &lines, QString *error = nullptr);
// Adds a row for each line, its fields parted by tabs. Spreadsheets write ="..." to keep a text as it is.
// False when nothing was read; an empty file is no error.
bool ReadCsvFile(const QString &path, QStringList &rows, QString *error = nullptr);

} // namespace modGUI_Uti
