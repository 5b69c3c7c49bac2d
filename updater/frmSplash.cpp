#include "updater/frmSplash.h"

#include "core/system/ProgramVersion.h"
#include "core/ui/Layout.h"
#include "core/ui/formSize.h"
#include "core/ui/splash.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace updater {

void SplashWindow::build(const QString &version, const QString &status, const layout::Item &foot) {
    using namespace layout;
    setBorderStyle(ui::BorderNone);
    setCaption(u"tarsk Z9 Updater"_s);
    layout::build(
        this,
        column({row({space(80),
                     column({label(lblName, "lblName", 40),
                             row({label(Label1, "Label1", 76), label(lblVersion, "lblVersion")}).height(24)})
                         .spacing(0)}),
                space(10), label(lblStatus, "lblStatus", 76), foot}),
        {480, 272}, 40);
    lblStatus->setCaption(status);
    lblName->setFontSize(24);
    Label1->setFontSize(12);
    lblStatus->setFontSize(11.25);
    lblVersion->setForeColor(ui::fromQColor(QColor(96, 96, 96)));
    lblName->setCaption(u"tarsk Z9"_s);
    Label1->setCaption(u"Updater"_s);
    lblVersion->setCaption(version);
    connect(this, &ui::Form::loaded, this, [this] {
        modGUI_Uti::CenterFormOnScreen(this);
        m_picture = splash::background(size());
    });
}

void SplashWindow::showStatus(const QString &text) {
    lblStatus->setCaption(text);
    lblStatus->repaintNow();
}

void SplashWindow::paintEvent(QPaintEvent *) {
    QPainter(this).drawPixmap(0, 0, m_picture);
}

frmSplash::frmSplash() : SplashWindow(u"frmSplash"_s) {
    using namespace layout;
    const auto bar = [](Item shape, const QColor &colour) {
        return shape.with([colour](ui::Widget &made) {
            made.setBackColor(ui::fromQColor(colour));
            static_cast<ui::Shape &>(made).setCornerRadius(5);
        });
    };
    build(u"Version 202101-1.0.%1"_s.arg(programversion::build), u"Loading..."_s,
          layers({bar(shape(shaProgressFrame, "shaProgressFrame"), QColor(232, 232, 232)),
                  bar(shape(shaProgress, "shaProgress"), splash::accent)})
              .height(10));
    Timer1 = new ui::Timer(this, u"Timer1"_s, 500);
    connect(Timer1, &ui::Timer::ticked, this, &frmSplash::creepOn);
    connect(this, &ui::Form::unloading, this, [this] { Timer1->setEnabled(false); });
    for (ui::Label *text : {Label1, lblStatus, lblVersion})
        connect(text, &ui::Widget::clicked, this, &frmSplash::cancelled);
    ShowProgress();
}

void frmSplash::ShowProgress() {
    const double share = m_max > 0 ? std::clamp(double(m_value) / m_max, 0.0, 1.0) : 0;
    shaProgress->setVisible(share > 0);
    shaProgress->resize(std::max(10, int(std::lround(shaProgressFrame->QWidget::width() * share))),
                        shaProgressFrame->QWidget::height());
    shaProgress->repaint();
}

void frmSplash::creepOn() {
    if (m_value >= m_max)
        return;
    m_value += 2;
    ShowProgress();
}

frmSplashExec::frmSplashExec() : SplashWindow(u"frmSplashExec"_s) {
    build(u"Version 202101 Build %1"_s.arg(programversion::build),
          u"Updating the Updater itself. Please wait..."_s, layout::space(10));
    Timer1 = new ui::Timer(this, u"Timer1"_s, 1000);
    connect(Timer1, &ui::Timer::ticked, this, &frmSplashExec::countDown);
}

void frmSplashExec::countDown() {
    showStatus(u"Updating the Updater itself. Please wait %1 seconds..."_s.arg(m_countdown));
    if (--m_countdown >= 1)
        return;
    Timer1->setEnabled(false);
    emit due();
}

} // namespace updater
