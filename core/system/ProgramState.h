// What the whole program knows: which company, which server, which terminal, who is logged on.
// Each struct has one owner that fills it; everybody else reads.
#pragma once
#include <QDateTime>
#include <QHash>
#include <QString>
#include <QStringList>

#include <memory>

// The company that is open and its servers. Owner: the start-up; the database access class changes the
// servers when it moves to the recovery server.
struct CompanyState {
    QString CurrentCompanyId;
    QString CurrentCompanyName;
    QString shownName() const { return CurrentCompanyName.isEmpty() ? CurrentCompanyId : CurrentCompanyName; }
    QString CurrentDBIP;
    int CurrentDBPort = 0;
    QString RecoveryServerIP;
    int RecoveryServerPort = 0;
    QString CurrentSrvIP;
    int CurrentSrvPort = 0;
    int CurrentWebPort = 0;
    QString CurrentSubdomain;
    QString CurrentDBSlaveIP;
    int CurrentDBSlavePort = 0;
    QString CurrentAPIHostClient;
    // "http://" and the host of the web server: the beginning of image addresses.
    QString WebServerUrl;
    // Name of the company's folder of record files; empty: the common one. Set before its options are read.
    QString LocalFolder;
};

// How to log in to database servers. Owner: the start-up, from the machine's settings.
struct DatabaseAccount {
    QString driver = QStringLiteral("MariaDB Unicode");
    // The server that has the central directory; the directory tells where each company's server is.
    QString host = QStringLiteral("127.0.0.1");
    int port = 10000;
    QString user;
    QString password;
    // Schema of the central directory; a company's schema is this name, "_" and its ten digits.
    QString directorySchema = QStringLiteral("tarskz9");
    // Where new versions of the program come from; empty: the host above.
    QString updateServer;
    // The company of a new terminal; empty: the user types it at the first log-in.
    QString company;
    // Where all this stands. It is read again for each connection, since the password may be a new one.
    QString file;
};

// The terminal that the program runs on. Owner: Devi.
struct DeviceState {
    QString CurrentDeviceId;
    QString Lines;     // comma list of area ids
    QString Processes; // comma list of machine ids
    int Theme = 0;
    int Resize = 0;
    bool HideHelp = false; // no help buttons on this terminal
    bool KI = false;       // keeps local copies of the tables and works without the server
    int LogDetail = 0;
    // All terminals, and which of them keep local copies.
    QStringList DeviceIdList;
    QList<quint8> DeviceKIList;
};

// The person who is logged on. Owner: Pers.
struct PersonState {
    QString Id; // empty: nobody
    QString Name;
    qint64 Roles = 0; // one bit a role
    QString Lines;
    QString Processes;
    QString Lang;
    bool Tooltips = false;
    // Both for the web API, and never in a log.
    QString SessionPassword; // as typed at the log-on
    QString SessionHash;
};

// This terminal's options (core/system/OptionState.h). They are copied with the program's state, but a new
// one concerns only who uses them.
struct OptionState;
class Options {
public:
    Options();
    Options(const Options &other);
    Options &operator=(const Options &other);
    ~Options();
    OptionState &operator*() const { return *m_all; }
    OptionState *operator->() const { return m_all.get(); }

private:
    std::unique_ptr<OptionState> m_all;
};

// One text of the program in the current language.
struct LanguageText {
    QString text;
    int style = 0; // buttons and icon when it is shown as a message box
};

// The language of the screen and its texts. Owner: VarnekLan.
struct LanguageState {
    QString CurrentLanguage = QStringLiteral("en"); // suffix of language files and description columns
    QHash<QString, LanguageText> texts;             // by upper-cased key; empty until a language file is read
    bool MessageBoxOpen = false;
};

// The way to the central station, and what the company sends on to its ERP system.
// All of it belongs to one company; ProgramState::enterCompany begins it anew for another one.
struct LinkState {
    QString companyId;
    // Owner: the link to the central station.
    bool connected = false;           // also shortly after the end: the station may only have started anew
    bool isHeard = false;             // the station gets at once what is sent now
    QDateTime lostAt;                 // at first the start of the program
    QDateTime lastOpened;             // kept for the next start: how long the clock may have gone wrong
    QDateTime erpSilentUntil;         // so is this: it kept people waiting, and is asked again then
    bool MainWindowShown = false;     // owner: the main window
    bool packetsWaiting = false;      // owner: the message sender
    QStringList incompleteCopies;     // tables whose local copies may lack something
    bool FullUpdateRequested = false; // what they lack; the answer has not come to its end
    // Owner: the handler of received messages.
    bool copiesOvertaken = false; // others' changes came behind those that wait here
    bool syncing = false;         // another terminal is sending its records
    bool UpdateReported = false;  // the user was told once
    int OeeRefreshMinutes = 5;    // after which the latest figures are asked for again; 0 never
    int EnviRefreshMinutes = 5;
    int MtbfRefreshMinutes = 5;
    // Options that the central station sends.
    int Integration = 0;
    QString IntegrationURL;
    bool ERPBlock = false;
    QString ERPBlockDateTime; // stamp
};

struct ProgramState {
    ProgramState(); // with the defaults of all options

    // Nothing that was learned of the company before may count for this one.
    void enterCompany(const QString &id);

    CompanyState company;
    DatabaseAccount account;
    DeviceState device;
    PersonState person;
    Options options;
    LanguageState language;
    LinkState link;
    bool isQuitting = false; // windows that close don't bring back the one before
};

ProgramState &program();
// Puts everything back to the state before start-up; tests call it between two cases.
void resetProgram();
