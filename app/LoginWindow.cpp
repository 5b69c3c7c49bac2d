#include "app/LoginWindow.h"
#include "app/choices.h"
#include "app/company.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "comm/comp.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "core/ui/lists.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "platform/clock.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

constexpr qint64 pauseInBadge = 1000; // milliseconds: a person types slower

namespace {

// What decides whether a person may log in. Somebody who is not there has none of it.
struct Access {
    QString id; // as it is stored
    QString roles;
    QString expire;
    QString password; // digest
    QString badge;
};

// As it is stored now, because it may have changed a moment ago. Nothing when the server doesn't answer.
std::optional<Access> readAccess(const QString &person) {
    const auto rows = edb().query(u"SELECT Roles,Expire,Pass,Code,Id FROM z9pers WHERE Id=?"_s, {person});
    if (!rows)
        return {};
    // The database takes letters with accents for those without.
    const bool isThere = rows->rowCount() > 0 && rows->text(0, 4).compare(person, Qt::CaseInsensitive) == 0;
    return isThere ? Access{rows->text(0, 4), rows->text(0, 0), rows->text(0, 1), rows->text(0, 2),
                            rows->text(0, 3)}
                   : Access();
}

QString unreadableText() {
    return VarnekLan::GetMessageText(u"12"_s, VarnekLan::TranslateText(u"Personnel"_s),
                                     VarnekLan::TranslateText(u"open"_s));
}

} // namespace

LoginWindow::LoginWindow(const QString &name) : Window(name) {
    setKeyPreview(true);
    setTag(name); // keeps the border
    tmrSpeedUp = new ui::Timer(this, u"tmrSpeedUp"_s, 1000);
    connect(tmrSpeedUp, &ui::Timer::ticked, this, [] {
        // Nothing else marks the program as alive before the main window is there.
        modMain::CheckPendingUpdate(false);
        if (!program().device.CurrentDeviceId.isEmpty())
            modMain::CheckScreenSaver();
    });
    tmrServer = new ui::Timer(this, u"tmrServer"_s, 5000, false);
    connect(tmrServer, &ui::Timer::ticked, this, &LoginWindow::lookForLastCompany);
}

void LoginWindow::connectControls() {
    connect(this, &ui::Widget::keyPressed, this, &LoginWindow::keyDown);
    connect(this, &ui::Widget::keyReleased, this, [this] { m_heldKey = 0; });
    connect(this, &ui::Form::activated, this, [this] {
        m_heldKey = 0;
        // A press on an entry may be what has brought the window to the front.
        if (!dynamic_cast<ui::TextBox *>(activeControl()))
            focusFirstEntry();
    });
    connect(this, &ui::Form::loaded, this, &LoginWindow::offerLinks);
    for (TarskButton *icon : {graDatabase, graTransmitt})
        connect(icon, &TarskButton::clicked, this, [this] { ChangeConnection(false); });
    connect(graHelp, &TarskButton::clicked, this, [this] { modMain::ShowHelp(graHelp->tag()); });
    connect(lblResult, &ui::Widget::clicked, this, &LoginWindow::changeOrUpdate);
    connect(cmdURL, &TarskButton::clicked, this,
            [this] { modMain::ShowRecordLinks(u"Devi"_s, program().device.CurrentDeviceId, cmdURL); });
    cmdLogin->setDefault(true);
    lblResult->setCursor(Qt::WhatsThisCursor);
    offerKeypad(txtCompany, u"lblCompany"_s);
    offerKeypad(txtPassword, u"lblPassword"_s);
}

void LoginWindow::offerKeypad(ui::TextBox *box, const QString &key) {
    connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
    connect(box, &ui::Widget::clicked, this, [box, key] {
        modGUI_Uti::ShowInputKeyboard(
            box, {.fieldName = VarnekLan::TranslateText(key), .passwordChar = box->passwordChar()});
    });
}

// They may start programs, and nobody is known yet.
void LoginWindow::offerLinks() {
    cmdURL->setVisible(!CurrentDevice().Url.isEmpty() && !program().person.Id.isEmpty());
}

