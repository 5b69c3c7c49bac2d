// The control tasks of machines: what is due, its results, the answer. Operators read a card, enter a value
// and answer; the list is for the overview, and for who approves or moves tasks.
#pragma once
#include "app/LoginWindow.h"
#include "app/MarkedGrid.h"
#include "app/screens.h"
#include "core/ui/AnswerBox.h"
#include "core/ui/TaskCard.h"
#include "data/quality/ListedTask.h"
#include "fields/FieldsPanel.h"
#include "graphics/PictureLoader.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/ScrollBar.h"

class frmAutoCont : public Window, public TaskScreen {
    Q_OBJECT
public:
    frmAutoCont();
    static void plugIn(); // once at the start of the program

    enum QualityTasks { WithoutQuality, OnlyQuality, AllTasks };
    bool ShowIt(const Screens::InspectionsRequest &request, QualityTasks quality = AllTasks);
    // One of them. False: there is none, or the person may not see it, and knows.
    bool ShowIn(const QString &id, ui::Form *returnTo);

    // Somebody has said who answers: the tasks that have waited for it get their answer.
    void RowsChange(const QString &person, bool statusChange, const QString &when, const QString &newDueDate,
                    int status) override;

protected:
    void closeBoxPressed() override;
    void focusFirstEntry() override;

private:
    enum View { ListView, CardView, SingleView };
    enum Column { NameColumn = 6, StateColumn = 17, ColorColumn, MarkColumn };

    // --- The window (frmAutoCont.cpp)
    void describe();
    void showView(View view);
    void showMoreFilters(bool more);
    void connectControls();
    void connectGrids();
    void changeView(View view);
    void nextView();
    void fitRows();
    void showBalloons();
    void keyDown(int &code, int shift);
    void keepTypedValue();

    // --- What is listed (frmAutoCont_list.cpp)
    bool open(const Screens::InspectionsRequest &request, QualityTasks quality, const QString &linked);
    void fillFilters(const Screens::InspectionsRequest &request);
    void fillDays(const QString &linkedStamp);
    bool tellWrongFilters();
    void search();
    // Somebody else has changed the task: the person sees it as it is now.
    void showAgain(QString control); // a copy: the list is read anew
    void readLinks();                // to messages
    void showLink(const QString &control, const QString &link);
    void emptyList();
    void showNoTask(); // as long as none is chosen
    void loadTasks();
    void paintStatusFilter();

    int currentRow() const { return mshAuto->row(); }
    static bool mayEnter(const ListedTask &task);
    ListedTask &listed(int row) { return m_tasks[row - 1]; }
    QString chosenMachine() const;           // in the filter; empty: all
    int rowOf(const QString &control) const; // 0: it is not there
    QList<int> markedRows() const;
    void mark(int row, int shift);
    // False: a wrong value holds the present one.
    bool SelectTaskRow(int row, int shift = 0);
    void stepTo(int row);
    void showRow(int row); // its cells
    void PaintGrids();
    void ResetListMarks();
    void ShowTaskDetails(bool show);
    void showFields(int row);
    bool takeTypedValue();
    bool saveValues();
    void updateUrgency(int row);

    // --- Cards (frmAutoCont_cards.cpp)
    void FillTaskCards();
    void fillCard(int slot, int row);
    void clearCard(int slot);
    void ShowTaskImage(int slot, int row);
    void ShowCardStatus();
    void ClearAllCards();
    void showFullScreen(int row);
    QString pictureOf(const Caut &task) const;

    // --- Changes (frmAutoCont_changes.cpp)
    struct Change {
        enum Kind { Answer, Start, Move, Approve } kind = Answer;
        int status = 0;      // that the tasks get; of an approval without meaning
        QString newDue = {}; // stamp
        QString closed = {}; // when they were answered; empty: now

