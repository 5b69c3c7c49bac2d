// Machines: what they count and how fast, who answers for them, what is asked at them. The entries have two
// pages; the foot of each leads to what is linked with the chosen machine.
#pragma once
#include "config/ConfigurationOf.h"
#include "config/TargetBoxes.h"
#include "core/ui/pictures.h"
#include "data/area/assignments.h"
#include "data/machine/Mach.h"

struct ConfiguredMachine : Renamable<Mach> {
    qint16 storedOrder = 0; // where the database has it in the lists
    QString copyOf;         // the stored machine that a new one was entered after
    QString newPicture;     // the file that was chosen here; it goes to the web server with "Accept"
};

class frmConfMachines : public ConfigurationOf<ConfiguredMachine> {
    Q_OBJECT
public:
    frmConfMachines();

protected:
    using Machine = ConfiguredMachine;
    QList<Machine> readAll() override;
    Machine newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool isSame(const Machine &former, const Machine &now) const override;
    bool mayStore(Machine &typed, const Machine *former) const override;
    QHash<QString, QStringList> needs(const Machine &machine) const override;
    void deleteRecord() override;
    void choose(int row, Step step) override;
    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;
    bool insert(const Machine &added, QString *reason) override;
    bool remove(const Machine &gone, QString *reason) override;

private:
    enum Page { FirstPage, SecondPage };
    // Of Mach::Man, what people choose; the others belong to the monitor.
    static constexpr int countingBits = 7;
    void describe();
    void bindEntries();
    void connectEntries();
    void connectLinks();
    void fillChoices();
    bool isPageShown(Page page) const { return (cmdMore1->icon() == IC_Move_Last) == (page == FirstPage); }
    void showPage(Page page) const;
    void applyTolerance();
    void keepPlacesAmongOthers();

    // --- What is wrong with an entry, and what still needs a machine (frmConfMachines_checks.cpp)
    bool checkTexts(Machine &typed) const;
    bool checkCycle(const Machine &typed) const;
    bool checkTargets() const;
    bool checkNextMachines(Machine &typed) const;
    QString referencesTo(const Machine &machine) const;   // throws when nobody knows
    bool CheckMachineInUse(const Machine &machine) const; // and the user is told
    bool tellRecorded(const Machine &machine) const;

    // --- What is linked with the chosen machine (frmConfMachines_links.cpp)
    void saveAssignment(modMain::AssignedTo kind, const modMain::Choice &holders);
    void choosePersons();
    void chooseDevices();
    void chooseAreas();
    void chooseScheduleFields();
    void openFields();
    void createDashboard();
    void selectLinkOrPicture();
    bool sendPictures();

    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::TextBox *txtDescription = nullptr;
    ui::Label *lblCalculation = nullptr;
    ui::ComboBox *cmbCalculation = nullptr;
    ui::Label *lblUnits = nullptr;
    ui::ComboBox *cmbUnits = nullptr;
    TarskButton *cmdMore1 = nullptr;
    ui::Label *lblMachNext = nullptr;
    ui::TextBox *txtMachNext = nullptr;
    ui::Label *lblResps = nullptr;
    ui::TextBox *txtResps = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *cmdCons = nullptr;
    TarskButton *cmdCons2 = nullptr;
    ui::Label *lblCycleT = nullptr;
    ui::TextBox *txtCycleT = nullptr;
    ui::Label *lblCycleQ = nullptr;
    ui::TextBox *txtCycleQ = nullptr;
    ui::Label *lblCycleOT = nullptr;
    ui::TextBox *txtCycleOT = nullptr;
    ui::Label *lblMaxCycleT = nullptr;
    ui::TextBox *txtMaxCycleT = nullptr;
    ui::Label *lblNPCAuto = nullptr;
    ui::TextBox *txtNPCAuto = nullptr;
    ui::Label *lblTrace = nullptr;
    ui::ComboBox *cmbTrace = nullptr;
    ui::Label *lblMinOpers = nullptr;
    ui::TextBox *txtMinOpers = nullptr;
    ui::Label *lblOpers = nullptr;
    ui::TextBox *txtOperators = nullptr;
    ui::Label *lblStShort = nullptr;
    ui::TextBox *txtStShort = nullptr;
    ui::Label *lblPrShort = nullptr;
    ui::TextBox *txtPrShort = nullptr;

    // --- First page
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    ui::Label *lblNotifyRatios = nullptr;
    ui::ComboBox *cmbNotifyRatios = nullptr;
    ui::Label *lblExOrDef = nullptr;
    ui::TextBox *txtExOrDef = nullptr;
    ui::Label *lblPercent = nullptr;
    ui::Label *lblMonitor = nullptr;
    ui::ComboBox *cmbMan = nullptr;
    ui::Label *lblAllowConf = nullptr;
    ui::ComboBox *cmbAllowConf = nullptr;
    ui::Label *lblLockRec = nullptr;
    ui::TextBox *txtLockRec = nullptr;
    ui::Label *lblMinutes = nullptr;
    ui::Label *lblMicro = nullptr;
    ui::ComboBox *cmbStTU = nullptr;
    TarskButton *cmdFields = nullptr;

    // --- Second page
    ui::Label *lblImage = nullptr;
    ui::TextBox *txtImg = nullptr;
    ui::ControlArray<ui::CheckBox> chkProcessType;
    ui::Label *lblRequireNotify = nullptr;
    ui::ComboBox *cmbRequireNotify = nullptr;
    ui::CheckBox *chkGenPStart = nullptr;
    ui::CheckBox *chkInterIgn = nullptr;
    ui::CheckBox *chkLimProdToSche = nullptr;
    ui::Label *lblOperationTime = nullptr;
    ui::TextBox *txtOperationTime = nullptr;
    ui::Label *lblOperationTime_Unit = nullptr;
    TarskButton *cmdAssignArea = nullptr;
    TarskButton *cmdPers = nullptr;
    TarskButton *cmdDevi = nullptr;
    TarskButton *cmdFieldsSchedule = nullptr;
    TarskButton *cmdDashboardCreate = nullptr;

    ui::FileDialog *cdi1 = nullptr;
    QList<ui::Widget *> m_pages[2];
    // Of the machine in the entries, without one of their own.
    TargetBoxes m_targets;
    QString m_wbs;
    qint64 m_scheduleFields = 0;
    QString m_pictureFolder;
    QString m_newPicture; // chosen for the machine in the entries
};
