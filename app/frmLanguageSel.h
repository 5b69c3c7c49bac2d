// The choice of the program's language on a terminal that has none yet. It comes before texts, colours and
// log-in, so its own texts are fixed.
#pragma once
#include "controls/button/TarskButton.h"
#include "core/lang/VarnekLan.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"

class frmLanguageSel : public ui::Form {
    Q_OBJECT
public:
    explicit frmLanguageSel(const QList<VarnekLan::LanguageFile> &languages);

    // Asks and waits; ends the program when no language is installed.
    static QString choose();

    QString StrLanSelected; // two letters

private:
    void show(qsizetype language);

    QList<VarnekLan::LanguageFile> m_languages;
    qsizetype m_shown = 0;
    ui::Label *AFLabel2 = nullptr;
    ui::Label *lblLanguage = nullptr;
    TarskButton *cmdUp = nullptr;
    TarskButton *cmdDown = nullptr;
    TarskButton *cmdOk = nullptr;
};
