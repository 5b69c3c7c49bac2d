// The machines in the main window: state, order, and what waits for whoever looks.
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/machine/MachineView.h"
#include "data/machine/Tius.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

// Fills the grid of machines and keeps it fresh. A reader loads the machines with their states and
// texts, and its answer goes to showMachines, which builds all rows anew and then fits the
// columns. Row 0 holds the titles, so the machine at index n of m_machines stands in row n + 1.
// These column numbers are also the order of the cells in rowOf and of the titles and widths in
// showTitles; they must change together, with FirstSign behind the last text.
enum Column {
    MachineColumn,
    DescriptionColumn,
    StateColumn,
    StartColumn,
    OrderColumn,
    ProductColumn,
    FirstSign
};

constexpr qint64 refreshEvery = 60'000;
constexpr int flexLeft = 1;

// A state code without a description of its own is shown by the text of its type; without a code
// the text stays empty.
QString stateText(const Macs &state) {
    const QString text = Tius::GetDescription(state.Id_TU);
    return text.isEmpty() && !state.Id_TU.isEmpty() ? modCommon::StateCodeToText(state.TUTypeCurrent) : text;
}

QString rowOf(const frmMain::ShownMachine &shown) {
    const Mach &machine = shown.machine;
    const Macs &state = machine.State;
    const QString since = state.Id_TUSince.isEmpty()
                              ? QString()
                              : modCommon::DateToShortText(VarnekUtiCommon::StampToDate(state.Id_TUSince));
    // Tabs divide the cells, so the list must keep the order of Column.
    return QStringList{machine.Id, machine.Desc, shown.state, since, state.PN, state.Id_Prod}.join(u'\t');
}

void showSign(ui::FlexGrid *grid, int row, int kind) {
    const int column = FirstSign + kind;
    grid->setCellText(row, column, QChar(modGUI_Uti::notificationIcons[kind] + u' '));
    grid->setCellFont(row, column, u"tarskZ9Icons"_s, 0);
}

void showState(ui::FlexGrid *grid, int row, const Macs &state) {
    if (!state.Id_TU.isEmpty())
        grid->setCellMark(row, StateColumn, MachineView::stateColor(state, Tius::GetType(state.Id_TU)));
    const auto notifications = modGUI_Uti::shownNotifications(state);
    for (int kind = 0; kind < modGUI_Uti::notificationKinds; ++kind) {
        // Role 0 means that nothing of this kind is waiting, and its cell stays empty.
        const int role = notifications[size_t(kind)];
        if (role == 0)
            continue;
        showSign(grid, row, kind);
        grid->setCellColors(row, FirstSign + kind, modCommon::PresentColor(role),
                            modCommon::PresentColor(modCommon::BLACK));
    }
}

void showTitles(ui::FlexGrid *grid) {
    QStringList titles;
    for (const char *key : {"Machine", "lblDesc", "TimeUsage", "lblStart", "ProductionOrder", "Product"})
        titles << VarnekLan::TranslateText(QString::fromLatin1(key));
    // Six widths for texts, then six narrow ones for signs. Another text or another kind of
    // notification needs its own entry here.
    VarnekUti::SetupGridColumns(grid, u"12AL,30AL,14AL,14AL,16AL,20AL,3AL,3AL,3AL,3AL,3AL,3AL"_s,
                                titles.join(u','));
    for (int column = MachineColumn; column < FirstSign; ++column)
        grid->setFixedAlignment(column, flexLeft);
    for (int kind = 0; kind < modGUI_Uti::notificationKinds; ++kind)
        showSign(grid, 0, kind);
}

} // namespace

void frmMain::askForMachines() {
    // Both are set before the answer comes, so refreshMachines does not ask again meanwhile, and a
    // change marked during the reading still leads to another one.
    m_askedAt = clockwork::tickCount();
    m_isOutOfDate = false;
    m_machineReader.ask(
        [] {
            const QStringList ids = Mach::LoadFiltered({}, {.ignoreLineAndLoadAll = true});
            QList<ShownMachine> machines;
            // The state texts are looked up here as well, which leaves only the drawing to
            // showMachines.
            for (const Mach &machine : ids.isEmpty() ? QList<Mach>() : Mach::LoadWithStates(ids))
                machines.append({machine, stateText(machine.State)});
            return machines;
        },
        [this](const QList<ShownMachine> &machines) { showMachines(machines); });
}

void frmMain::showMachines(const QList<ShownMachine> &machines) {
    const ui::RedrawOff quiet(*mshMachines);
    const int top = mshMachines->topRow();
    // Taken before the list is emptied. On the title row the index is -1, which gives an empty id.
    const QString current = m_machines.value(mshMachines->row() - 1);
    showTitles(mshMachines);
    m_machines.clear();
    for (const ShownMachine &shown : machines) {
        mshMachines->addItem(rowOf(shown));
        m_machines << shown.machine.Id;
        showState(mshMachines, int(m_machines.size()), shown.machine.State);
    }
    if (machines.isEmpty())
        mshMachines->addItem(u'\t' + VarnekLan::TranslateText(u"NoData"_s));
    // The third machine has index 2 and gets row 3; one that has gone gives -1 and so row 0.
    mshMachines->setRow(int(m_machines.indexOf(current)) + 1);
    fitMachines();
    // Comes last, after the row and the widths have been set, so that the former scroll position
    // is the one that stays.
    mshMachines->setTopRow(top);
}

void frmMain::refreshMachines() {
    if (m_isOutOfDate || clockwork::tickCount() - m_askedAt >= refreshEvery)
        askForMachines();
}

// The texts share the width that is left; on a small screen the description gives way.
void frmMain::fitMachines() {
    // Before showTitles has set up the columns there are no texts to share the width.
    if (mshMachines->cols() <= FirstSign)
        return;
    const ui::RedrawOff quiet(*mshMachines);
    modGUI_Uti::SyncFlexGridScrollBars(mshMachines, nullptr, scrMachines);
    VarnekUti::AutoFitGridColumns(mshMachines, {}, 0);
    int room = mshMachines->width();
    for (int column = 0; column < mshMachines->cols(); ++column)
        room -= mshMachines->colWidth(column);
    const auto widen = [&](int column, int by) {
        mshMachines->setColWidth(column, mshMachines->colWidth(column) + by);
        room -= by;
    };
    if (room < 0)
        widen(DescriptionColumn, room);
    // Dividing by the columns still to come loses no remainder: 20 is shared as 3, 3, 3, 3, 4, 4.
    // After the description gave way the room is 0 and nothing changes.
    for (int column = MachineColumn; column < FirstSign; ++column)
        widen(column, room / (FirstSign - column));
}
