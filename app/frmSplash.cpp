/*
 * Runs one window in two ways, told apart by m_isSplash. ShowSplash sets the wait cursor, shows
 * the window at once and leaves it to ShowStatus to replace the text as the start goes on; clicks
 * and keys then have no effect. ShowAbout fills a list of credits, shows the first and lets a
 * timer go round them until a click or key unloads the window. The background is made on loading,
 * and unloading gives the cursor back and stops the timer.
 */
#include "app/frmSplash.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/Layout.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/formSize.h"
#include "core/ui/splash.h"
#include "platform/identity.h"
#include "platform/ui/fonts.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

const QColor paleText(96, 96, 96);

// What the program is built on, and who builds it.
const char *const testedWith[] = {"Debian",
                                  "Qt",
                                  "MariaDB",
                                  "SQLite",
                                  "unixODBC",
                                  "curl",
                                  "CMake",
                                  "GoogleTest",
                                  "Inter",
                                  "Roboto Condensed",
                                  "WenQuanYi",
                                  "ccache",
                                  "Material Design Icons"};
const char *const developers[] = {"Controls",     "Windows",      "Texts",      "Database",
                                  "Local copies", "Central link", "Scheduling", "Production",
                                  "Quality",      "Consumption",  "Reports",    "Installation"};

} // namespace

frmSplash::frmSplash() : ui::Form(u"frmSplash"_s) {
    using namespace layout;
    setBorderStyle(ui::BorderNone);
    layout::build(this,
                  column({
                      row({space(80), column({label(lblName, "lblName", 48).key({}),
                                              label(lblVersion, "lblVersion", 24).key({}),
                                              label(lblRegInfo, "lblRegInfo", 24).key({}).hidden()})
                                          .spacing(0)}),
                      space(),
                      row({
                          label(lblResult, "lblResult").key({}).height(48),
                          label(lblSponsor, "lblSponsor", 96).key({}).height(48),
                          picture(imgSponsor, "imgSponsor", 48).height(48),
                      }),
                  }),
                  {600, 320}, 40);
    lblName->setFontSize(27);
    lblName->setFontWeight(QFont::Medium);
    lblName->setCaption(u"tarsk Z9"_s);
    lblResult->setFontSize(11.25);
    lblResult->setCaption(VarnekLan::TranslateText(u"StartInit"_s) + u"..."_s);
    lblSponsor->setAlignment(ui::TextRight);
    lblSponsor->setCaption(VarnekLan::TranslateText(u"ProductCofinanced"_s));
    for (ui::Label *label : {lblVersion, lblRegInfo, lblSponsor})
        label->setForeColor(ui::fromQColor(paleText));

    // The timer stays off, with no useful interval, until ShowAbout; showNextCredit sets the time
    // before it is started.
    tmrAcknow = new ui::Timer(this, u"tmrAcknow"_s, 0, false);
    connect(tmrAcknow, &ui::Timer::ticked, this, &frmSplash::showNextCredit);
    connect(this, &ui::Form::loaded, this, [this] {
        modGUI_Uti::CenterFormOnScreen(this);
        VarnekLan::TranslateForm(this);
        lblVersion->setCaption(u"v"_s + modCommon::GetBuildText());
        m_picture = splash::background(size());
        // The icon is drawn on a piece cut from the background at the picture box's own place, so
        // the box shows no edge against the window.
        QPixmap logo = m_picture.copy(imgSponsor->geometry());
        QPainter painter(&logo);
        painter.setRenderHint(QPainter::Antialiasing);
        fonts::drawIcon(painter, QRectF(logo.rect()).adjusted(12, 12, -12, -12), IC_Favorites,
                        splash::accent);
        // The painter has to release the pixmap before it is handed on.
        painter.end();
        imgSponsor->setPicture(logo);
    });
    connect(this, &ui::Form::unloading, this, [this] {
        // The flag is read and cleared in one step, so the cursor set by ShowSplash is given back
        // once, and closing the About box leaves the cursor alone.
        if (std::exchange(m_isSplash, false))
            ui::setWaitCursor(nullptr, false);
        // With an empty list, showNextCredit does nothing should a tick still come.
        m_credits.clear();
        tmrAcknow->setEnabled(false);
    });
    for (ui::Widget *part :
         std::initializer_list<ui::Widget *>{this, lblName, lblVersion, lblRegInfo, lblResult})
        connect(part, &ui::Widget::clicked, this, &frmSplash::closeAbout);
    connect(this, &ui::Widget::keyPressed, this, &frmSplash::closeAbout);
}

void frmSplash::ShowSplash() {
    // Set before the window appears, so that closeAbout already ignores clicks.
    m_isSplash = true;
    // ShowStatus replaces the whole caption, so the note for users without administrator rights
    // stays until the first step is reported.
    if (!identity::isAdministrator())
        lblResult->setCaption(lblResult->caption() + u"\r\n"_s +
                              VarnekLan::TranslateText(u"UpdateNeedsRights"_s));
    ui::setWaitCursor(nullptr, true);
    showAtOnce();
}

void frmSplash::ShowStatus(const QString &step) {
    lblResult->setCaption(step + u"..."_s);
    lblResult->repaintNow();
}

void frmSplash::ShowAbout() {
    m_isSplash = false;
    lblSponsor->hide();
    lblRegInfo->setCaption(
        VarnekLan::GetMessageText(u"RegSplash"_s, QString::number(Regional::SafeNow().date().year())));
    lblRegInfo->show();
    m_credits = credits();
    m_nextCredit = 0;
    // Showing the first credit here gives the timer its first interval and spares the wait for a
    // tick.
    showNextCredit();
    tmrAcknow->setEnabled(true);
    showModeless();
}

void frmSplash::closeAbout() {
    if (!m_isSplash)
        unload();
}

void frmSplash::showNextCredit() {
    if (m_credits.isEmpty())
        return;
    const Credit &credit = m_credits[m_nextCredit];
    lblResult->setCaption(credit.text);
    tmrAcknow->setInterval(credit.milliseconds);
    // The index goes back to 0 after the last entry. With the 31 credits built below, 30 is
    // followed by 0, and one round takes 37 seconds.
    m_nextCredit = (m_nextCredit + 1) % m_credits.size();
}

QList<frmSplash::Credit> frmSplash::credits() {
    // Headings are translated and stand for 2000 ms, twice as long as the names from the two
    // tables.
    const auto title = [](const QString &key) { return Credit{VarnekLan::TranslateText(key), 2000}; };
    QList<Credit> all{title(u"Acknowledgements"_s), title(u"TestAndImprove"_s)};
    for (const char *name : testedWith)
        all.append({QString::fromLatin1(name), 1000});
    all.append(title(u"Developers"_s));
    for (const char *name : developers)
        all.append({QString::fromLatin1(name), 1000});
    all.append(title(u"Directed"_s));
    all.append({u"tarsk"_s, 3000});
    all.append({u"tarsk Z9"_s, 1000});
    return all;
}

void frmSplash::paintEvent(QPaintEvent *) {
    // Before loading has finished m_picture is empty, and drawing it paints nothing.
    QPainter(this).drawPixmap(0, 0, m_picture);
}
