/*
 * Builds the window with the program's name, legal line and version over a painted background, and
 * closes it at a press on the window or on one of its labels.
 */
#include "restarter/frmAbout.h"

#include "core/system/ProgramVersion.h"
#include "core/ui/Layout.h"
#include "core/ui/formSize.h"
#include "core/ui/splash.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace restarter {

frmAbout::frmAbout() : ui::Form(u"frmAbout"_s) {
    using namespace layout;
    setBorderStyle(ui::BorderDialog);
    setCaption(u"About tarsk Z9 Task Bar"_s);
    layout::build(
        this,
        column({row({space(80),
                     column({label(lblName, "lblName", 40), label(Label1, "Label1", 24)}).spacing(0)}),
                space(), label(lblLegal, "lblLegal", 24), label(lblVersion, "lblVersion", 24)}),
        {480, 240}, 40);
    lblName->setFontSize(24);
    Label1->setFontSize(12);
    lblName->setCaption(u"tarsk Z9"_s);
    Label1->setCaption(u"Task Bar"_s);
    lblLegal->setCaption(u"\u00A9 tarsk"_s);
    lblVersion->setCaption(u"v2021-01 (Build %1)"_s.arg(programversion::build));
    // The picture is made to the window's size, so it is fetched once the form is loaded and not
    // while it is being built.
    connect(this, &ui::Form::loaded, this, [this] {
        modGUI_Uti::CenterFormOnScreen(this);
        m_picture = splash::background(size());
    });
    // A label reports its own presses, so each one is connected as well as the window behind them.
    for (ui::Widget *part : std::initializer_list<ui::Widget *>{this, lblName, Label1, lblLegal, lblVersion})
        connect(part, &ui::Widget::clicked, this, [this] { unload(); });
}

void frmAbout::paintEvent(QPaintEvent *) {
    QPainter(this).drawPixmap(0, 0, m_picture);
}

} // namespace restarter
