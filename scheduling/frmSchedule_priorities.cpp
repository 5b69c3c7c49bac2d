// Priorities: the text by which lists of orders are sorted first.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Scst.h"
#include "scheduling/frmSchedule.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int longest = 14;

// A priority between two others, as texts are sorted; empty: there is no room.
QString between(const QString &low, const QString &high) {
    QString found;
    for (QString zeros; found.isEmpty() && low.size() + zeros.size() + 2 <= longest; zeros += u'0') {
        const QString next = low + u'.' + zeros + u'5';
        if (high.isEmpty() || next < high)
            found = next;
    }
    return found;
}

} // namespace

void frmSchedule::PrioritizeByWbs() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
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
    const auto give = [this](int changed, const QString &priority) {
        changeRow(m_orders.order(changed).Id, [&](sche &order) { order.WBS = priority; });
    };
    const bool isInOrder = step < 0 ? other < own : own < other;
    if (isInOrder) {
        give(row, other);
        give(neighbour, own);
    } else if (own != other || own.isEmpty() || !postpone(std::min(row, neighbour))) {
        const QString order = m_orders.order(row).Id;
        offerNumbers();
        {
            const ScopedValue changing(m_isChanging, true);
            m_orders.sortIn(0);
        }
        selectOrder(m_orders.rowOf(order));
        return;
    }
    const ScopedValue changing(m_isChanging, true);
    const sche::Row moved = m_orders.at(row);
    m_orders.remove(row);
    m_orders.insert(moved, neighbour);
    selectOrder(neighbour);
}

// Of orders with one priority, this one comes behind the next. So do those that follow: they get a priority
// in between. False: there is none, or one of them may not be changed.
bool frmSchedule::postpone(int row) {
    const QString priority = m_orders.order(row).WBS;
    QStringList later{m_orders.order(row).Id};
    int next = row + 2;
    for (; next < m_orders.grid()->rows() && m_orders.order(next).WBS == priority; ++next) {
        if (IsRowLockedForUser(next))
            return false;
        later << m_orders.order(next).Id;
    }
    const QString lower = between(priority, m_orders.order(next).WBS);
    for (const QString &order : std::as_const(later)) {
        if (!lower.isEmpty())
            changeRow(order, [&](sche &changed) { changed.WBS = lower; });
    }
    return !lower.isEmpty();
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