void LoginWindow::focusPassword() {
    txtPassword->setFocus();
    VarnekUti::SelectAllText(txtPassword);
}

void LoginWindow::enableTimers(bool on) {
    tmrSpeedUp->setEnabled(on);
    tmrServer->setEnabled(on);
}

void LoginWindow::ShowStatus(const QString &text) {
    const QString shown = VarnekLan::plainReason(text);
    lblResult->setCaption(shown);
    lblResult->setToolTipText(shown);
    lblResult->repaintNow(); // a wait may follow
}

// --- Showing and closing

void LoginWindow::ShowIt(const LoginOptions &options) {
    const QString updateServer =
        options.updateServer.isEmpty() ? m_options.updateServer : options.updateServer;
    m_options = options;
    m_options.updateServer = updateServer;
    m_returnTo = nullptr; // who was to approve a task has logged off instead
    m_looksForServer = !options.forceToUpdateApp;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"lblWelcome"_s)));
    txtPassword->setText({});
    txtCompany->setLocked(false);
    lblWelcome->hide();
    txtCompany->setText(program().company.shownName());
    offerLinks();
    graHelp->setVisible(!program().device.HideHelp);
    ShowStatus({});
    prepare();
    enableTimers(true);
    if (options.forceToUpdateApp) {
        const modGUI_Uti::UpdateTexts texts = modGUI_Uti::UpdateNeededTexts();
        m_updateNeeded = texts.message;
        ShowStatus(texts.message + u"\r\n"_s + texts.link);
    } else if (lblResult->caption().isEmpty()) {
        ShowStatus(options.trouble.isEmpty() ? modGUI_Uti::ConnectionCaption() : options.trouble);
    }
    showModeless();
    focusFirstEntry();
    ui::setWaitCursor(nullptr, false);
}

void LoginWindow::AutoCtrlAuthenticate(ui::Form *returnTo, const QString &when, const QString &newDueDate,
                                       int status) {
    m_returnTo = returnTo;
    m_approval = {when, newDueDate, status};
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"TaskResponsibleShort"_s)));
    lblWelcome->setCaption(VarnekLan::TranslateText(u"TaskResponsible"_s));
    lblWelcome->show();
    txtPassword->setText({});
    txtCompany->setLocked(true); // who approves a task must not take the terminal to another company
    txtCompany->setText(program().company.shownName());
    ShowStatus({});
    prepareApproval();
    showModeless();
    returnTo->hide();
    focusFirstEntry();
}

bool LoginWindow::CloseOrQuit(bool byUser) {
    const bool mustStay = CurrentDevice().AdminExits != 0 && !program().company.CurrentCompanyId.isEmpty();
    if (byUser && !isApproval() && mustStay)
        return true;
    enableTimers(false); // they ask the database, and the main window has its own
    if (isApproval()) {
        std::exchange(m_returnTo, nullptr)->showModeless();
    } else if (byUser) {
        modGUI_Uti::QuitApplication(false, false);
        return false;
    }
    ShowStatus({});
    hide();
    return true;
}

void LoginWindow::ChangeConnection(bool forced) {
    if (m_busy || isApproval()) // the session behind it needs its company
        return;
    const ScopedValue busy(m_busy, true);
    if (!modGUI_Uti::SetServerAndForceUpdate({.extraText = m_updateNeeded, .skipServerPrompts = forced}) ||
        program().isQuitting)
        return;
    m_looksForServer = false; // the new one may have another company under the same id
    modGUI_Uti::ResetCompany();
    ShowStatus(modGUI_Uti::ConnectionCaption());
    connectionChanged();
}

// --- After a start while the server was away

// Unless somebody is about to open another one.
bool LoginWindow::mayOpenLastCompany() const {
    const QString typed = txtCompany->text().trimmed();
    const auto last = [](const QString &key) { return VarnecPDB::PdbGetValue(u"Opt0"_s, key); };
    return m_looksForServer && !m_busy && !isApproval() && program().company.CurrentCompanyId.isEmpty() &&
           !last(u"CompanyId_Last"_s).isEmpty() &&
           (typed.isEmpty() || typed == last(u"CompanyId_Last"_s) ||
            typed.compare(last(u"CompanyName_Last"_s), Qt::CaseInsensitive) == 0);
}

