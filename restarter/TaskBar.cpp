/*
 * Puts an icon with a menu into the task bar and watches the main program from there. On each tick
 * of the timer, look tells Watch which question is on the screen and shows, recolours or hides it
 * by the notice that comes back. A press on the question goes through answer to Companion, whose
 * texts appear in the same window. Menu entries change Watch and then call showTicks, so that the
 * ticks and the timer follow.
 */
#include "restarter/TaskBar.h"

#include "controls/button/Icons.h"
#include "core/ui/splash.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/fonts.h"
#include "restarter/frmAbout.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace restarter {
namespace {

// The index is cast to Watch::Area in fillMenu, so the order must be that of the enumeration.
constexpr std::pair<const char *, const char *> areaEntries[Watch::areas] = {
    {"mnuSupervise", "Application"}, {"mnuSuperviseSch", "Schedule"},    {"mnuSuperviseRes", "Results"},
    {"mnuSuperviseSta", "Status"},   {"mnuSuperviseCon", "Consumption"}, {"mnuSuperviseAut", "Autocontrol"},
    {"mnuSuperviseSPC", "Quality"}};

QIcon sign() {
    QPixmap picture(64, 64);
    // A new pixmap has undefined content until it is filled.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    fonts::drawIcon(painter, picture.rect(), IC_Plant, splash::accent);
    return picture;
}

} // namespace

TaskBar::TaskBar() : Timer1(nullptr, u"Timer1"_s, 5000), m_menu(nullptr, u"mnuPopUp"_s) {
    fillMenu();
    m_icon = std::make_unique<ui::TrayIcon>(sign(), u"tarsk Z9 Task Bar"_s, &m_menu);
    m_icon->show();
    showTicks();
    connect(&Timer1, &ui::Timer::ticked, this, &TaskBar::look);
    connect(&m_question, &frmToolTip::pressed, this, &TaskBar::answer);
    connect(&m_program, &Companion::says, &m_question, &frmToolTip::showText);
    connect(&m_program, &Companion::finished, &m_question, &frmToolTip::HideToolTip);
    connect(&m_program, &Companion::ended, this, &TaskBar::closed);
    connect(&m_program, &Companion::missing, this, [] {
        ui::messageBox(u"Could not find file tarskZ9.exe. Please reinstall or update application."_s,
                       ui::StopIcon, u"tarsk Z9 Task Bar"_s);
    });
}

void TaskBar::fillMenu() {
    const auto add = [](ui::Menu &menu, const char *name, const char *caption,
                        std::function<void()> action = {}) {
        ui::MenuEntry *entry = menu.addEntry(QLatin1String(name), QLatin1String(caption));
        if (action)
            connect(entry, &ui::MenuEntry::clicked, entry, std::move(action));
        return entry;
    };
    add(m_menu, "mnuShow", "Show", [this] { m_program.AppShow(); });
    add(m_menu, "mnuSep", "-");
    auto *supervise = new ui::Menu(&m_menu, u"mnuSuperviseTitle"_s, u"Supervise"_s);
    for (int area = 0; area < Watch::areas; ++area) {
        m_areas[area] = add(*supervise, areaEntries[area].first, areaEntries[area].second, [this, area] {
            m_watch.toggle(Watch::Area(area));
            showTicks();
        });
    }
    mnuIgnoreAll = add(m_menu, "mnuIgnoreAll", "Ignore", [this] {
        // A second click doesn't end the ignoring. showTicks runs all the same, to put back a tick
        // that the click may have taken off.
        if (!m_watch.ignoresAll())
            m_watch.ignoreAll();
        showTicks();
    });
    add(m_menu, "mnuSep2", "-");
    add(m_menu, "mnuAbout", "About", [] {
        // Made at the first click and kept, so the window outlives this call and later clicks show
        // the same one.
        static frmAbout about;
        about.showModeless();
    });
    add(m_menu, "mnuCloseMenu", "Close this menu");
    add(m_menu, "mnuPop", "Close", [this] {
        // Stopped first, so that look can't offer a restart while the program is ending.
        Timer1.setEnabled(false);
        m_program.SendTermination();
    });
}

// The watch stands still while the program itself is not supervised.
void TaskBar::showTicks() {
    for (int area = 0; area < Watch::areas; ++area)
        m_areas[area]->setChecked(m_watch.supervises(Watch::Area(area)));
    mnuIgnoreAll->setChecked(m_watch.ignoresAll());
    const bool watches = m_watch.supervises(Watch::Application);
    // Set only on a change, so that a click on another area leaves the running interval alone.
    if (Timer1.enabled() != watches)
        Timer1.setEnabled(watches);
    if (!watches)
        m_question.HideToolTip();
}

void TaskBar::look() {
    using Notice = Watch::Notice;
    const Notice shown = !m_question.isOut()          ? Notice::None
                         : m_question.BolForRestart() ? Notice::Restart
                                                      : Notice::Alerts;
    const Notice wanted = m_watch.tick(shown);
    if (wanted == Notice::None)
        m_question.HideToolTip();
    else if (wanted != shown)
        m_question.ShowToolTip(wanted == Notice::Restart, m_watch.alertColours());
    else
        m_question.setColours(m_watch.alertColours());
}

void TaskBar::answer(bool forRestart) {
    if (forRestart)
        m_program.restart();
    else
        m_program.AppShow();
}

} // namespace restarter
