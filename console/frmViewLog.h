// The log of one company's programs, by time, device, level, procedure and text.
#pragma once
#include "console/LogSearch.h"
#include "console/ServerSession.h"
#include "console/words.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/MonthView.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TextBox.h"

#include <QTimer>

namespace console {

class frmViewLog : public ConsoleWindow {
    Q_OBJECT
public:
    // Keeps the session as long as it is open.
    explicit frmViewLog(std::shared_ptr<ServerSession> session = {});

    // To be called before it is shown. Begins with the last 30 seconds; the level is a position in
    // cmbLogDetail.
    void ShowIt(int level, const QString &title);
    void add(std::vector<LogRow> rows); // to the list

private:
    void connectControls();
    void setColumns();
    void fillLists();
    void grow();
    void handleKey(int &code);

    // Begins a search, or ends the one that runs.
    void search();
    std::optional<LogFilter> filter();
    std::optional<QString> stampIn(ui::TextBox *box);
    void readOn();
    void endSearch();
    void locate();
    void showText();

    void showCalendar(ui::TextBox *box);
    void takeDay(const QDate &day);

    std::shared_ptr<ServerSession> m_session;
    std::unique_ptr<LogSearch> m_search; // while it runs
    QTimer m_next;                       // lets the window go on between two questions
    std::vector<LogRow> m_rows;
    QSize m_designedSize;
    QHash<ui::Widget *, QRect> m_designed; // places in it
    QPointer<ui::TextBox> m_dateBox;       // that the calendar stands below
    bool m_takesDay = false;

    ui::TextBox *txtStart = nullptr, *txtEnd = nullptr, *txtContains = nullptr;
    ui::ComboBox *cmbDevices = nullptr, *cmbLogDetail = nullptr, *cmbProcedure = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::ListView *lstLog = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    ui::TextBox *txtText = nullptr;
    ui::MonthView *cal1 = nullptr;
};

} // namespace console