void LoginWindow::lookForLastCompany() {
    if (m_isAvailable.valid() && m_isAvailable.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    const bool isAvailable = m_isAvailable.valid() && m_isAvailable.get();
    if (!mayOpenLastCompany())
        return;
    if (isAvailable)
        return openLastCompany();
    const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
    m_isAvailable =
        comp::IsAvailable(server.host, server.port, VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyId_Last"_s));
}

// Only now is it known how people log in at this terminal.
void LoginWindow::openLastCompany() {
    const ScopedValue busy(m_busy, true);
    if (!locateCompany(VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyId_Last"_s), true)) {
        m_looksForServer = !edb().BolOnline(); // else it has refused, and would do so again
        return;
    }
    const bool isUntouched = chosenPerson().isEmpty() && txtPassword->text().isEmpty();
    if (isUntouched && m_options.mayUseAccount && modGUI_Uti::AutoLoginSSO())
        return void(CloseOrQuit(false));
    if (handOver({}))
        return;
    txtCompany->setText(program().company.shownName());
    ShowStatus(modGUI_Uti::ConnectionCaption());
    connectionChanged();
}

// To the window that the terminal of the open company has, if that is another one.
bool LoginWindow::handOver(const QString &trouble) {
    LoginWindow *window = modGUI_Uti::loginWindow();
    if (!window || window == this || program().company.CurrentCompanyId.isEmpty())
        return false;
    m_options.trouble = trouble;
    CloseOrQuit(false);
    window->ShowIt(m_options);
    ui::tellUnasked(window);
    // Only that window knows whose it is.
    if (const Badge badge = window->badgeWith(m_unknownBadge); !badge.person.isEmpty())
        window->takeBadge(badge);
    return true;
}

// --- Keys

void LoginWindow::keyDown(int &code, int shift) {
    constexpr int allModifiers = ui::ShiftKey | ui::CtrlKey | ui::AltKey;
    // A modifier alone has no code. A key that is held comes again and again.
    if (code == 0 || code == std::exchange(m_heldKey, code))
        return;
    if (code == 'C' && shift == allModifiers) {
        screens().showTerminalOptions(this);
        return;
    }
    if (VarnekUti::KeyCodeToCommand(code) == VarnekUti::CommandEnter) {
        const QString typed = wasTypedQuickly() ? m_keys : QString();
        m_keys.clear();
        code = 0;
        const Badge badge = badgeWith(typed);
        if (!badge.person.isEmpty() && !isPasswordOfChosen())
            return takeBadge(badge);
        const ScopedValue unknown(m_unknownBadge, badge.person.isEmpty() ? typed : QString());
        return pressedEnter();
    }
    const qint64 now = clockwork::tickCount();
    if (now - std::exchange(m_lastKey, now) > pauseInBadge)
        m_keys.clear();
    m_keys += QChar(code);
    pressedKey(code);
}

bool LoginWindow::wasTypedQuickly() const {
    return !m_keys.isEmpty() && clockwork::tickCount() - m_lastKey <= pauseInBadge;
}

// Somebody types it as fast as a badge, and another one's badge has that code.
bool LoginWindow::isPasswordOfChosen() const {
    const QString person = chosenPerson();
    if (person.isEmpty() || txtPassword->text().isEmpty())
        return false;
    const std::optional<Access> access = readAccess(person);
    return access && Pers::IsPassword(txtPassword->text(), access->password);
}

LoginWindow::Badge LoginWindow::badgeWith(const QString &code) const {
    const auto found = std::ranges::find(m_badges, code, &Badge::code);
    return code.trimmed().isEmpty() || found == m_badges.end() ? Badge() : *found;
}

void LoginWindow::takeBadge(const Badge &badge) {
    // It was typed into one of them.
    txtPassword->setText({});
    txtCompany->setText(m_badgeCompany);
    LoginPerson(badge);
}

// --- Logging on

void LoginWindow::LoginPerson(const Badge &badge) {
    if (m_busy)
        return;
    if (m_wrongLogins.secondsLeft() > 0)
        return countDown();
    const ui::WaitCursor wait(this);
    const ScopedValue busy(m_busy, true);
    try {
        tryToLogIn(badge);
    } catch (const RunTimeError &failure) {
        ShowStatus(QString::fromUtf8(failure.what()));
    }
    if (visible() && !isApproval())
        handOver(lblResult->caption());
}

bool LoginWindow::locateCompany(const QString &company, bool force) {
    bool forceToUpdate = false;
    return modGUI_Uti::LocateCompanyServer({.company = company,
                                            .force = force,
                                            .appWasJustUpdated = m_options.appWasJustUpdated,
                                            .updateServer = m_options.updateServer,
                                            .showStatus = [this](const QString &text) { ShowStatus(text); }},
                                           forceToUpdate);
}

void LoginWindow::tryToLogIn(const Badge &badge) {
    const auto refuse = [this](const QString &key) { ShowStatus(VarnekLan::TranslateText(key)); };
    txtCompany->setText(txtCompany->text().trimmed());
    const QString person = badge.person.isEmpty() ? chosenPerson() : badge.person;
    if (txtCompany->text().isEmpty())
        return refuse(u"CompanyType"_s);
    if (person.isEmpty())
        return !m_unknownBadge.isEmpty() ? WrongPassword({}) : refuse(u"8"_s);
    ShowStatus(VarnekLan::GetMessageText(u"ConnectingTo"_s, modGUI_Uti::mainServer().text()));
    if (!isApproval() && !locateCompany(txtCompany->text()))
        return;
    ShowStatus(VarnekLan::GetMessageText(u"ValidatingUser"_s, modGUI_Uti::mainServer().host));
    std::optional<Access> access = readAccess(person);
    // The server went away since the company was opened: look for it again, or for the recovery server.
    if (!access && !isApproval()) {
        if (!locateCompany(txtCompany->text(), true))
            return;
        access = readAccess(person);
    }
    if (!access)
        return ShowStatus(unreadableText());
    if (!access->expire.isEmpty() && access->expire < VarnekUtiCommon::GetNowStamp())
        return refuse(u"9"_s);
    // A badge needs neither roles nor a password, only that it is still its owner's.
    const bool isRight =
        !badge.person.isEmpty()
            ? access->badge == badge.code
            : access->roles != "0"_L1 && Pers::IsPassword(txtPassword->text(), access->password);
    if (!isRight)
        return WrongPassword(access->id);
    m_wrongLogins = {};
    isApproval() ? approve(access->id) : enter(access->id);
}

// The screen comes back first: what follows from an answer may have something to ask or to show.
void LoginWindow::approve(const QString &person) {
    auto *screen = dynamic_cast<TaskScreen *>(m_returnTo.data());
    CloseOrQuit(false);
    if (screen)
        screen->RowsChange(person, true, m_approval.when, m_approval.newDueDate, m_approval.status);
}

void LoginWindow::enter(const QString &person) {
    ShowStatus(VarnekLan::TranslateText(u"StartingUserSession"_s));
    if (!modGUI_Uti::StartUserSession(person, txtPassword->text(), sessionOptions()))
        return ShowStatus(unreadableText());
    txtPassword->setText({});
    the<frmMain>().ShowInit(this, screens().isConfigurationNeeded(), true);
    CloseOrQuit(false);
    if (std::exchange(m_options.showNewVersion, false))
        modGUI_Uti::ShowDiscoverNewVersion();
}

void LoginWindow::WrongPassword(const QString &person) {
    if (m_wrongLogins.add() > 0)
        WrongLogins::entry(person, program().device.CurrentDeviceId).Insert();
    countDown();
}

// The window goes on answering, but lets nobody log in meanwhile.
void LoginWindow::countDown() {
    if (m_wrongLogins.secondsLeft() > 0)
        m_countDown.start(1000, this);
    else
        m_countDown.stop();
    ShowStatus(m_wrongLogins.text());
}

void LoginWindow::timerEvent(QTimerEvent *event) {
    event->timerId() == m_countDown.timerId() ? countDown() : Window::timerEvent(event);
}
