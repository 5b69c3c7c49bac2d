// Shows reports on the whole screen while nobody works at the terminal, those of one machine after the other.
#pragma once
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
    int dashboardOf(const QString &machine) const; // 0: none with reports
    bool open(int dashboard);
    void advance();

    ui::WebBrowser *wbrMain;
    ui::Timer *tmrNextProcess;
    QStringList m_machines;
    qsizetype m_next = 0;
    bool m_isShown = false;
};
