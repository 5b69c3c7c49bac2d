#include "console/frmLogin.h"

#include "console/company/newServer.h"
#include "console/installation.h"
#include "console/server/GetAdaptsInfo.h"
#include "console/server/NTServiceControl.h"
#include "console/server/serverLogins.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "core/ui/formSize.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/ui/Dialogs.h"

#include <QRegularExpression>
#include <QSettings>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace console {

namespace {

constexpr int longestCompanyId = 10;

QSettings rememberedValues() {
    return {paths::clientFolder() + u"/Console.ini"_s, QSettings::IniFormat};
}

// An installation folder that was made for one company ends with "_" and its ten digits.
QString companyOfFolder(const QString &folder) {
    static const QRegularExpression ending(u"._([0-9]{10})$"_s);
    return ending.match(folder).captured(1);
}

// In the words of who tries to log in; the server's own for what seldom happens.
QString reasonOf(const odbc::Error &error, const ServerSession &session) {
    const QString company = session.companyId();
    const auto text = [&]() -> QString {
        switch (error.native) {
        case 1045:
            return u"The server does not accept this user and password."_s;
        case 1044:
            return u"This user may not open a company %1, or there is none on this server."_s.arg(company);
        case 1049:
            return u"There is no company %1 on this server."_s.arg(company);
        case 2002:
        case 2003:
        case 2005:
            return u"There is no answer from a database server at %1:%2."_s.arg(
                session.account.host, QString::number(session.account.port));
        default:
            return error.text;
        }
    };
    return QString::number(error.native ? error.native : error.number) + u'-' + text();
}

} // namespace

frmLogin::frmLogin() : ConsoleWindow(u"frmLogin"_s) {
    using namespace layout;
    setBorderStyle(ui::BorderDialog);
    setCaption(u"Login to tarsk Z9 Server"_s);
    build(column({row({worded(label(lblName, "lblName"), u"tarsk Z9 Console"_s)
                           .letters(15, QFont::DemiBold)
                           .height(28),
                       worded(label(lblVersion, "lblVersion", 130), {}).letters(9).height(28)}),
                  space(4),
                  settings::rowsOf({settings::text("txtHost", "&Host:Port", "", "localhost"),
                                    settings::text("txtCompanyIdentifier", "&Company Id"),
                                    settings::text("txtUserName", "&User", "", "root"),
                                    settings::text("txtPassword", "&Password").secret()}),
                  worded(label(lblStatus, "lblStatus"), {}).height(38),
                  row({command(button(cmdCancel, "cmdCancel"), u"Cancel"_s, 90), space(),
                       command(button(cmdCreate, "cmdCreate"), u"Create"_s, 90),
                       command(button(cmdOK, "cmdOK"), u"Connect"_s, 120)})}),
          {420, 280}, 20);
    cmdOK->setDefault(true);
    setKeyPreview(true);
    txtHost = find<ui::TextBox>(u"txtHost"_s);
    txtCompanyIdentifier = find<ui::TextBox>(u"txtCompanyIdentifier"_s);
    txtUserName = find<ui::TextBox>(u"txtUserName"_s);
    txtPassword = find<ui::TextBox>(u"txtPassword"_s);
    txtCompanyIdentifier->setMaxLength(longestCompanyId);
    for (ui::TextBox *box : {txtHost, txtCompanyIdentifier, txtUserName, txtPassword})
        SelectTextOnFocus(box);
    connect(cmdOK, &TarskButton::clicked, this, &frmLogin::logIn);
    connect(cmdCreate, &TarskButton::clicked, this, &frmLogin::prepareServer);
    connect(cmdCancel, &TarskButton::clicked, this, [this] { unload(); });
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        const bool isOnButton = qobject_cast<TarskButton *>(focusWidget()) && focusWidget() != cmdOK;
        if (code == ui::KeyEscape)
            unload();
        else if (code == ui::KeyEnter && !isOnButton)
            logIn();
        else
            return;
        code = 0;
    });
    connect(this, &ui::Form::activated, txtPassword, [this] { txtPassword->setFocus(); });
    connect(this, &ui::Form::loaded, this, [this] {
        fillRemembered();
        lblVersion->setCaption(u"v"_s + modCommon::GetBuildText());
        modGUI_Uti::CenterFormOnScreen(this);
    });
}

void frmLogin::ShowStatus(const QString &text) {
    lblStatus->setCaption(text);
    lblStatus->setToolTipText(text);
    lblStatus->repaintNow();
}

// What the boxes begin with

void frmLogin::fillRemembered() {
    const QSettings values = rememberedValues();
    const auto remembered = [&](const QString &key) { return values.value(u"login/"_s + key).toString(); };
    if (const QString host = remembered(u"host"_s); !host.isEmpty())
        txtHost->setText(host);
    if (const QString port = remembered(u"port"_s); !port.isEmpty())
        txtHost->setText(txtHost->text() + u':' + port);
    const QString own = companyOfFolder(paths::programFolder());
    txtCompanyIdentifier->setText(own.isEmpty() ? remembered(u"companyIdentifier"_s) : own);
    if (const QString user = remembered(u"username"_s); !user.isEmpty())
        txtUserName->setText(user);
}

void frmLogin::remember(const ServerSession &session) {
    QSettings values = rememberedValues();
    values.beginGroup(u"login"_s);
    values.setValue(u"host"_s, session.account.host);
    values.setValue(u"port"_s, session.account.port);
    values.setValue(u"companyIdentifier"_s, session.companyId());
    values.setValue(u"username"_s, session.account.user);
}

