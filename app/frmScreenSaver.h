// Shows reports on the whole screen while nobody works at the terminal, those of one machine after the other.
#pragma once
#include "core/db/ScreenReader.h"
#include "platform/browser/WebBrowser.h"
#include "platform/ui/Form.h"
#include "platform/ui/Timer.h"

class frmScreenSaver : public ui::Form {
    Q_OBJECT
public:
    frmScreenSaver();
    static void plugIn();

    bool IsScreenSaverShown() const { return m_isShown; }
    // Nothing on terminals without a time for each page, and while no machine has reports.
    void ShowScreenSaverReports();
    void NextScreenSaverProcess();

private:
    struct Page {
        int dashboard = 0; // 0: no machine has reports
        qsizetype place = 0;
    };
    static Page nextPage(const QStringList &machines, qsizetype from);
    void show(const Page &page);
    void appear();

    ui::WebBrowser *wbrMain;
    ui::Timer *tmrNextProcess;
    QStringList m_machines;
    qsizetype m_next = 0;
    bool m_isShown = false;
    std::optional<qint64> m_askedInVain; // tick count
    ScreenReader m_reader;               // nobody is there who would wait for a silent server
};
