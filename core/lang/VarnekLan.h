// The texts that users see, by key, in the language of the screen.
#pragma once
#include <QStringList>
#include <functional>

namespace VarnekLan {

// The text of a key, in any case of letters; empty when the key is unknown.
QString TranslateText(const QString &key);
// The same with the style of its message box; false when the key is unknown.
bool FindMessage(const QString &key, QString &text, int &style);

// Of a help page, in the present language if there is help in it.
QString helpAddress(const QString &page);

// A reason as people can use it: what the database or a procedure says about itself goes to the log.
QString plainReason(const QString &reason);

// Puts the arguments in the places of "@1" to "@5", each by its own number; a missing one becomes empty.
// Without any argument the text stays as it is.
QString FillPlaceholders(const QString &text, const QStringList &arguments);

QString filledMessage(const QString &key, const QStringList &arguments);
int showFilledMessage(const QString &key, const QStringList &arguments);

// The filled text of a key: GetMessageText(u"12"_s, table, reason). An unknown key is named in the text.
template <typename... Texts>
QString GetMessageText(const QString &key, const Texts &...arguments) {
    return filledMessage(key, QStringList({arguments...}));
}

// Shows the filled text of a key as a message box and answers with the button.
enum Answer { Ok = 1, Cancel = 2, Yes = 6, No = 7 };
template <typename... Texts>
int ShowMessage(const QString &key, const Texts &...arguments) {
    return showFilledMessage(key, QStringList({arguments...}));
}

// How message boxes are shown; the windows put theirs in. Without one the text goes to the log and the answer
// is the one that changes nothing.
using MessageBox = std::function<int(const QString &text, int style)>;
extern MessageBox messageBox;

// --- Language files (VarnekLan_files.cpp, VarnekLan_update.cpp). A file has a name such as "Z9Lang_en".

// Takes the language over for the whole program. False, and the present texts stay, when the file cannot be
// read.
bool LoadLanguageFile(const QString &file);

struct LanguageFile {
    QString file;
    QString languageName;
    QString version;
    QString displayText() const { return languageName + u'-' + version; }
};
// Those that can be read, by the order of their names.
QList<LanguageFile> ListLanguages();
int CountLanguages();

// The first line of lang_def.ini, which an installation may bring along: two letters, or nothing.
QString ReadLanguageDefinitionFile();
// At the start of the program: the language of that file, else the stored one, else the one that the user
// chooses.
void SetDefaultLanguage();
using LanguageChooser = std::function<QString()>; // answers with two letters
extern LanguageChooser chooseLanguage;

// Older files are replaced, newer ones stay. True when there is at least one afterwards.
bool CopyLanguageFiles(const QString &sourceFolder, const QString &targetFolder);
// Makes all language files anew from the company's database. On failure the old ones stay. Progress goes
// to 1.
bool UpdateLanguageFiles(const std::function<void(double)> &progress = {});

} // namespace VarnekLan
