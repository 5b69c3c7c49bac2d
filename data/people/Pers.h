// Persons (table Pers): who may log on, what they may see and do, and who answers for what.
#pragma once
#include "core/db/Record.h"

struct Pers {
    // Bits of Roles that the program asks for. PeLi adds roles in single areas.
    enum Role {
        IdentifiesAtTerminals = 0,
        RecordsProduction = 1,
        RecordsTimeUsages = 2,
        SeesConsumption = 3,
        Inspects = 4,
        SeesMeasures = 5,
        ReadsRegister = 6,
        WorksOutsideShift = 7,
        ExceedsOperatorLimit = 8, // after a question; and assigns persons to machines
        ApprovesInspections = 9,  // and answers those that nobody else may answer any more
        ExceedsTarget = 10,       // also corrects what machines count
        Supervisor = 11,
        Administrator = 12,
        QualitySupervisor = 13,
        SpcResponsible = 14,
        ConfiguresSpc = 15,
        SchedulesAreas = 16, // beside their own: also given for single areas
        RecordsScrap = 17,   // and rework
        CorrectsProductionOfOthers = 18,
        OpensReports = 19,
        MovesOrders = 20, // to another machine
        WorksOnSeveralMachines = 21,
        ReplacesOperators = 22, // where no more may be in
        EndsOrders = 23,
        CancelsOrders = 24,
        PausesOrders = 25,
        ChangesProduct = 26,
        EditsProduction = 27,
        ConfiguresConsumption = 28,
        SeesAllConsumptionCost = 29,
        HasCentralAccount = 30,
        SuperAdministrator = 32, // sees all machines and areas
        PrefinishesOrders = 33,
        SeesOrders = 34,
        SeesInputs = 35,
        SeesOutputs = 36,
        ChangesInputs = 37,
        ChangesOutputs = 38,
        EntersProductionTime = 40,
    };

    QString Id;
    qint64 Roles = 0; // bits 0 to 41
    QString Pass;     // digest
    QString Lang;     // two letters
    QString Email01;
    QString Email02;
    quint8 Tooltips = 0;
    float Y0 = 0; // own yellow and green limit
    float G0 = 0;
    QString Name;
    QString LastName;
    QString Code;
    QString Id_Proc; // own machine; empty: none
    QString Expire;  // stamp; empty: never
    qint32 AlertsWeekDays = 0;
    quint8 AlertsType = 0;
    QString AlertsAt;
    QString AlertsSent; // stamp
    QString SSO;        // digest of the operating system's account; empty: none
    float MaxUnits = 0; // 1 = 100 %
    QString DecimalSymbol;
    qint64 ScheduleFields = 0; // columns of the schedule
    quint8 OrderScheFields = 0;
    quint8 Notify = 0; // of changes in the schedule
    QString ResetPass; // only sent, never read back
    QString Free1;
    QString Free2;
    quint8 ScheduleAtStart = 0;
    float MaxTime = 0;

    // No columns.
    QString Lines;             // comma list of areas
    QString Processes;         // comma list of machines
    QString Fields_Production; // user-defined fields, joined by "|"
    QString Fields_Autocontrol;
    QStringList LineSet; // areas as Line::ToStr writes them; only of who is logged on

    static constexpr const char *table = "Pers";
    static constexpr auto columns() {
        return record::columns<Pers>({{"Id", &Pers::Id},
                                      {"Roles", &Pers::Roles},
                                      {"Pass", &Pers::Pass},
                                      {"Lang", &Pers::Lang},
                                      {"Email01", &Pers::Email01},
                                      {"Email02", &Pers::Email02},
                                      {"Tooltips", &Pers::Tooltips},
                                      {"Y0", &Pers::Y0},
                                      {"G0", &Pers::G0},
                                      {"Name", &Pers::Name},
                                      {"LastName", &Pers::LastName},
                                      {"Code", &Pers::Code},
                                      {"Id_Proc", &Pers::Id_Proc},
                                      {"Expire", &Pers::Expire},
                                      {"AlertsWeekDays", &Pers::AlertsWeekDays},
                                      {"AlertsType", &Pers::AlertsType},
                                      {"AlertsAt", &Pers::AlertsAt},
                                      {"AlertsSent", &Pers::AlertsSent},
                                      {"SSO", &Pers::SSO},
                                      {"MaxUnits", &Pers::MaxUnits},
                                      {"DecimalSymbol", &Pers::DecimalSymbol},
                                      {"ScheduleFields", &Pers::ScheduleFields},
                                      {"OrderScheFields", &Pers::OrderScheFields},
                                      {"Notify", &Pers::Notify},
                                      {"ResetPass", &Pers::ResetPass},
                                      {"Free1", &Pers::Free1},
                                      {"Free2", &Pers::Free2},
                                      {"ScheduleAtStart", &Pers::ScheduleAtStart},
                                      {"MaxTime", &Pers::MaxTime}});
    }
    static QString Properties(); // headings of the rows of Load
    static QString Fields();     // their columns; empty where there is none

