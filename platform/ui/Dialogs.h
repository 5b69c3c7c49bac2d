// Short questions of the system's own kind: message box, entry of a line, choice of a file.
#pragma once
#include "platform/ui/Control.h"

namespace ui {

enum BoxStyle {
    OkButton = 0,
    OkCancelButtons = 1,
    YesNoCancelButtons = 3,
    YesNoButtons = 4,
    StopIcon = 16,
    QuestionIcon = 32,
    ExclamationIcon = 48,
    InformationIcon = 64,
    SecondIsDefault = 256 // of the buttons: for questions whose first answer loses something
};
enum BoxAnswer { AnswerOk = 1, AnswerCancel = 2, AnswerYes = 6, AnswerNo = 7 };

// The style is buttons + icon, perhaps + SecondIsDefault. Closing the box counts as Cancel, or No where there
// is none. Without a title the program's name stands there.
int messageBox(const QString &text, int style = OkButton, const QString &title = {});
// Cancel gives the empty text.
QString inputBox(const QString &prompt, const QString &title = {}, const QString &proposal = {});

// Captions of the buttons in the program's language.
struct ButtonTexts {
    QString ok = QStringLiteral("OK");
    QString cancel = QStringLiteral("Cancel");
    QString yes = QStringLiteral("Yes");
    QString no = QStringLiteral("No");
};
void setButtonTexts(const ButtonTexts &texts);

class FileDialog : public QObject, public Control {
    Q_OBJECT
    Q_PROPERTY(QString filter READ filter WRITE setFilter)
    Q_PROPERTY(QString initDir READ initDir WRITE setInitDir)
    Q_PROPERTY(QString fileName READ fileName WRITE setFileName)

public:
    explicit FileDialog(QObject *parent = nullptr) : QObject(parent), Control(this) {}

    // "text|pattern|text|pattern"; several patterns are separated by ";".
    QString filter() const { return m_filter; }
    void setFilter(const QString &filter) { m_filter = filter; }
    QString initDir() const { return m_initDir; }
    void setInitDir(const QString &folder) { m_initDir = folder; }
    // After a dialog the chosen file, empty when it was cancelled; before one the proposal.
    QString fileName() const { return m_fileName; }
    void setFileName(const QString &file) { m_fileName = file; }

    void showOpen() { show(false); }
    void showSave() { show(true); }

private:
    void show(bool save);

    QString m_filter;
    QString m_initDir;
    QString m_fileName;
};

} // namespace ui