        bool setsStatus() const { return kind == Answer || kind == Start; }
    };
    struct Changed {
        int rows = 0;
        QStringList answered;
        QString elsewhere;       // the task that somebody else has changed
        bool mustReload = false; // there are others now
        bool isRefused = false;  // something is to be corrected first
    };
    void changeMarked(Change change);
    bool mayChangeAll(const QList<int> &rows) const;
    bool mayTakeAnswers(const QList<int> &rows, const Change &change);
    bool mayChange(const ListedTask &task, Change &change);
    bool askClosingTime(Change &change);
    bool mayAnswer(int row, const Change &change);
    bool RowChange(int row, const QString &person, const Change &change, Changed &changed);
    bool follow(const ListedTask &row, int former, Changed &changed);
    void setState(const QString &machine, const QString &timeUsage, Changed &changed);
    void settle(const Change &change, const Changed &changed);
    void answerRow(int status);
    void start();
    QString nameOf(int row);
    void reschedule();
    void deleteMarked();
    void tickPressed(int row, int column);
    void answerPressed(int status);
    bool mayTakeStatus(); // in the filter
    void showLinks();
    void OpenTaskLinks(const ListedTask &task);
    void showMessages();
    void runFieldButton();

    // --- What is listed
    ui::Label *lblMach = nullptr, *lblTeam = nullptr, *lblStatus = nullptr;
    ui::ComboBox *cmbMach = nullptr, *cmbId_Team = nullptr, *cmbStatus = nullptr;
    ui::Label *lblFrom = nullptr, *lblTo = nullptr, *lblTType = nullptr, *lblPeriod = nullptr;
    ui::TextBox *txtStart = nullptr, *txtEnd = nullptr;
    ui::ComboBox *cmbTType = nullptr, *cmbPeriod = nullptr;
    ui::Label *lblResp = nullptr, *lblFields = nullptr, *lblFilter = nullptr;
    ui::ComboBox *cmbResp = nullptr, *cmbFields = nullptr;
    ui::CheckBox *chkNotApproved = nullptr;
    ui::TextBox *txtSearch = nullptr;
    TarskButton *cmdSearch = nullptr, *cmdMore = nullptr;
    // --- The tasks
    MarkedGrid *mshAuto = nullptr, *mshChkAuto = nullptr;
    ui::ScrollBar *scrVert = nullptr, *scrHoriz = nullptr;
    ui::ControlArray<TaskCard>
        txtDescAndComment;                   // 0 below the list; 1 the task before, 2 this one, 3 the next
    ui::ControlArray<ui::PictureBox> picRow; // on cards 1 to 3
    ui::Label *lblScheduled = nullptr;
    ui::TextBox *txtScheduled = nullptr;
    ui::ControlArray<AnswerBox> chkStatus; // 1 done, 2 remarks, 3 not OK
    FieldsPanel m_fields{this};            // the results
    // --- Commands
    TarskButton *cmdClose = nullptr, *cmdStart = nullptr, *cmdNewLink = nullptr, *cmdURL = nullptr;
    TarskButton *cmdViewType = nullptr, *cmdApprove = nullptr, *cmdRep = nullptr, *cmdDelete = nullptr;
    TarskButton *cmdUp = nullptr, *cmdDown = nullptr;
    ui::CheckBox *chkMultiselect = nullptr, *chkPrior = nullptr, *chkProc0 = nullptr;

    View m_view = ListView;
    QualityTasks m_quality = AllTasks;
    QString m_userTeams;
    QList<ListedTask> m_tasks; // by row
    int m_shift = 0;           // keys held at the last press on the list
    QString m_fieldsOf;        // the task whose fields the panel shows
    bool m_hasTyped = false;   // a value that is not stored yet
    bool m_isShowing = false;  // the program ticks boxes and moves grids
    bool m_isChanging = false;
    int m_scheme = -1; // of the colours in the list
    PictureLoader m_pictures;

    QStringList m_justAnswered; // with the last change, here
    // Tasks that want to know who answers.
    QStringList m_waiting;
    Change m_waitingChange;
};
