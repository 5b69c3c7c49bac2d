// The time sheet: what a machine did in a shift, and why it stood still. A stop gets its cause with one press
// and a choice; periods can be changed, divided, inserted and deleted.
#pragma once
#include "app/frmEnterNumber.h"
#include "core/db/ScreenReader.h"
#include "core/ui/Chosen.h"
#include "data/machine/Tius.h"
#include "data/record/periodRows.h"
#include "data/record/timeUsageChange.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"
#include "production/RecordingWindow.h"

class frmTimeSheet : public RecordingWindow, public TakesEntries {
    Q_OBJECT
public:
    frmTimeSheet();
    static void plugIn(); // once at the start of the program

    // --- Opening (frmTimeSheet.cpp)
    bool ShowIt(const ShowRequest &request) override { return ShowIt(request, NoNewState, Tius::All); }
    // Goes on to the choice of a new state, of a type or one of Tius::Filter.
    enum CreateStatus {
        NoNewState,
        MachineStops, // whoever leaves without a choice lets the machine stop without a cause
        NewState,
    };
    bool ShowIt(const ShowRequest &request, CreateStatus create, int filter);
    // What became of the state that the window was opened for.
    bool EntryWasCancelled() const { return BolEntryWasCancelled; }
    bool EntryWasEntered() const { return BolEntryWasEntered; }
    void CloseMe() { goBack(); }

    // --- States that were chosen elsewhere (frmTimeSheet_choice.cpp)
    enum Action {
        FillEntry = 0,
        InsertPeriod = 1, // from StrDateTimeToInsert on, or now
        ChangeSelected = 2,
        StartNow = 3,
    };
    QString StrDateTimeToInsert; // counts once
    struct Proceeding {
        bool showInspections = true; // those that begin
        bool skipCheckIn = false;
        bool keepsState = false; // nobody has chosen it anew: what was said about it still holds
    };
    // False when nothing was written. hasLaunched: there are self-inspections to do now.
    bool SelectTUAndProceed(const QString &timeUsage, Action action, const Proceeding &options,
                            bool &hasLaunched);

    void entryTaken(int operation, const QString &text) override;

protected:
    QString tableCode() const override { return QStringLiteral("TSTU"); }
    void reload() override { LoadGrid({}); }
    void rowPressed(int row, int col, int shift) override;
    bool selectRecord(const QString &id) override;
    void commandKey(int command) override;
    void emptyList() override;
    QString listedSince() const override;

private:
    enum Column {
        LinkColumn = 0,
        StateColumn = 1,
        StartColumn = 4,
        EndColumn = 5,
        DurationColumn = 6,
        AuthorColumn = 7,
        ModifierColumn = 9,
        IdColumn = 11,
        StartStampColumn = 12,
        TypeColumn = 13,
        EndStampColumn = 14,
        SyncColumn = 15,
    };

    // --- Opening (frmTimeSheet.cpp)
    void describe();
    void connectControls();
    void showMachine();
    void ShowNextTimeUsage();
    void SetEditPanel(bool edits);
    void enableCommands();
    void showMessages();
    void showBalloons();

    // --- The list (frmTimeSheet_grid.cpp)
    struct Loading {
        bool selectFirstFAI = false;
        bool scrollToEnd = false;
        bool noStateFlash = false;
    };
    void LoadGrid(const Loading &options); // what is chosen stays so, as long as it is there
    Tstu listed(int row) const { return m_periods.value(row - 1); }
    int rowOf(const QString &id) const; // 0: it is not there
    void selectRow(int row);
    void followChosen();
    void chooseHalf(const QString &start); // of a divided period
    void showAbout(const Tstu &period);
    void showBadge(const QString &period);
    // The record as it is stored. Nothing, and the list is read again, when somebody has changed it. Whoever
    // keeps its end may let a running one end meanwhile, after that moment.
    std::optional<Tstu> unchanged(const Tstu &period, const QString &mayHaveEndedAfter = {});

    // --- Stops without a cause (frmTimeSheet_grid.cpp)
    void CheckPendingFailures(bool noStateFlash);
    void flash();
    void showRunningTime();
    void showNextFailure();
    QString firstFailure() const; // its start; empty when there is none

