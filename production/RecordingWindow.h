// Common base of the windows that keep what a machine did: production, time sheet and consumption are pages
// of one family, and each thing has one place in all of them:
//
//     head    the machine, its period and one text more; the icons
//     pages   the three windows, and the list of records
//     panel   what is done most, or the entries of one record with Insert, Modify and Delete
//     tools   the way out, small commands, the user-defined field
//
// A window describes what is its own:
//
//     build(strips(head(lblTeam, "lblTeam", u"resultswindow.html"_s), pages(), list(mshRows, "mshRows"),
//                  layers({often, panel(entries)}), tools(button(cmdEditTU, "cmdEditTU", IC_Move_Last,
//                  96))));
//     finishLook(mshRows);
#pragma once
#include "core/system/PlantChanges.h"
#include "core/ui/ShownTexts.h"
#include "core/ui/Window.h"
#include "data/machine/Mach.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/Timer.h"

// The four strips; also for windows that are no page.
layout::Item strips(layout::Item head, layout::Item pages, layout::Item list, layout::Item panel,
                    layout::Item tools);

class RecordingWindow : public Window, public ShowsMachine {
    Q_OBJECT
public:
    enum Page { ProductionPage, TimeSheetPage, ConsumptionPage };

    // Each window puts itself in at the start of the program.
    using PageWindow = std::function<RecordingWindow &()>;
    static PageWindow &window(Page page);

    // Shows the period of one record and selects it. False, and the person was told, when there is none.
    bool ShowIn(const QString &id, ui::Form *returnTo);
    // Somebody else has changed records: those of this period are marked, and read again at the next look.
    void RefreshMng(const QString &machine, const QString &stamp);

    // What is shown. An empty machine makes the next opening read everything again.
    QString StrId_Process;
    QString StrDateTime;
    QString StrDateTimeLimit; // not included

protected:
    RecordingWindow(const QString &name, Page page);

    // --- The strips
    layout::Item head(ui::Label *&text, const char *name, const QString &helpPage);
    layout::Item pages(layout::Item atEnd = layout::space());
    template <typename Grid>
    layout::Item list(Grid *&grid, const char *name) {
        return layout::withBars(layout::grid(grid, name), scrVert, scrHoriz);
    }
    layout::Item panel(layout::Item entries); // the entries are 656 wide
    // edit: swaps the panel. atEnd: 304 wide.
    layout::Item tools(layout::Item edit, std::vector<layout::Item> others = {},
                       layout::Item atEnd = layout::space(304));
    // After the controls were made: fonts, keys and what all pages answer to. A second list may tell why.
    void finishLook(ui::FlexGrid *records, ui::FlexGrid *reasons = nullptr);

    // --- Opening
    struct Opened {
        bool otherMachine = false;
        bool isOutOfDate = false; // the list must be read again
    };
    // Rights, machine and period of a request. Nothing: the person was told, or chooses a machine first, and
    // what was shown stays.
    std::optional<Opened> open(ShowRequest request);
    bool isReportedToErp() const; // the machine's records
    bool isCurrentPeriod() const;
    // The window stays open for days. When the shift that it shows has ended, the present one takes its
    // place. False: it can't be read, and the person was told.
    bool showPresent();
    // The time of something new is the latest such one that has been (empty: now). Its stamp, when that is
    // behind the shift that was opened as the present one; else nothing.
    QString momentBehind(const QString &time) const;
    // Before something new is stored: there the present shift takes the place of the shown one, as above.
    // What somebody has typed goes along, once `prepare` has brought the entries into sight.
    bool followShift(const QString &time, ShownTexts entries, const std::function<void()> &prepare);
    // Until when may a stop last that somebody types? One that began in the shift that was opened as the
    // present one may have outlasted it.
    QString latestEndOfStop() const;
    // Entries have only a time of day. In a week or a month it is the one nearest to the record (a stamp),
    // else the latest one that has been.
    QString stampOfTime(const QString &time, const QString &record) const;
    bool hasSeveralDays() const; // the period
    // The end of what begins at `start`: the first such time from there on, empty for an empty time. What has
    // lasted for days ends near its former end (`record`).
    QString endOfTime(const QString &time, const QString &start, const QString &record = {}) const;
    // In the entry of its time. Without one it shows the present moment, and goes with the clock until
    // something else stands there.
    void showMoment(ui::TextBox *time, const QString &stamp = {});
    // When the first part of a record ends that is to be divided. Asks until the time fits; nothing: the
    // person left. An open record has no end.
    std::optional<QString> askDivision(const QString &start, const QString &end, ui::Shape *shape) const;
    // A terminal that has long been on its own may have a wrong clock: the person decides.
    static bool clockIsTrusted();
    void chooseMachine(bool returnToMain);
    void showPage(Page page);

    // --- What each window does its own way
    virtual QString tableCode() const = 0; // of its records
    virtual void reload() = 0;             // reads the list again; clears BolRefreshPending
    static constexpr int noCell = -1;      // keys choose what they reach; only a press means a cell
    virtual void rowPressed(int row, int col, int shift) = 0;
    virtual void reasonPressed(int) {} // a row of the second list
    virtual bool selectRecord(const QString &id) = 0;
    virtual void prepareFor(const QString &) {} // before the list is read that has to show this record
    virtual void commandKey(int) {}             // one of VarnekUti::Command that is not common to all
    virtual void emptyList();                   // when the window closes
    virtual QString listedSince() const { return StrDateTime; } // start of the oldest record in the list

    // After reading. False: the database did not answer; the list stays as it is, marked as old.
    bool mayShow(const QStringList &rows);
    // What was just stored. Whoever can't see it in the list hears that it is saved, and doesn't enter it
    // again.
    void showStored(const std::function<void()> &show);

    void closeBoxPressed() override;

    Mach m_machine;
    bool BolCurrentPeriod = false;  // it was the present one when it was opened
    bool m_showsStored = false;     // what the list then lacks is saved
    bool BolRefreshPending = false; // records were changed elsewhere
    // The stamp of what this window records now, and shows by itself. Others may record meanwhile, too.
    const QString *m_ownChange = nullptr;
    bool isOwn(const QString &stamp) const { return m_ownChange && stamp == *m_ownChange; }
    bool BolFilling = false; // controls are being filled by the program

    ui::Label *lblMachine = nullptr;
    ui::Label *lblDateTime = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    TarskButton *cmdEdit = nullptr;
    TarskButton *cmdPage = nullptr;
    TarskButton *cmdNext = nullptr;
    TarskButton *cmdPrev = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdModify = nullptr;
    TarskButton *cmdDelete = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdNewLink = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *graRecommendation = nullptr;

private:
    bool readMachine(const QString &id);
    QString nearestTime(const QString &time, const QString &moment) const;
    TarskButton *&pageButton(Page page);
    void keyDown(int &code);
    void moveSelection(int step);
    void pressRow(int row, int col, int shift);
    void markOld(ui::FlexGrid *list, const QString &machine, const QString &stamp);

    void followClock();

    const Page m_page;
    ui::Label *m_thirdText = nullptr;
    ui::FlexGrid *m_records = nullptr;
    ui::FlexGrid *m_reasons = nullptr;
    ui::FlexGrid *m_used = nullptr; // the list that was pressed last: keys move there
    QString m_viewer;               // who saw it last, and in which language: other rights, other titles
    int m_shift = 0;                // keys held at the last press on the list
    ui::Timer *m_clock = nullptr;
    ui::TextBox *m_nowBox = nullptr; // shows the present time, as long as that text stands there
    QString m_shownNow;
};
