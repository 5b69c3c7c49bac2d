// Who works where: persons and the machines or areas that they are clocked in on, now or planned. For an
// inspection task it chooses who answers for it.
#pragma once
#include "core/db/ScreenReader.h"
#include "core/ui/CardBox.h"
#include "core/ui/Window.h"
#include "data/people/crewChange.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"

class frmAssignPers : public Window {
    Q_OBJECT
public:
    frmAssignPers();
    // The main window, the plan and the search open it from now on. Once at the start of the program.
    static void plugIn();

    struct Opening {
        enum Purpose { ClockIn, Planning, Responsibles };
        Purpose purpose = ClockIn;
        QString area;
        QString machine; // a comma list: none of them is chosen
        QString from;    // stamps; empty: now
        QString to;
        QStringList tasks; // "machine-task": whose responsible persons these are
    };
    void ShowIt(ui::Form *returnTo, const Opening &opening);

protected:
    void closeBoxPressed() override { close(); }

private:
    enum View { ByProcess, ByPerson };
    enum Management { Processes, Areas };

    // --- Opening (frmAssignPers.cpp)
    void describe();
    void connectControls();
    void connectMoment();
    void fillLists();
    void readAreas();
    void choosePlaces();
    void choosePersons();
    void enableByRoles();
    void close();
    bool isOfTask() const { return m_opening.purpose == Opening::Responsibles; }

    // --- What is shown (frmAssignPers_views.cpp)
    void SetView(View view);
    void SetManagement(Management management);
    void showControls();
    void EnableDisableOperation();
    bool mayMove() const; // a plan that was only ticked is there to be seen
    void UpdateForm();
    void readAssigned();
    void MyLoadPersons();
    void LoadProcesses();
    void LoadTeams();
    void showAssigned();
    void showTicks();
    void readBoard();
    QStringList concerned(const QHash<QString, QStringList> &present) const;
    void showBoard();
    CardBox *board() const;     // where one is chosen
    CardBox *available() const; // what can be put there
    CardBox *assigned() const;  // what is there

    // --- Changes (frmAssignPers_changes.cpp)
    void chosen(CardBox *box, QString &known);
    void planTicked();
    void momentTyped();
    QString moment() const; // stamp
    void setMoment();
    QString typedMoment() const; // stamp; empty while it is not complete
    QString typedEnd() const;    // of what is planned
    bool CheckInputs(bool needShare);
    bool datesAgree();
    bool checkEnd(const QString &begin);
    bool CheckAreaAssignable(const QString &person, const QString &area) const;
    bool mayHaveSeveral(const QString &person) const;
    bool goesElsewhere(const QString &place) const;
    void insert();
    void remove();
    void setPending(bool on);
    bool isPending() const;
    bool AskSavePending();
    bool SaveChanges();
    bool saveCrews(QString &error);
    bool SaveTaskResponsibles(QString &error);

    ui::Label *lblTitle = nullptr;
    // Pages: the chosen one of each pair is outlined.
    TarskButton *lblByProcess = nullptr;
    TarskButton *lblByPerson = nullptr;
    TarskButton *lblProcMng = nullptr;
    TarskButton *lblAreaMng = nullptr;
    // Who or what can be put there
    ui::Label *lblTeam = nullptr;
    ui::Label *lblGroupFilter = nullptr;
    ui::ComboBox *cmbTeam = nullptr;
    ui::ComboBox *cmbAreaFilter = nullptr;
    ui::Label *lblFilter = nullptr;
    ui::TextBox *txtFilter = nullptr;
    ui::Label *lblOrigin = nullptr;
    CardBox *lstPersonnel = nullptr;
    CardBox *lstProcesses = nullptr;
    CardBox *lstAreas = nullptr;
    // From when on
    ui::ControlArray<ui::Label> lblDateTime; // 0 from, 1 to
    ui::TextBox *txtDate = nullptr;
    ui::TextBox *txtTime = nullptr;
    ui::CheckBox *chkPlan = nullptr;
    ui::TextBox *txtDueDate = nullptr;
    ui::TextBox *txtDueTime = nullptr;
    // Where: one of these is chosen
    ui::Label *lblId = nullptr;
    CardBox *cmbProcess = nullptr;
    CardBox *cmbArea = nullptr;
    CardBox *cmbPerson = nullptr;
    ui::TextBox *txtId_Mach = nullptr;
    // Who or what is there
    ui::Label *lblDestination = nullptr;
    CardBox *lstAssigned = nullptr;
    CardBox *lstAssignedAreas = nullptr;
    // Commands
    TarskButton *cmdClose = nullptr;
    ui::TextBox *txtInOutPct = nullptr;
    ui::Label *lblInOutPercent = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdDelete = nullptr;
    ui::Label *lblTeamAssigned = nullptr;
    ui::ComboBox *cmbId_TeamAssigned = nullptr;
    TarskButton *cmdApply = nullptr;
    TarskButton *cmdAccept = nullptr;

    Opening m_opening;
    View m_view = ByProcess;
    View m_chosenView = ByProcess; // by who may choose; others see their own places
    Management m_management = Processes;
    bool BolUpdating = false; // the program writes into the entries

    // --- What the person may see
    QStringList m_teams;                           // rows of Team::Load, by their places in cmbTeam from 1
    QStringList m_persons;                         // "id-name"
    QHash<QString, QString> m_names;               // of all of them
    QHash<QString, QStringList> m_machinesOf;      // of persons: where they may work
    QStringList m_machines;                        // ids
    QHash<QString, QStringList> m_machinesOfAreas; // ids
    QHash<QString, QStringList> m_present;         // by machine: who is there

    // --- What the lists were read for. A save is for the same.
    struct Subject {
        View view = ByProcess;
        Management management = Processes;
        QString id;           // machine, area or person
        QStringList machines; // one, or those of the area
        QString stamp;
        bool plan = false;
    };
    Subject m_subject;
    struct Entry {
        QString id;
        QString text; // "id-name"
        float share = 1;
        bool isMixed = false; // other shares on the machines of an area
        bool getsEnd = false; // put in now, perhaps again, until the end that is typed
        bool operator==(const Entry &) const = default;
    };
    QList<Entry> responsibles();
    QList<Entry> personsThere() const;
    QList<Entry> placesOfPerson() const;
    static QString shareText(const Entry &entry);
    static bool has(const QList<Entry> &entries, const QString &id);
    void changePlace(const QList<Entry> &placed, const QStringList &gone,
                     modMain::CrewChanges &changes) const;
    void changePerson(const QList<Entry> &placed, const QStringList &gone,
                      modMain::CrewChanges &changes) const;
    QList<Entry> m_stored;                      // as they were read
    QList<Entry> m_assigned;                    // as they are to be
    QHash<QString, QStringList> m_responsibles; // of each task, as they were read
    QString m_storedTeam;
    QHash<QString, QString> m_ownTeams; // by who comes: asked once while the window is open

    QString m_typedShare; // counts again when the entry that gave another one has gone

    // As they were accepted last.
    QString m_machine;
    QString m_area;
    QString m_person;
    QString m_stamp;
    bool m_isNow = true; // nobody has typed another moment
    QString m_user;
    ScreenReader m_reader;
};
