#include "app/frmScreenSaver.h"
#include "app/reportPages.h"
#include "app/screens.h"
#include "core/system/ProgramState.h"
#include "data/machine/Devi.h"
#include "data/machine/ReTa.h"
#include "data/machine/TaDe.h"

#include <QScreen>

using namespace Qt::StringLiterals;

frmScreenSaver::frmScreenSaver() : ui::Form(u"frmScreenSaver"_s) {
    setBorderStyle(ui::BorderNone);
    wbrMain = new ui::WebBrowser(this);
    wbrMain->setName(u"wbrMain"_s);
    tmrNextProcess = new ui::Timer(this, u"tmrNextProcess"_s, 0, false);
    connect(tmrNextProcess, &ui::Timer::ticked, this, &frmScreenSaver::NextScreenSaverProcess);
    const auto leave = [this] { unload(); };
    connect(this, &ui::Widget::clicked, this, leave);
    connect(this, &ui::Widget::keyPressed, this, leave);
    connect(wbrMain, &ui::WebBrowser::pageClicked, this, leave);
    connect(wbrMain, &ui::WebBrowser::pageKeyPressed, this, leave);
    // It stays loaded for the next pause.
    connect(this, &ui::Form::queryUnload, this, [this](bool &cancel) {
        tmrNextProcess->setEnabled(false);
        m_isShown = false;
        wbrMain->clear();
        if (program().isQuitting)
            return;
        cancel = true;
        hide();
    });
}

void frmScreenSaver::plugIn() {
    const auto loaded = [] { return qobject_cast<frmScreenSaver *>(ui::findForm(u"frmScreenSaver"_s)); };
    screens().isScreenSaverShown = [loaded] { return loaded() && loaded()->IsScreenSaverShown(); };
    screens().showScreenSaver = [] {
        if (CurrentDevice().ScrPresent > 0)
            the<frmScreenSaver>().ShowScreenSaverReports();
    };
    screens().closeScreenSaver = [loaded] {
        if (loaded())
            loaded()->unload();
    };
}

int frmScreenSaver::dashboardOf(const QString &machine) const {
    return ReTa::FirstFilled(
        TaDe::LoadByDeviAndMach(program().device.CurrentDeviceId, machine, program().person.Id));
}

void frmScreenSaver::ShowScreenSaverReports() {
    constexpr int second = 1000, aloneSeconds = 60;
    if (m_isShown || program().company.CurrentCompanyId.isEmpty() || !modGUI_Uti::hasReportAccount())
        return;
    m_machines = program().device.Processes.split(u',', Qt::SkipEmptyParts);
    int dashboard = 0;
    for (m_next = 0; m_next < m_machines.size() && dashboard == 0; ++m_next)
        dashboard = dashboardOf(m_machines[m_next]);
    if (dashboard == 0)
        return;
    --m_next;
    setGeometry(screen()->geometry());
    wbrMain->setGeometry(rect());
    if (!open(dashboard))
        return;
    m_isShown = true;
    advance();
    tmrNextProcess->setInterval((m_machines.size() > 1 ? CurrentDevice().ScrPresent : aloneSeconds) * second);
    tmrNextProcess->setEnabled(true);
    showModeless();
}

// Machines without reports have no turn; when none has any more, the present page stays.
void frmScreenSaver::NextScreenSaverProcess() {
    int dashboard = 0;
    for (qsizetype tried = 0; tried < m_machines.size() && dashboard == 0; ++tried) {
        dashboard = dashboardOf(m_machines[m_next]);
        advance();
    }
    if (dashboard != 0)
        open(dashboard);
}

bool frmScreenSaver::open(int dashboard) {
    return modGUI_Uti::BuildDashboardUrl({.dashboard = dashboard, .size = size()}, wbrMain);
}

void frmScreenSaver::advance() {
    m_next = (m_next + 1) % m_machines.size();
}
