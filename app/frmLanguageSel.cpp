/*
 * Lets the user step through the installed languages and returns the code of the chosen one.
 * choose() builds the form and waits in an event loop of its own until the form unloads. The
 * buttons move m_shown through show(), and unloading turns that position into StrLanSelected.
 */
#include "app/frmLanguageSel.h"
#include "core/ui/Layout.h"
#include "core/ui/formSize.h"
#include "platform/ui/Dialogs.h"

#include <QEventLoop>

using namespace Qt::StringLiterals;

frmLanguageSel::frmLanguageSel(const QList<VarnekLan::LanguageFile> &languages)
    : ui::Form(u"frmLanguageSel"_s), m_languages(languages) {
    using namespace layout;
    setCaption(u"Default language"_s);
    layout::build(
        this,
        row({
            column({label(AFLabel2, "AFLabel2", 20), label(lblLanguage, "lblLanguage", 32), space(),
                    button(cmdOk, "cmdOk", IC_Accept, 56)}),
            column({button(cmdUp, "cmdUp", IC_Up, 64), space(), button(cmdDown, "cmdDown", IC_Down, 64)})
                .width(64),
        }),
        {400, 192});
    AFLabel2->setCaption(u"Language"_s);
    lblLanguage->setFontSize(15);
    cmdOk->setCaption(u"OK"_s);
    connect(cmdUp, &TarskButton::clicked, this, [this] { show(m_shown - 1); });
    connect(cmdDown, &TarskButton::clicked, this, [this] { show(m_shown + 1); });
    connect(cmdOk, &TarskButton::clicked, this, [this] { unload(); });
    // The choice is read on unloading, so the OK button only has to close the form. A file entry
    // that ends in "EN" gives "en".
    connect(this, &ui::Form::unloading, this,
            [this] { StrLanSelected = m_languages[m_shown].file.right(2).toLower(); });
    // Needs at least one language, which choose() makes sure of before it creates the form.
    show(0);
}

void frmLanguageSel::show(qsizetype language) {
    // A step past either end is ignored. With a single language both arrows are disabled.
    if (language < 0 || language >= m_languages.size())
        return;
    m_shown = language;
    lblLanguage->setCaption(m_languages[language].displayText());
    cmdUp->setEnabled(language > 0);
    cmdDown->setEnabled(language + 1 < m_languages.size());
}

QString frmLanguageSel::choose() {
    const auto languages = VarnekLan::ListLanguages();
    if (languages.isEmpty()) {
        ui::messageBox(u"There are not available languages. Please contact with your technical service."_s,
                       ui::StopIcon);
        std::exit(EXIT_FAILURE);
    }
    const ui::UsersTurn turn;
    frmLanguageSel form(languages);
    form.setWindowFlag(Qt::WindowStaysOnTopHint);
    QEventLoop closed;
    connect(&form, &ui::Form::unloading, &closed, &QEventLoop::quit);
    form.load();
    modGUI_Uti::CenterFormOnScreen(&form);
    form.showModeless();
    // showModeless() returns at once, so this loop does the waiting.
    closed.exec();
    return form.StrLanSelected;
}
