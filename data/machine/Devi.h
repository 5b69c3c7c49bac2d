// Terminals (table Devi): how one works, and which areas and machines it shows.
#pragma once
#include "core/db/Record.h"

#include <functional>

struct Devi {
    QString Id;    // the terminal's name
    quint8 KI = 0; // not 0: works off-line on local copies
    quint8 Superv = 0;
    quint8 NoKeyb = 0;     // touch entry: 0 none, 1 own keypad, 2 the system's keyboard
    quint8 AdminExits = 0; // 1: only role 12 may close the program
    qint16 AutoLogOut = 0; // idle minutes, 0 never
    quint8 DefRatio = 0;   // indicator selected first
    quint8 HideHelp = 0;
    quint8 FDOW = 0;      // first day of the week, 0 Sunday
    quint8 LogDetail = 0; // 0 to 2
    quint8 DataType = 0;
    QString DataCust;
    quint8 Demo = 0;
    quint8 AllowMin = 0; // 1: minimises where it may not close
    quint8 Resize = 0;
    quint8 Login = 0; // 0 user and password, 1 operator identification
    QString Mac;
    QString Url;
    quint8 VisType = 0;    // view selected first
    qint32 ScrWait = 0;    // idle seconds to the screen saver, 0 never
    qint32 ScrPresent = 0; // seconds a page, 0 no presentation
    quint8 PreselectTeam = 0;
    quint8 Theme = 0;
    quint8 PeriodToShow = 0; // 0 current, 1 shift, 2 and up the configured periods

    // No columns.
    QString Lines;      // comma list of areas
    QString Processes;  // comma list of machines
    QList<int> RetaSet; // dashboards that LoadReta found

    static constexpr const char *table = "Devi";
    static constexpr auto columns() {
        return record::columns<Devi>({{"Id", &Devi::Id},
                                      {"KI", &Devi::KI},
                                      {"Superv", &Devi::Superv},
                                      {"NoKeyb", &Devi::NoKeyb},
                                      {"AdminExits", &Devi::AdminExits},
                                      {"AutoLogOut", &Devi::AutoLogOut},
                                      {"DefRatio", &Devi::DefRatio},
                                      {"HideHelp", &Devi::HideHelp},
                                      {"FDOW", &Devi::FDOW},
                                      {"LogDetail", &Devi::LogDetail},
                                      {"DataType", &Devi::DataType},
                                      {"DataCust", &Devi::DataCust},
                                      {"Demo", &Devi::Demo},
                                      {"AllowMin", &Devi::AllowMin},
                                      {"Resize", &Devi::Resize},
                                      {"Login", &Devi::Login},
                                      {"MAC", &Devi::Mac},
                                      {"URL", &Devi::Url, nullptr, ColumnKind::Address},
                                      {"VisType", &Devi::VisType},
                                      {"ScrWait", &Devi::ScrWait},
                                      {"ScrPresent", &Devi::ScrPresent},
                                      {"PreselectTeam", &Devi::PreselectTeam},
                                      {"Theme", &Devi::Theme},
                                      {"PeriodToShow", &Devi::PeriodToShow}});
    }
    static QString Properties(); // headings of the rows of Load

    static QStringList LoadId();
    // The name that a terminal has got in place of one that is gone; empty when none has.
    static QString NewName(const QString &former);
    static QStringList Load();
    bool GetRecord(const QString &id);

    // Reads the list of terminals into program().device and this terminal's row into CurrentDevice().
    static void DevicesUpdate();
    // Does that terminal work on local copies, as far as these know? Then it can start without a server.
    static bool WorksOffline(const QString &device);
    // For a terminal without a row of its own.
    void SetDefaults();

    // Empty lists stand for all that the current person may see.
    bool Insert(const QString &lines, const QString &machines, QString *error = nullptr) const;
    // To be told with each name that a terminal gets, so that who was away then finds it (NewName). A new one
    // has no former name.
    static bool NoteName(const QString &given, const QString &former, QString *error = nullptr);
    // With its assignments; when it is refused everything stays.
    static bool Delete(const QString &id);

    // The dashboards shown on a terminal, for a machine and a person where given.
    bool LoadReta(const QString &device, const QString &machine, const QString &person);
};

// The settings of this terminal. DevicesUpdate replaces the object: keep no pointer to it.
const Devi &CurrentDevice();
// Also fills program().device.
void SetCurrentDevice(const Devi &device);

// Closes the message window, if it is open, when the terminal works online. The windows put theirs in.
extern std::function<void()> hideMessageWindow;
