// What a machine consumed in a shift: whether it was too much, since when and why. Left stand the issues,
// which get their cause with one press and a choice, right the entries.
#pragma once
#include "core/ui/Chosen.h"
#include "data/consumption/ConsType.h"
#include "data/consumption/consumptionLimits.h"
#include "data/record/consumptionChange.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"
#include "production/RecordingWindow.h"

class frmTimeCons : public RecordingWindow {
    Q_OBJECT
public:
    frmTimeCons();
    static void plugIn(); // once at the start of the program

    bool ShowIt(const ShowRequest &request) override;

protected:
    QString tableCode() const override { return QStringLiteral("TsCo"); }
    void reload() override;
    void rowPressed(int row, int col, int shift) override;
    void reasonPressed(int row) override;
    bool selectRecord(const QString &id) override;
    void prepareFor(const QString &id) override;
    void emptyList() override;

private:
    // --- Opening (frmTimeCons.cpp)
    void describe();
    void connectControls();
    void showBalloons();
    void fillPersons();
    // The former one stays chosen, unless only another one has something to explain.
    void fillTypes(const QString &former, bool showsUnexplained = false);
    void takeType();
    enum Panel { Often, IssueEntries, ConsumptionEntries };
    void showPanel(Panel panel);
    void enableCommands();
    QString chosenPerson() const; // empty: everybody
    void showMessages();

    // --- The lists (frmTimeCons_lists.cpp)
    void setUpLists();
    void showEntries(const modCons::ConsAndLimits &found);
    void showIssues(const QList<tstc> &issues);
    void selectFirstOpenIssue();

    // --- Entries (frmTimeCons_entry.cpp)
    void connectEntry();
    void clearEntry();
    bool followTyped(const ui::TextBox *time);
    bool mayBeQuantity(const Consumption &entry);
    bool mayStandAt(const QString &stamp, bool isEnd = false);
    void insertEntry();
    void insert(Consumption entry);
    void insertNow();
    void modifyEntry();
    void deleteEntry();
    bool tell(const consumptionChange::Outcome &outcome, const QString &what);

    // --- Issues (frmTimeCons_issues.cpp)
    enum Use { FillEntry, InsertNow, ChangeSelected };
    void connectIssue();
    void clearIssue();
    void showCode();
    QString acceptedCode() const; // empty: what stands there is none
    void chooseCode(Use use);
    bool offerCodes(const QString &group, int level);
    std::optional<tstc> issueToChange() const;
    void justify();
    void startIssue();
    void insertIssue(tstc issue);
    void changeIssue(tstc issue, tstc now);
    bool takeIssue(tstc &issue); // false after telling what is wrong
    void insertTypedIssue();
    void modifyIssue();
    void deleteIssue();
    void divideIssue();

    ui::ComboBox *cmbConsumptions = nullptr;
    ui::ComboBox *cmbId_Pers = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::FlexGrid *mshCIssues = nullptr;
    ui::FlexGrid *mshCons = nullptr;
    ui::ScrollBar *scrVertI = nullptr; // of the issues
    ui::ScrollBar *scrHorizI = nullptr;
    TarskButton *cmdJustIssue = nullptr;
    TarskButton *cmdNewIssue = nullptr;
    TarskButton *cmdDivide = nullptr;
    TarskButton *cmdIns1Cons = nullptr;
    TarskButton *cmdEditI = nullptr;
    TarskButton *cmdEditC = nullptr;
    ui::Label *lblPeriod = nullptr;
    ui::Label *lblCIssues = nullptr;
    ui::TextBox *txtCIssuesId = nullptr;
    TarskButton *cmdCIssues = nullptr;
    ui::Label *lblTimeFrom = nullptr;
    ui::TextBox *txtTimeFrom = nullptr;
    ui::Label *lblTimeTo = nullptr;
    ui::TextBox *txtTimeTo = nullptr;
    ui::Label *lblStartTime = nullptr;
    ui::TextBox *txtStartTime = nullptr;
    ui::Label *lblQt = nullptr;
    ui::TextBox *txtQtCons = nullptr;
    ui::Label *lblUnit = nullptr;
    ui::Shape *shaSelect = nullptr;

    Panel m_panel = Often;
    ConsType m_type;
    QString m_chosenType;                        // by the person; an issue or a record may show another one
    QString m_user;                              // who has chosen the person
    QString m_wantedType;                        // of the record that is opened next
    QList<modCons::JudgedConsumption> m_entries; // as the rows show them
    QList<tstc> m_issues;
    Chosen<modCons::JudgedConsumption> m_entry;
    Chosen<tstc> m_issue;
};