    QString PublicName() const; // name and last name, else the id
    QStringList ProcessesArray() const;
    QStringList AreasArray() const;
    bool IsActive() const; // has not expired
    bool HasRole(int role) const;
    bool IsAdmin() const { return HasRole(Administrator); }
    // Also a person who belongs to no machine.
    bool CanSeeAllResources() const;

    // --- Any person, whoever asks (Pers.cpp)
    bool LoadById(const QString &id);
    static void LoadRolesById(const QString &id, qint64 &roles); // stay as they are without such a person
    static QString LoadPersIdByProcess(const QString &machine);
    static QStringList LoadEmailById(const QStringList &ids); // the ids of those who have an address

    // --- Persons whom this one may see: usually CurrentPerson().LoadId() (Pers_lists.cpp)
    QStringList Load(const QString &id = {}, const QString &fields = {}) const;
    QStringList LoadId() const;
    void LoadIdCode(QStringList &ids, QStringList &codes) const;
    QStringList LoadId_ByRole(int role) const;
    QStringList LoadId_NameAndLastName(bool onlyActive = false) const; // id-name last name
    void AddNameAndLastNameToList(QStringList &ids) const;             // turns ids into the same texts
    QStringList CheckUserProcessRelation(const QString &machine) const;
    bool Available() const; // is there anybody?
    bool Id_Proc_Associated(const QString &machine, const QString &personsMachine) const;
    QString Id_TU_Default_Based_On_Pers_Id_Proc(const QString &machine, const QString &personsMachine) const;

    // --- Log-on (Pers_rights.cpp). These look at everybody: nobody's rights hide the next person.
    static QString SSOLogin(); // who belongs to the account that runs the program; empty: nobody
    struct Candidate {
        QString id;
        QString code;
        QString pass;
    };
    // Who may identify in one of the areas. Super administrators are offered even when they have expired: the
    // log-on must look at that.
    static QList<Candidate> LoadByLines(const QStringList &lines, bool addSuperAdmins);
    static QList<Candidate> LoadIdPass();
    // Does it open what is protected by the stored digest? Nobody has an empty one.
    static bool IsPassword(const QString &typed, const QString &digest);
    QString SPCGetResp() const; // empty: nobody

    // --- Duties (Pers_rights.cpp)
    static bool CheckIfUserMustBeIn(const QString &machine, const QString &person, qint64 roles);
    // Is there anybody but the person who changed something?
    static bool ResponsibleValidated(const QString &modifier, QStringList &candidates);
    // Who must validate a change on a machine or in an area.
    static bool ResponsiblesActive(const QString &machine, const QString &line, const QString &modifier,
                                   int role, QStringList &persons);

    // --- Changes (Pers_changes.cpp)
    // A change takes over only texts that are not empty and numbers that are not 0; ScheduleAtStart and
    // MaxTime always.
    void FillRecord(const Pers &values, bool isNew);
    // With areas and machines, as comma lists. The password is for the central account of administrators.
    bool Insert(const QString &lines, const QString &processes, const QString &plainPassword, bool replace,
                QString *error = nullptr) const;
    bool UpdateRecord(QString *error = nullptr) const;
    // Adds the condition to assignments of columns.
    static bool Update(const QString &id, ChangeRecord assignments, QString *error = nullptr);
    static bool UpdatePassOnLine(const QString &id, const QString &digest, QString *error = nullptr);
    static bool UpdatePassOnLineWithNewConnection(odbc::Connection &connection, const QString &id,
                                                  const QString &digest, QString *error = nullptr);
    // Of an administrator who has changed it.
    bool TellCentralPassword(const QString &plainPassword) const;
    static bool Delete(const QString &id, QString *error = nullptr); // with all that belongs to the person
};

// Who is logged on; an empty Id means nobody. It is read once at the log-on: VarnekUti::ChangeSessionPerson
// replaces the object.
const Pers &CurrentPerson();
// Also fills program().person.
void SetCurrentPerson(const Pers &person);
