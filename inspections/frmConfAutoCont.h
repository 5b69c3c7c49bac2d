// Control tasks: what operators check on which machines, when it is launched, and what follows from the
// answer.
#pragma once
#include "config/ConfigurationOf.h"
#include "data/machine/Tius.h"
#include "data/quality/Caut.h"
#include "platform/ui/Dialogs.h"

// A task as people define it, once for all machines that have it. The database has a record for each of them:
// their ids are RealId, and joined by commas Id.
struct TaskDefinition : Renamable<Caut> {
    QString Code;      // what its users call it; the same on all machines
    QString pictureOf; // a new task has the picture of this record

    void setMachines(const QStringList &machines);
    TaskDefinition on(const QString &id) const; // its record there
    QStringList storedIds() const { return storedId.split(u',', Qt::SkipEmptyParts); }
    // Which record one on another machine, or with another code, follows from; empty: it is new.
    QString originOf(const QString &id) const;
};

class frmConfAutoCont : public ConfigurationOf<TaskDefinition> {
    Q_OBJECT
public:
    frmConfAutoCont();
    // Without tasks: the user says of which machines.
    void ShowIt(ui::Form *returnTo = nullptr);

protected:
    QList<TaskDefinition> readAll() override;
    TaskDefinition newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    void showNextStep() override;
    void choose(int row, Step step) override;
    int placeOf(const TaskDefinition &typed, int former) const override;
    bool mayStore(TaskDefinition &typed, const TaskDefinition *former) const override;
    QHash<QString, QStringList> needs(const TaskDefinition &task) const override;
    bool isInTable(const QString &) const override { return false; } // mayStore has asked for each machine
    void modifyRecord() override;
    void deleteRecord() override;

    // --- Storing (frmConfAutoCont_store.cpp)
    bool isOneRow() const override { return false; }
    bool isSame(const TaskDefinition &one, const TaskDefinition &other) const override;
    bool settleWithOthers() override;
    bool storeRecords(QString &reason) override;
    bool store(const Changes &changes, QString &reason) override;

private:
    enum Page { FirstPage, SecondPage };
    void describe();
    void bindEntries();
    void connectEntries();
    void fillLists();
    void showPage(Page page) const;

    // --- Machines, products and time usages have no boxes: buttons show what was chosen
    void setMachines(const QStringList &machines);
    void showChoices();
    bool differsFromShown() const; // but for the machines, which are what Search asks for, too
    void showPeriod();
    void eventChosen();
    void colorTimeUsages() const;
    void search();

    // --- What is wrong with an entry (frmConfAutoCont_checks.cpp)
    bool complete(TaskDefinition &typed) const; // with what isn't bound to a box
    bool checkDescriptions(const TaskDefinition &typed) const;
    bool checkLaunchRules(const TaskDefinition &typed) const;
    bool mayDrop(const TaskDefinition &task, const QStringList &machines) const;
    bool mayUseCode(const TaskDefinition &typed, const TaskDefinition *former) const;
    bool refuseOn(Page page, ui::Widget *entry, const QString &message) const;

    // --- Choices, and more about the chosen task (frmConfAutoCont_links.cpp)
    void connectLinks();
    void chooseMachines();
    void chooseProducts();
    void chooseTimeUsages();
    const TaskDefinition *taskToOpen(); // stored; nullptr: there is none, and the user knows
    void launch();
    bool launchOn(const QString &machine, const TaskDefinition &task, const QString &due) const;

    QList<Change> recordChanges() const; // of those that are stored and stay
    TaskDefinition withChangesOfOthers(TaskDefinition task, const QString &origin) const;
    bool updateRecord(Change change, const QHash<QString, TaskDefinition> &present, QString &reason);

    // --- On both pages
    ui::Label *lblMachine = nullptr;
    TarskButton *cmdMach = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::CheckBox *chkGroup = nullptr;
    ui::Label *lblCode = nullptr;
    ui::TextBox *txtId = nullptr;
    TarskButton *cmdMore1 = nullptr;

    // --- First page: what, for whom, and what follows
    ui::CheckBox *chkActive = nullptr;
    ui::CheckBox *chkPrior = nullptr;
    ui::Label *lblTask = nullptr;
    ui::ComboBox *cmbLang = nullptr;
    ui::TextBox *txtDesc = nullptr;
    ui::Label *lblTType = nullptr;
    ui::ComboBox *cmbTType = nullptr;
    ui::Label *lblTeam = nullptr;
    ui::ComboBox *cmbTeam = nullptr;
    ui::Label *lblProd = nullptr;
    TarskButton *cmdResults = nullptr;
    ui::Label *lblOk = nullptr;
    ui::Label *lblError = nullptr;
    ui::ControlArray<ui::ComboBox> cmbId_TU_TS; // 0 after "done", 1 after "not OK"
    ui::Label *lblSchedule = nullptr;
    ui::TextBox *txtScheDate = nullptr;
    ui::TextBox *txtScheTime = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::ComboBox *cmbURL = nullptr;

    // --- Second page: when it is launched
    ui::Label *lblEvQ = nullptr;
    ui::TextBox *txtEvQ = nullptr;
    ui::Label *lblCalc = nullptr; // the unit of a single machine
    ui::Label *lblEvM = nullptr;
    ui::TextBox *txtEvM = nullptr;
    ui::Label *lblProdM = nullptr;
    ui::TextBox *txtEvProdM = nullptr;
    ui::Label *lblEvProdM2 = nullptr;
    ui::Label *lblEvMinProdM = nullptr;
    ui::TextBox *txtEvMinProdM = nullptr;
    ui::Label *lblMin = nullptr;
    ui::Label *lblBToler = nullptr;
    ui::TextBox *txtBToler = nullptr;
    ui::Label *lblAToler = nullptr;
    ui::TextBox *txtAToler = nullptr;
    ui::Label *lblPct = nullptr;
    ui::Label *lblPeriod = nullptr;
    ui::ComboBox *cmbPeriod = nullptr; // tells how often that is
    ui::Label *lblEvent0 = nullptr;
    ui::ComboBox *cmbEvent0 = nullptr;
    ui::Label *lblId_TU_St = nullptr;
    TarskButton *cmdId_TU_St = nullptr;
    ui::TextBox *txtFieldVar = nullptr;
    ui::ControlArray<ui::CheckBox> chkWdays; // from Sunday
    ui::Label *lblComment = nullptr;
    ui::TextBox *txtComment = nullptr;
    ui::ControlArray<ui::CheckBox> chkProc; // 0 and 1 on the second page, 2 and 3 on the first

    // --- More about the chosen task
    TarskButton *cmdFields = nullptr;
    TarskButton *cmdResps = nullptr;
    TarskButton *cmdExcep = nullptr;
    TarskButton *cmdGraphic = nullptr;
    TarskButton *cmdAudit = nullptr;
    TarskButton *cmdCreate = nullptr;
    ui::FileDialog *cdi1 = nullptr;

    QList<ui::Widget *> m_pages[2];
    QList<Tius> m_timeUsages;    // without titles
    Descriptions m_descriptions; // of the task in the entries, in all languages
    QStringList m_searched;      // machines of the tasks in the list
    QStringList m_machines;
    QStringList m_products;
    QStringList m_launchStates;
    float m_rate = 0; // pieces a second on the first machine

    // Records that somebody else has changed or deleted meanwhile: does what was typed here count?
    QHash<QString, bool> m_settled;
};
