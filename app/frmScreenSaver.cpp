/*
 * Shows the reports of the terminal's machines in turn on the whole screen until somebody clicks
 * or presses a key. ShowScreenSaverReports fills the machine list; each round then runs through
 * NextScreenSaverProcess, nextPage and show, and the timer starts the next one. m_next keeps the
 * place where the search goes on, and m_isShown tells the first page from later ones. Leaving goes
 * through unload, whose queryUnload handler stops timer and reader and hides the form.
 */
#include "app/frmScreenSaver.h"
#include "app/programLife.h"
#include "app/reportPages.h"
#include "app/screens.h"
#include "core/system/ProgramState.h"
#include "data/machine/Devi.h"
#include "data/machine/ReTa.h"
#include "data/machine/TaDe.h"
#include "platform/clock.h"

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
        // Without this, an answer still on its way could bring the form back after somebody has
        // left.
        m_reader.cancel();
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

// The first one from there on whose machine has reports.
frmScreenSaver::Page frmScreenSaver::nextPage(const QStringList &machines, qsizetype from) {
    // Each place is tried once, wrapping round: with three machines and from 2 the order is 2, 0,
    // 1. An empty list never reaches the modulo.
    for (qsizetype tried = 0; tried < machines.size(); ++tried) {
        const qsizetype place = (from + tried) % machines.size();
        const int dashboard = ReTa::FirstFilled(
            TaDe::LoadByDeviAndMach(program().device.CurrentDeviceId, machines[place], program().person.Id));
        if (dashboard != 0)
            return {dashboard, place};
    }
    return {};
}

void frmScreenSaver::ShowScreenSaverReports() {
    constexpr int pause = 60;
    // After a search without result, 60 seconds must pass before the next one.
    if (m_isShown || m_reader.isAsking() || program().company.CurrentCompanyId.isEmpty() ||
        !modGUI_Uti::hasReportAccount() || (m_askedInVain && clockwork::secondsSince(*m_askedInVain) < pause))
        return;
    m_machines = program().device.Processes.split(u',', Qt::SkipEmptyParts);
    m_next = 0;
    NextScreenSaverProcess();
}

// When no machine has reports any more, the present page stays.
void frmScreenSaver::NextScreenSaverProcess() {
    m_reader.ask([machines = m_machines, from = m_next] { return nextPage(machines, from); },
                 [this](const Page &page) { show(page); });
}

void frmScreenSaver::show(const Page &page) {
    m_askedInVain.reset();
    if (page.dashboard == 0)
        m_askedInVain = clockwork::tickCount();
    // Somebody may have come back while the question ran. Once the form is up, the idle time no
    // longer counts.
    const bool isWanted = m_isShown || modMain::idleSeconds() >= CurrentDevice().ScrWait;
    if (page.dashboard == 0 || !isWanted)
        return;
    // The form takes the screen's size first, because size() goes into the address of the page.
    setGeometry(screen()->geometry());
    wbrMain->setGeometry(rect());
    if (!modGUI_Uti::BuildDashboardUrl({.dashboard = page.dashboard, .size = size()}, wbrMain))
        return;
    // Place 2 of three gives 0. A page that could not be built leaves m_next alone, so the next
    // round starts there again.
    m_next = (page.place + 1) % m_machines.size();
    if (!std::exchange(m_isShown, true))
        appear();
}

void frmScreenSaver::appear() {
    constexpr int second = 1000, aloneSeconds = 60;
    // ScrPresent counts seconds, so 15 gives 15000 ms. A single machine has its page renewed every
    // 60 seconds.
    tmrNextProcess->setInterval((m_machines.size() > 1 ? CurrentDevice().ScrPresent : aloneSeconds) * second);
    tmrNextProcess->setEnabled(true);
    showModeless();
}
