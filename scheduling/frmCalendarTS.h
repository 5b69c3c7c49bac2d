// A week of machine states as a calendar: those that are planned, which can be entered and deleted here, or
// those that were recorded.
#pragma once
#include "controls/calendar/TarskCalendarControl.h"
#include "core/ui/Window.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Timer.h"
#include "scheduling/weekOfStates.h"

class frmCalendarTS : public Window {
    Q_OBJECT
public:
    frmCalendarTS();
    // From now on the other windows open it. Once at the start of the program.
    static void plugIn();

    // The planned states of a machine, of an area, or of all.
    void ShowIt(const ShowRequest &request, const QString &line);

protected:
    void closeBoxPressed() override { close(); }

private:
    void describe();
    void connectControls();
    void close();

    // --- The week
    bool checkDate(bool isSilent);
    void refresh(bool isSilent = true);
    void showProgress(int percent);
    void moveWeek(int weeks);
    void draw();
    void turnWheel(int rotation);
    void selectState(const Appointment *item);
    void enableCommands();
    void fillMachines();
    QString line() const { return m_lines.value(cmbLine->listIndex()); }
    QString machine() const { return m_machines.value(cmbProcess->listIndex()); }
    QStringList machines() const { return machine().isEmpty() ? m_machines.mid(1) : QStringList{machine()}; }

    // --- Planned states (frmCalendarTS_entry.cpp)
    struct Period {
        QString start; // stamps
        QString end;
    };
    void chooseState();
    void InsertFutureStatus(const QString &timeUsage);
    void showMoment(const QDateTime &moment);
    std::optional<Period> askPeriod(const QString &timeUsage) const;
    bool plan(const QString &machine, const QString &timeUsage, const Period &period, const QString &comment,
              QSet<QString> &told);
    static bool isWorkedIn(const QString &machine, const QString &timeUsage, const Period &period);
    void tellComment(const QString &machine, const QString &comment, const QString &id) const;
    void deleteSelected();

    ui::Label *lblTitle = nullptr;
    ui::CheckBox *chkPlan = nullptr;
    ui::Label *lblLine = nullptr;
    ui::ComboBox *cmbLine = nullptr;
    ui::Label *lblProcess = nullptr;
    ui::ComboBox *cmbProcess = nullptr;
    ui::Label *lblDateFrom = nullptr;
    TarskButton *cmdWeekPrev = nullptr;
    ui::TextBox *txtDateFrom = nullptr;
    TarskButton *cmdWeekNext = nullptr;
    TarskButton *cmdSearch = nullptr;
    TarskCalendarControl *calCalendar = nullptr;
    ui::ScrollBar *scrVert = nullptr; // the first hour that can be seen
    ui::Label *lblStatusDetail = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdDelete = nullptr;
    TarskButton *cmdAutoCalendarLaunch = nullptr;
    ui::Label *lblAutoCalendarProgress = nullptr;
    ui::Timer tmrAutoCalendarProgressUpdate;

    QStringList m_lines; // ids of the entries; the first one, for all, is empty
    QStringList m_machines;
    QDate m_firstDay;
    QList<weekOfStates::State> m_states;
    bool m_isPlan = true; // what the calendar shows
    int m_shiftStart = 0; // hour
    int m_shiftHours = 24;
    int m_progress = 100; // of the station's plan
    int m_selected = -1;  // state
    Period m_selectedPeriod;
};