void frmLogin::fill(const Entries &entries) {
    const auto take = [](ui::TextBox *box, const QString &text) {
        if (!text.isEmpty())
            box->setText(text);
    };
    take(txtHost, entries.server);
    take(txtCompanyIdentifier, entries.companyId);
    take(txtUserName, entries.user);
    take(txtPassword, entries.password);
}

// Logging in

frmLogin::Server frmLogin::SplitHostPort(const QString &text) {
    const QStringList parts = text.split(u':');
    return {parts[0].trimmed(), parts.size() > 1 ? parts[1].trimmed() : u"10000"_s};
}

// Services can do without it, so the log-in goes on.
void frmLogin::connectToApi(ServerSession &session) {
    const ServerAnswer answer = session.openApi();
    if (!answer.isDone())
        ui::messageBox(
            u"Could not connect to the tarsk API. Services will not be controlled remotely. Error: "_s +
                answer.reason(),
            ui::ExclamationIcon);
}

void frmLogin::logIn() {
    if (!cmdOK->enabled())
        return;
    const ui::WaitCursor waiting(this);
    ShowStatus(u"Connecting to server..."_s);
    const Server server = SplitHostPort(txtHost->text());
    const auto session = std::make_shared<ServerSession>();
    session->account = program().account; // driver and schema of this installation
    session->account.host = server.host;
    session->account.port = server.port.toInt();
    session->account.user = txtUserName->text();
    session->account.password = txtPassword->text();
    session->company.CurrentCompanyId = txtCompanyIdentifier->text().trimmed();
    session->company.CurrentDBIP = server.host;
    session->company.CurrentDBPort = session->account.port;
    if (session->companyId().isEmpty())
        return tellFailure(u"Please type the company's identifier."_s);
    try {
        const bool isElsewhere = server.host != "localhost"_L1 && !GetAdaptsInfo::IsLocalAddress(server.host);
        if (isElsewhere || IsHostedServer(identity::computerName()))
            connectToApi(*session);
    } catch (const RunTimeError &error) {
        return tellFailure(QString::fromUtf8(error.what()));
    }
    if (const odbc::Error error = session->open()) {
        session->closeApi();
        return tellFailure(reasonOf(error, *session));
    }
    ShowStatus(u"Connected to server version "_s + session->version);
    remember(*session);
    ShowStatus(u"Loading server console..."_s);
    emit connected(session);
    unload();
}

// Who guesses passwords has to wait longer each time.
void frmLogin::tellFailure(const QString &reason) {
    constexpr int mostFailures = 25;
    constexpr int pause = 250; // milliseconds
    ShowStatus(u"Could not connect: "_s + reason);
    txtPassword->setFocus();
    txtPassword->setSelStart(0);
    txtPassword->setSelLength(int(txtPassword->text().size()));
    m_failures = std::min(m_failures + 1, mostFailures);
    cmdOK->setEnabled(false);
    QTimer::singleShot(m_failures * pause, cmdOK, [this] { cmdOK->setEnabled(true); });
}

// A server for its first company

// The administrator registers the company itself on a page of the web server, or from the command line.
void frmLogin::prepareServer() {
    const ui::WaitCursor waiting(this);
    ShowStatus(u"Preparing creation of a new company..."_s);
    const Server typed = SplitHostPort(txtHost->text());
    const ServerLogin login{typed.host.toLower() == "localhost"_L1 ? u"127.0.0.1"_s : typed.host,
                            typed.port.toInt(), txtUserName->text(), txtPassword->text()};
    if (login.user.isEmpty() || login.host.isEmpty() || login.port == 0 || login.password.isEmpty())
        return ShowStatus(u"The following data is required: host, port, user and password"_s);
    QString failing = u"Error: "_s;
    try {
        ServerConnection server(login);
        ShowStatus(u"Connected to server"_s);
        failing = u"Unable to create multi-company database. "_s;
        CreateMultiCompanyDatabase(server, {login.host, login.port});
        failing = u"Unable to grant permissions. "_s;
        GrantPermissions(server);
        failing = u"Error: "_s;
        if (!modCentralWin::WriteWizardServerLogin(login))
            throw RunTimeError(RunTimeError::PathAccess, u"tarskZ9Wizard.ini can't be written"_s);
        if (openRegistration(login.host))
            ShowStatus(u"Company creation web page launched"_s);
        else
            ShowStatus(u"The server is ready. This makes a company there: tarskZ9_Console --new-company "
                       "\"NAME\""_s);
    } catch (const RunTimeError &error) {
        ShowStatus(failing + QString::fromUtf8(error.what()));
    }
}

// False: no web server is installed there.
bool frmLogin::openRegistration(const QString &host) {
    const QString service = QLatin1StringView(managedServices[WebServer].name);
    const int state = NTServiceControl::ServiceState(host, service);
    if (state == NTServiceControl::StateUnknown)
        return false;
    if (state == NTServiceControl::Stopped) {
        if (const int code = NTServiceControl::ServiceStart(host, service))
            throw RunTimeError(code, NTServiceControl::ServiceErrorText(code));
    }
    const QString page = u"http://%1/tarskZ9/wiz/register.php?lang=en"_s.arg(host);
    if (!process::openDocument(page))
        throw RunTimeError(RunTimeError::PathAccess, u"%1 can't be opened"_s.arg(page));
    return true;
}

} // namespace console
