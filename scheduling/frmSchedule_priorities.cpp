// Priorities: the text by which lists of orders are sorted first.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Scst.h"
#include "scheduling/frmSchedule.h"

using namespace Qt::StringLiterals;

void frmSchedule::PrioritizeByWbs() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    constexpr int longest = 14;
    const QString title = VarnekLan::TranslateText(u"PrioritizeWBS"_s);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = title,
         .title = title,
         .maxLength = longest,
         .proposal = modGUI_Uti::CommonColumnValue(m_orders.grid(), sche::ColWBS, rows)});
    if (answer.cancelled || answer.text.isEmpty())
        return;
    if (CommPort::ForbiddenChars(answer.text)) {
        VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(u"ColGanttWBS"_s),
                               u' ' + VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                                   CommPort::ForbiddenChars_String());
        return;
    }
    for (const QString &order : m_orders.markedOrders()) {
        if (!IsRowLockedForUser(m_orders.rowOf(order)))
            changeRow(order, [&](sche &changed) {
                changed.WBS = answer.text;
                promiseEnd(changed);
            });
    }
}

// The order changes places with its neighbour above (-1) or below (1). Both need a priority for that, and the
// list must show them in their order.
void frmSchedule::UpdateOrderByPriority(int step) {
    if (m_orders.sortColumn() != sche::ColWBS) {
        offerNumbers();
        return;
    }
    const QList<int> rows = m_orders.markedRows();
    if (rows.size() != 1) {
        VarnekLan::ShowMessage(rows.isEmpty() ? u"PleaseSelectItem"_s : u"NeedRowOnly1"_s);
        return;
    }
    const int row = rows.first();
    const int neighbour = row + step;
    if (neighbour < 0 || neighbour >= m_orders.grid()->rows())
        return;
    if (IsRowLockedForUser(row) || IsRowLockedForUser(neighbour)) {
        VarnekLan::ShowMessage(u"NotOwner"_s);
        return;
    }
    const QString own = m_orders.order(row).WBS;
    const QString other = m_orders.order(neighbour).WBS;
    const bool isInOrder = step < 0 ? other < own : own < other;
    if (own.isEmpty() || other.isEmpty() || !isInOrder) {
        const QString order = m_orders.order(row).Id;
        offerNumbers();
        {
            const ScopedValue changing(m_isChanging, true);
            m_orders.sortIn(0);
        }
        selectOrder(m_orders.rowOf(order));
        return;
    }
    const auto give = [this](int changed, const QString &priority) {
        changeRow(m_orders.order(changed).Id, [&](sche &order) { order.WBS = priority; });
    };
    give(row, other);
    give(neighbour, own);
    const ScopedValue changing(m_isChanging, true);
    const sche::Row moved = m_orders.at(row);
    m_orders.remove(row);
    m_orders.insert(moved, neighbour);
    selectOrder(neighbour);
}

void frmSchedule::offerNumbers() {
    const QString column = m_orders.titles()->cellText(0, sche::ColWBS);
    if (VarnekLan::ShowMessage(u"OrderByPriorityColumn"_s, column) == VarnekLan::Yes)
        RenumberPriorities();
}

// What is released already keeps its priority, as long as it has one.
void frmSchedule::RenumberPriorities() {
    const int rows = m_orders.grid()->rows();
    const int digits = int(QString::number(rows).size());
    const auto isNumbered = [this](int row) {
        return m_orders.order(row).Status == Scst::Draft || m_orders.order(row).WBS.isEmpty();
    };
    for (int row = 0; row < rows; ++row) {
        if (isNumbered(row) && IsRowLockedForUser(row)) {
            VarnekLan::ShowMessage(u"NotOwner"_s);
            return;
        }
    }
    int number = 0;
    for (int row = 0; row < rows; ++row) {
        if (!isNumbered(row))
            continue;
        const QString priority = QString::number(++number).rightJustified(digits, u'0');
        changeRow(m_orders.order(row).Id, [&](sche &order) { order.WBS = priority; });
    }
}
