#include "app/frmConfWhoAmI0.h"
#include "app/questions.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/VarnekProcWin.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/splash.h"

using namespace Qt::StringLiterals;

frmConfWhoAmI0::frmConfWhoAmI0() : LoginWindow(u"frmConfWhoAmI0"_s) {
    using namespace layout;
    constexpr double threeLines = 48;
    build(column({
              row({space(72), label(lblVersion, "lblVersion").key({}).height(56),
                   button(graSandClock, "graSandClock", IC_SandClock).hidden(),
                   button(graDatabase, "graDatabase", IC_Database),
                   button(graTransmitt, "graTransmitt", IC_Connected),
                   button(graHelp, "graHelp", IC_Help).key(u"login.html"_s)}),
              row({space(72), label(lblWelcome, "lblWelcome").key({}).hidden()}),
              field(label(lblCompany, "lblCompany"), text(txtCompany, "txtCompany")),
              field(label(lblUser, "lblUser"), text(txtUser, "txtUser")),
              field(label(lblPassword, "lblPassword"), text(txtPassword, "txtPassword")),
              row({check(chkRememberMe, "chkRememberMe"),
                   button(cmdURL, "cmdURL", IC_Link, 44).key({}).tip(u"cmdURL"_s).hidden(),
                   button(cmdLogin, "cmdLogin", IC_Login, 200)}),
              row({button(cmdConnection, "cmdConnection", IC_Connect, stretch),
                   button(cmdRefresh, "cmdRefresh", IC_Refresh, stretch),
                   button(cmdRegister, "cmdRegister", IC_Edit, stretch)}),
              label(lblResult, "lblResult").key({}).height(threeLines),
          }),
          {560, 540}, 32);
    lblVersion->setFontSize(11.25);
    lblVersion->setFontWeight(QFont::Medium);
    txtPassword->setPasswordChar(u"*"_s);
    connectControls();

    connect(this, &ui::Form::loaded, this, [this] {
        lblVersion->setCaption(u"tarsk Z9\r\nv"_s + modCommon::GetBuildText());
        setFixedSize(size()); // its controls keep their places
        m_picture = splash::background(size());
        modGUI_Uti::ApplyFormColors(this, 0); // like the picture, at night too
        modGUI_Uti::CenterOnForm(this);
    });
    connect(cmdLogin, &TarskButton::clicked, this, &frmConfWhoAmI0::pressedEnter);
    connect(cmdConnection, &TarskButton::clicked, this, [this] { ChangeConnection(false); });
    connect(cmdRefresh, &TarskButton::clicked, this, &frmConfWhoAmI0::changeOrUpdate);
    connect(cmdRegister, &TarskButton::clicked, this, &frmConfWhoAmI0::OpenWelcomePage);
    offerKeypad(txtUser, u"lblUser"_s);
    for (ui::TextBox *entry : {txtCompany, txtUser})
        connect(entry, &ui::Widget::lostFocus, this, [entry] { entry->setText(entry->text().trimmed()); });
}

void frmConfWhoAmI0::paintEvent(QPaintEvent *) {
    QPainter(this).drawPixmap(rect(), m_picture);
}

void frmConfWhoAmI0::prepare() {
    txtUser->setText({});
    cmdConnection->show();
    cmdRefresh->show();
    cmdRegister->setVisible(graHelp->visible());
    chkRememberMe->setVisible(program().options->AllowSSO != 0);
    chkRememberMe->setValue(0); // each person decides anew
}

void frmConfWhoAmI0::prepareApproval() {
    txtUser->setText(program().person.Id);
    for (ui::Widget *ofLogIn :
         std::initializer_list<ui::Widget *>{chkRememberMe, cmdConnection, cmdRefresh, cmdRegister})
        ofLogIn->hide();
}

void frmConfWhoAmI0::focusFirstEntry() {
    for (ui::TextBox *entry : {txtCompany, txtUser}) {
        if (entry->text().trimmed().isEmpty())
            return entry->setFocus();
    }
    focusPassword();
}

QString frmConfWhoAmI0::chosenPerson() const {
    return inCapitals(txtUser->text().trimmed());
}

VarnekUti::SessionOptions frmConfWhoAmI0::sessionOptions() const {
    // The company that was just opened may not allow it.
    const bool isAllowed = chkRememberMe->visible() && program().options->AllowSSO != 0;
    const bool remember = isAllowed && chkRememberMe->isTicked();
    return {.updateSingleSignOn = remember, .withdrawSingleSignOn = !remember};
}

void frmConfWhoAmI0::pressedEnter() {
    LoginPerson({});
    if (visible())
        focusFirstEntry();
}

void frmConfWhoAmI0::OpenWelcomePage() {
    const ui::WaitCursor wait(this);
    const QString error =
        VarnekProcWin::OpenAddress(program().company.CurrentSubdomain + u"/tarskZ9/wiz/welcome.php"_s);
    if (!error.isEmpty())
        ShowStatus(error);
}
