// The message register: what people and the system told each other about machines. What still waits for
// somebody stands out; everything else is quiet.
#pragma once
#include "core/localstore/VarnecPDB.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/RecordForm.h"
#include "core/ui/Window.h"
#include "data/record/Regi.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"

class frmLog : public Window {
    Q_OBJECT
public:
    frmLog();
    static void plugIn(); // once at the start of the program

    // The messages about a machine, or all, of a period. False: the person may not read them.
    bool ShowIt(const ShowRequest &request);
    // On one message, whatever was looked for before; without an id on those that wait for the person. False
    // after telling why not.
    bool ShowIn(const QString &id, const QString &waitingFor, ui::Form *returnTo);
    void RefreshGrid();

protected:
    void closeBoxPressed() override;

private:
    // What is typed; the choices stand in their lists.
    struct Entries {
        QString fromDate;
        QString fromTime;
        QString toDate;
        QString toTime;
        QString text;
    };

    void describe();
    void connectControls();
    void showTips();

    // --- What to look for
    static bool mayRead();
    void prepare();
    void fillLists();
    void showUsualPeriod(); // all that is live
    void showUntilNow(const QString &from);
    void followTime();
    void showPeriod(const QString &from, const QString &to);
    void resetFilters();
    void widenTo(const Regi &message);
    void search();
    Regi::Filter filter() const;

    // --- The list. Row 1 shows the first message.
    RecordColumns<Regi> columns() const;
    void emptyList();
    void showCount();
    void showRow(int row);
    void colourRow(int row);
    void fitColumns();
    void choose(int row);
    bool choose(const QString &id);
    void showChosen();
    const Regi *current() const; // nullptr: none
    QList<int> chosenRows() const;
    QString headLine(const Regi &message) const;

    // --- What is done with messages (frmLog_actions.cpp)
    void markViewed();
    QList<int> rowsToMark(bool &isRefused);
    void moveOn(const QStringList &justViewed);
    bool chooseWaiting(int step);
    bool showWaitingBeyond(const QStringList &known);
    void goTo(int step);
    void answer();
    void write();
    void forward();
    void openLink();
    void remove();

    ui::ComboBox *cmbPersonnel, *cmbId_Mach, *cmbLevel;
    ui::TextBox *txtStart, *txtStartTime, *txtEnd, *txtEndTime, *txtSearch, *txtMessage;
    ui::CheckBox *chkUnattended, *chkLasts;
    ui::FlexGrid *mshLog;
    ui::ScrollBar *scrVert, *scrHoriz;
    TarskButton *cmdSearch, *cmdIcon, *cmdChecked, *cmdRespond, *cmdNavigateToLink;
    TarskButton *cmdClose, *cmdPrevious, *cmdNext, *cmdN, *cmdShare, *cmdDelete;
    ui::Label *lblPersonnel, *lblId_Mach, *lblLevel, *lblSince, *lblTo, *lblLocate, *lblMessage, *lblStatus;
    RecordForm<Entries> m_entries;

    QString m_preparedFor; // company, person and language
    VarnecPDB::Watch m_tables{{QStringLiteral("Even"), QStringLiteral("Pers"), QStringLiteral("PeLi"),
                               QStringLiteral("PeMa"), QStringLiteral("Mach"), QStringLiteral("LiMa"),
                               QStringLiteral("LiLi")}};
    QStringList m_persons;        // of the items in cmbPersonnel behind the first one,
    QStringList m_machines;       // in cmbId_Mach
    QList<quint8> m_levels;       // and in cmbLevel
    QHash<int, QString> m_events; // texts of the levels
    QHash<QString, QString> m_machineNames;

    std::pair<QString, QString> m_period; // the last one that could be read
    QString m_present;                    // as the end of a period: it goes on
    QList<Regi> m_messages;
    int m_viewedCount = 0; // marked by this person
    bool m_hasOfferedAll = false;
};