    // --- The entries (frmTimeSheet_entry.cpp)
    void connectEntries();
    void SelectTU(const QString &timeUsage, int filter);
    void TimeUsageValidate(const QString &timeUsage);
    void showState(); // of the chosen period
    void ClearTimeUsageEntry(bool clearText);
    void showChosen(); // in the entries; what was typed and never stored goes
    void ResetEntryFields();
    void ResetEntryTimes();
    QString latestEnd() const;
    bool mayUseState();
    QString EntryStartStamp() const;

    // --- Choosing a state (frmTimeSheet_choice.cpp)
    int filterFor(const QString &timeUsage, const QString &stamp) const;
    void chooseState(Action action, int filter);
    bool leaveChoice(Action action);
    void justify();
    void startNew();

    // --- Changes (frmTimeSheet_changes.cpp). False when nothing was written.
    bool exclusively(const std::function<bool()> &change);
    modMain::TimeUsageChange changeOf(bool showInspections);
    bool showRefused();
    bool tellRefusal(const Tstu &period, const Tstu::Edit &edit) const; // it is locked, or somebody else's
    bool mayBecomeProduction(const QString &start, const QString &refusal);
    bool needsResults(bool isLatest);
    bool complete(modMain::TimeUsageChange &change, const QString &comment, bool isLatest);
    struct Modification {
        bool goToFirstFAI = false;
        bool showInspections = true;
        QString comment; // empty: is asked for where the state needs one
    };
    bool mayBegin(const QString &start);
    bool takeEntries(const ListedPeriod &period, modMain::TimeUsageChange &change);
    bool ModifyTimeUsage(const Modification &options, bool &hasLaunched);
    struct Insertion {
        QString start; // stamp; empty: what stands in the entry
        bool startsNow = false;
        bool showInspections = true;
        bool skipCheckIn = false;
        bool keepsState = false;
        QString comment;
    };
    bool mayInsertTyped(const modMain::TimeUsageChange &change);
    bool isLatest(const QString &start) const; // nothing follows it
    bool insert(const Insertion &options, bool &hasLaunched);
    bool insertNext(); // what follows the present state
    bool deleteSelected();
    bool divide();

    ui::Label *lblId_TUnext = nullptr;
    ui::FlexGrid *mshTimeUsages = nullptr;
    TarskButton *cmdTUJust = nullptr;
    TarskButton *cmdTUNew = nullptr;
    TarskButton *cmdNextFAI = nullptr;
    TarskButton *cmdDivide = nullptr;
    TarskButton *cmdCalendarTSShow = nullptr;
    TarskButton *cmdEditTU = nullptr;
    ui::Label *lblTimeUsage = nullptr;
    ui::Label *lblStartTime = nullptr;
    ui::Label *lblEndTime = nullptr;
    ui::TextBox *txtTimeUsageId = nullptr;
    ui::TextBox *txtStartTime = nullptr;
    ui::TextBox *txtEndTime = nullptr;
    TarskButton *cmdTimeUsage = nullptr;
    ui::Shape *shaSelect = nullptr;
    ui::Timer *tmrFlash = nullptr;
    ScreenReader m_colours; // of the machine's state

    QList<ListedPeriod> m_periods; // of the list
    Chosen<ListedPeriod> m_chosen; // one of them, and its times in the entries
    CreateStatus BytCreateStatus = NoNewState;
    bool BolEntryWasCancelled = false;
    bool BolEntryWasEntered = false;
    bool BolPTPFilter = false; // also states that the machine does not use
    bool BolErpSync = false;
    bool m_isEditing = false;  // the panel shows the entries of one period
    bool m_isChanging = false; // one change at a time: its questions let events run

    QString m_accepted; // state in the entry that may be recorded; empty: none. It is
    quint8 BytTUType = Tius::NoType;
    bool BolTUReqCom = false;
    bool BolTUReqRes = false;

    QString m_advised;              // period that the badge is about
    int LngFailureFlashColour = -1; // -1: none
    int LngStateFlashColour = -1;
    int BytFlashTick = 0;
    Tstu::ShownAdvice m_shownAdvice = std::make_shared<QList<quint8>>();
};
