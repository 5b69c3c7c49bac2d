// Pictures of machines and areas: chosen here, kept on the web server under table code, record id and
// extension.
#pragma once
#include "platform/ui/Dialogs.h"
#include "platform/ui/Form.h"

namespace modGUI_Uti {

// Lets the user choose a picture that can be shown; empty: none. The folder is where the dialog opens, and
// the chosen one afterwards.
QString ChooseImageFile(ui::FileDialog *dialog, QString &folder);
// Stores it for each of the records (comma list). True when at least one was taken.
bool StoreImageFile(const QString &path, const QString &table, const QString &recordIds);
// Can the file be shown as a picture? Tells the user when it cannot.
bool LoadImageFile(const QString &path, QSize *size = nullptr);
bool DeleteImage(const QString &table, const QString &recordId, const QString &extension, QString &error);
// For a record that has another id now; the former picture stays.
void CopyImage(const QString &table, const QString &formerId, const QString &recordId,
               const QString &extension);

} // namespace modGUI_Uti
