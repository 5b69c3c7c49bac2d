/*
 * Fills the chart from the rows of a list, in an order that the steps rely on: issues, persons,
 * areas, orders, links and finally the load. Orders need the rows of their areas, and links need
 * the bars of both orders. Between the rows waiting events are handled, so the user can cancel or
 * the window can vanish in the middle; the loops ask about this at every row and end early.
 * Whatever way the run ends, the window is given back if it still exists.
 */
#include "app/choices.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/area/LiLi.h"
#include "data/order/Scst.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "scheduling/Gantt.h"

#include <QCoreApplication>
#include <QScopeGuard>

using namespace Qt::StringLiterals;
using ui::GanttChart;

namespace {

QDateTime momentOf(const QString &stamp) {
    return stamp.isEmpty() ? QDateTime() : VarnekUtiCommon::StampToDate(stamp);
}

// What works goes on until now at least, and so does what has no estimate. No bar ends before its start.
QDateTime endOf(const sche::Row &shown) {
    const sche &order = shown.order;
    // Beyond Paused the recorded end counts, before that the expected one.
    const QDateTime end =
        momentOf(order.Status > Scst::Paused ? order.Ended : order.ExpectedEnd(shown.texts));
    const QDateTime now = Regional::SafeNow();
    const bool goesOn = !end.isValid() || (order.Status == Scst::Working && end < now);
    // At 11:00 a working order expected for 10:00 ends at 11:00, while a paused one keeps 10:00.
    // One that starts at 15:00 and has no estimate would end at 11:00 too; the later of end and
    // start makes that 15:00.
    return std::max(goesOn ? now : end, momentOf(order.TakenSince()));
}

QString descriptionOf(const QHash<QString, QString> &descriptions, const QString &line) {
    return descriptions.value(line.toUpper());
}

} // namespace

// The state of a single refresh. It keeps references to the view and the rows, so it must not
// outlive the call that made it. The form is held by a pointer that turns null when the window is
// destroyed.
class Gantt::Refresh {
public:
    Refresh(Gantt &gantt, const View &view, const QList<sche::Row> &rows)
        : m_gantt(gantt), m_view(view), m_form(view.form), m_chart(*view.chart), m_rows(rows) {
        // A single row gets no progress, which also keeps the division by the number of rows less
        // one away from zero.
        if (rows.size() > 1)
            m_progress.emplace();
    }
    void run(QStringList &issues);

private:
    // Lets the window hear of a press on Cancel. False: it has been pressed, or the window is gone.
    bool goesOn() {
        QCoreApplication::processEvents();
        // The form is asked first: when it is gone, the driver has gone with it and LoadAbort may
        // not be read.
        return m_form && !m_gantt.LoadAbort;
    }
    void showProgress(qsizetype row, double before) {
        // Issues fill the first half and orders the second. With 41 rows, row 20 stands at 21/80
        // among the issues and at 61/80 among the orders.
        if (m_progress && row % 10 == 0)
            m_progress->show((double(row) + before) / (2.0 * double(m_rows.size() - 1)));
    }
    bool findIssues(QStringList &issues);
    void readPersons();
    QStringList namesOf(const Tspe::Presence &presence) const;
    void insertAreas();
    void insertSubAreas(int top);
    int insertArea(int parent, const QString &line, const QString &description);
    bool insertOrders();
    void insertOrder(const sche::Row &shown, int area, const Tspe::Presence &presence);
    bool insertLinks();
    void showLoad();

    Gantt &m_gantt;
    const View &m_view;
    const QPointer<ui::Form> m_form;
    GanttChart &m_chart;
    const QList<sche::Row> &m_rows;
    std::optional<Progress> m_progress;
    // Covers the time of all orders, so that each order finds its persons here without another
    // question to the database.
    QList<Tspe::Presence> m_presence;
    QHash<QString, QString> m_names; // of persons
    // Rows by the area's id in upper case; 0 means that there is none.
    QHash<QString, int> m_areas;
};

void Gantt::GanttRefresh(const View &view, const QList<sche::Row> &rows, QStringList &issues) {
    {
        // Emptying the list is no choice of the user and must not be taken for one.
        const QSignalBlocker quiet(view.results);
        view.results->clear();
    }
    if (rows.isEmpty())
        return;
    // Both pointers turn null if their widget is destroyed while events are handled during the
    // run.
    const QPointer<ui::Form> form(view.form);
    const QPointer<QWidget> focused(view.form->focusWidget()); // loses the keys with the form
    view.form->setEnabled(false);
    m_isLoading = true;
    view.chart->beginUpdate();
    QString failure;
    {
        // Runs on every way out, also when an exception passes through. LoadAbort is reset here,
        // so that a cancelled refresh doesn't stop the next one.
        const auto end = qScopeGuard([&] {
            if (!form) // and this driver with it
                return;
            view.form->setEnabled(true);
            if (focused)
                focused->setFocus();
            view.chart->endUpdate();
            LoadAbort = false;
            m_isLoading = false;
        });
        try {
            Refresh(*this, view, rows).run(issues);
        } catch (const RunTimeError &error) {
            // Only kept here. The message waits until the guard has enabled the window and ended
            // the chart's update.
            failure = error.description() + u'-' + QString::number(error.number());
        }
    }
    if (form && !failure.isEmpty() && !view.quiet)
        VarnekLan::ShowMessage(u"79"_s, failure);
}

void Gantt::Refresh::run(QStringList &issues) {
    // Done before anything can stop the run, so that the caller finds a text for each row, if only
    // an empty one.
    issues.resize(m_rows.size());
    // Persons and inputs of the last refresh go now; after a cancelled run none of them are left
    // to be taken for current.
    m_gantt.m_resources.clear();
    m_gantt.m_inputs.clear();
    if (!findIssues(issues))
        return;
    readPersons();
    insertAreas();
    // Links wait for all orders, because a predecessor may stand further down in the list.
    if (!insertOrders() || !insertLinks())
        return;
    showLoad();
}

bool Gantt::Refresh::findIssues(QStringList &issues) {
    for (qsizetype i = 0; i < m_rows.size(); ++i) {
        if (!goesOn())
            return false;
        issues[i] = GanttIssueRefresh(m_rows[i]);
        showProgress(i, 1);
    }
    return true;
}

QString Gantt::GanttIssueRefresh(const sche::Row &shown) {
    enum Issue { None, WillBeLate, IsLate };
    // Take an order due at 12:00. At 10:00 with a projected end of 14:00 it will be late. At 13:00
    // it will be late if its estimate is 15:00, but is late if that was 12:30. Once ended, only
    // the recorded end counts, and a status beyond Ended has no issue.
    const auto issue = [&] {
        const sche &order = shown.order;
        const QDateTime now = Regional::SafeNow();
        // Without a due date the planned date takes its place.
        const QDateTime due = momentOf(order.DueDate.isEmpty() ? order.PlannedDate() : order.DueDate);
        if (order.Status > Scst::Ended)
            return None;
        if (order.Status == Scst::Ended)
            return momentOf(order.Ended) > due ? IsLate : None;
        if (now > due) // late is what should have ended by now
            return momentOf(order.EstiDateTime) > now ? WillBeLate : IsLate;
        return endOf(shown) > due ? WillBeLate : None;
    }();
    if (issue == None)
        return {};
    // The number of the issue, with three digits, is part of the key: WillBeLate gives
    // Sche_Issue_001 and IsLate Sche_Issue_002.
    return VarnekLan::TranslateText(u"Sche_Issue_%1"_s.arg(int(issue), 3, 10, QChar(u'0')));
}

// Persons

// Who comes for an order does so at its planned start. When it begins later, others may be planned since.
static QString crewedSince(const sche &order) {
    // The stamps are compared as text, which needs a form that sorts like the times themselves.
    return std::max(order.PlannedDate(), order.TakenSince());
}

// Everybody who is planned, in two questions for all orders.
void Gantt::Refresh::readPersons() {
    // Without rows there would be no earliest and latest order to read from below.
    if (m_rows.isEmpty())
        return;
    const auto isEarlier = [](const sche::Row &a, const sche::Row &b) {
        return crewedSince(a.order) < crewedSince(b.order);
    };
    const auto [first, last] = std::minmax_element(m_rows.begin(), m_rows.end(), isEarlier);
    Tspe planned;
    planned.Plan = true;
    // The latest moment goes in first and the earliest second.
    m_presence = planned.ActPersonsWithInOutPct(crewedSince(last->order), crewedSince(first->order));
    QStringList ids;
    for (const Tspe::Presence &presence : std::as_const(m_presence))
        ids += presence.persons;
    ids.removeDuplicates();
    // The names replace the ids in this copy and must keep their places, since both lists are read
    // by the same index below.
    QStringList names = ids;
    CurrentPerson().AddNameAndLastNameToList(names);
    for (qsizetype i = 0; i < ids.size(); ++i) {
        // Takes the id off the front: "7-Name" becomes "Name". A text without it stays whole.
        const QString idBefore = ids[i] + u'-';
        m_names.insert(ids[i], names[i].startsWith(idBefore) ? names[i].mid(idBefore.size()) : names[i]);
    }
}

// Those who are there for a part of the time only say so.
QStringList Gantt::Refresh::namesOf(const Tspe::Presence &presence) const {
    QStringList names;
    // A person whose name wasn't found appears with the id.
    for (const QString &person : presence.persons)
        names << m_names.value(person, person);
    modGUI_Uti::AppendPercentLabels(true, names, {presence.shares.begin(), presence.shares.end()});
    return names;
}

// Areas

int Gantt::InsertArea(ui::GanttChart *chart, int parent, const QString &line, const QString &description,
                      bool isMovable, QHash<QString, int> &known) {
    // The look-up creates the entry with 0, which stands for no row yet, and the reference then
    // takes the new row. Ids that differ only in case share a row. An area already known keeps its
    // parent and description.
    int &row = known[line.toUpper()];
    if (row)
        return row;
    row = chart->addRow(line, parent);
    chart->setRowData(row, line);
    chart->setCell(row, ColName, description);
    chart->addBar(row, GanttChart::SummaryBar);
    chart->setBarValue(row, GanttChart::BarResizable, isMovable);
    chart->setAreaRow(row, true);
    return row;
}

// Below a parent, whose bar spans the new one's.
int Gantt::Refresh::insertArea(int parent, const QString &line, const QString &description) {
    const int row = InsertArea(&m_chart, parent, line, description, !m_view.readOnly, m_areas);
    // The chosen area can turn up again among those of the orders. It then is its own parent here,
    // and there is nothing to span.
    if (parent && row != parent)
        m_chart.coverBar(parent, row);
    return row;
}

void Gantt::Refresh::insertAreas() {
    // Only an area chosen without machine or filter shows its whole tree, including areas without
    // orders. Otherwise just the areas of the listed orders appear, directly below the chosen one
    // or at the top.
    const bool isWholeArea = !m_view.line.isEmpty() && m_view.machine.isEmpty() && !m_view.isFiltered;
    const int top = m_view.line.isEmpty() ? 0 : insertArea(0, m_view.line, m_view.lineDescription);
    if (isWholeArea) {
        insertSubAreas(top);
        return;
    }
    // The map removes duplicates and puts the areas in the order of their ids.
    QMap<QString, QString> areas; // descriptions by id
    for (const sche::Row &row : m_rows)
        areas.insert(row.order.Id_Line, row.texts.lineDescription);
    for (auto area = areas.cbegin(); area != areas.cend(); ++area)
        insertArea(top, area.key(), area.value());
}

// Each area below the one that it belongs to, as deep as they go.
void Gantt::Refresh::insertSubAreas(int top) {
    const QHash<QString, QStringList> relations = LiLi::Children();
    requireAnswer(); // without its area an order isn't seen
    QStringList lines = relations.value(m_view.line.toUpper());
    // The list grows while it is read, hence the index. If L1 has L2 and L3, and L2 has L4, it
    // becomes L2, L3, L4. Areas already in it are not added again, so relations that form a circle
    // come to an end too.
    for (qsizetype i = 0; i < lines.size(); ++i) {
        for (const QString &line : relations.value(lines[i].toUpper())) {
            if (!lines.contains(line, Qt::CaseInsensitive))
                lines << line;
        }
    }
    if (lines.isEmpty())
        return;
    QHash<QString, QString> descriptions;
    for (EdbRows rows(
             {.table = u"Line"_s, .fields = u"Id,Desc"_s, .where = u"Id IN ("_s + sqlTextList(lines) + u')'});
         rows; rows.next())
        descriptions.insert(rows.text("Id").toUpper(), rows.text("Desc"));
    // First all areas get a row below the top one; only then can each be moved below its parent,
    // whichever of them comes first.
    for (const QString &line : std::as_const(lines))
        insertArea(top, line, descriptionOf(descriptions, line));
    for (const QString &line : std::as_const(lines)) {
        const int parent = m_areas.value(line.toUpper());
        for (const QString &child : relations.value(line.toUpper())) {
            const int row = m_areas.value(child.toUpper());
            // Leaves out a child without a row, the top area when relations lead back to it, and
            // an area named as its own child.
            if (!row || row == top || row == parent)
                continue;
            m_chart.setParentRow(row, parent);
            // The parent's bar is widened only if the chart has accepted the move.
            if (m_chart.parentRow(row) == parent)
                m_chart.coverBar(parent, row);
        }
    }
}

// Orders

bool Gantt::Refresh::insertOrders() {
    // Closed areas show their orders small; a single one would only hide them.
    for (const int area : std::as_const(m_areas)) {
        // Asked before the orders go in: until then a child can only be another area, later it
        // could be an order as well.
        const bool hasAreas = m_chart.firstChild(area) != 0;
        m_chart.expand(area, hasAreas || m_areas.size() == 1 || m_chart.wasOpened(m_chart.rowData(area)));
    }
    for (qsizetype i = 0; i < m_rows.size(); ++i) {
        if (!goesOn())
            return false;
        const sche &order = m_rows[i].order;
        const Tspe::Presence presence =
            Tspe::ProcessActPersonsWithInOutPctFromMemory(order.Id_Mach(), crewedSince(order), m_presence);
        // Kept even if the order gets no row, so its persons can still be asked for.
        m_gantt.m_resources.insert(order.Id, presence.persons);
        // An order whose area has no row is not drawn.
        if (const int area = m_areas.value(order.Id_Line.toUpper()))
            insertOrder(m_rows[i], area, presence);
        showProgress(i, double(m_rows.size()));
    }
    return true;
}

void Gantt::Refresh::insertOrder(const sche::Row &shown, int area, const Tspe::Presence &presence) {
    const sche &order = shown.order;
    const int row = m_chart.addRow(order.Id_Mach(), area);
    // The row shows the machine, but its data is the order's id, by which the needs are looked up
    // later.
    m_chart.setRowData(row, order.Id);
    m_chart.addBar(row, GanttChart::TaskBar, momentOf(order.TakenSince()), endOf(shown),
                   namesOf(presence).join(u", "_s));
    // The bar is labelled with names, while this value holds the ids.
    m_chart.setBarValue(row, GanttChart::BarResources, presence.persons.join(u','));
    m_chart.setBarValue(row, GanttChart::BarMovable, !m_view.readOnly);
    m_chart.setBarValue(row, GanttChart::BarResizable, !m_view.readOnly);
    ShowOrder(&m_chart, row, shown);
    // Comes after the dates are set, as the area's bar has to span them.
    m_chart.coverBar(area, row);
}

// Sets start and end again although a new bar has them already, so that it also serves a row whose
// order has changed.
void Gantt::ShowOrder(GanttChart *chart, int row, const sche::Row &shown) {
    constexpr double secondsOfDay = 86400;
    const sche &order = shown.order;
    chart->setBarValue(row, GanttChart::BarStart, momentOf(order.TakenSince()));
    chart->setBarValue(row, GanttChart::BarEnd, endOf(shown));
    // A share, not a percentage: 25 of 100 pieces give 0.25.
    chart->setBarValue(row, GanttChart::BarProgress, modCommon::SafeDivide(order.Qt, order.Target));
    chart->setCell(row, ColId, order.Id_Mach());
    chart->setCell(row, ColName, order.Comment);
    chart->setCell(row, ColOrderId, order.OrderId);
    chart->setCell(row, ColWBS, order.WBS);
    chart->setCell(row, ColPlanning, order.Planning);
    chart->setCell(row, ColDueDate, momentOf(order.DueDate));
    // The estimate is in seconds and the column in days: 43200 becomes 0.5.
    chart->setCell(row, ColWork, order.Esti / secondsOfDay);
    chart->setCell(row, ColStatus, order.Status);
    ShowStatus(chart, row, order.Status);
}

void Gantt::ShowLinkType(GanttChart *chart, const QString &link, int type) {
    constexpr struct {
        int leaves, enters;
    } ends[] = {{GanttChart::EndEdge, GanttChart::EndEdge},
                {GanttChart::EndEdge, GanttChart::StartEdge},
                {GanttChart::StartEdge, GanttChart::EndEdge},
                {GanttChart::StartEdge, GanttChart::StartEdge}};
    // The type is the index into the table: 1 leads from the end of the predecessor to the start
    // of the order. Any other number leaves the link as the chart made it.
    if (type >= 0 && type < int(std::size(ends)))
        chart->setLinkEnds(link, ends[type].leaves, ends[type].enters);
}

bool Gantt::Refresh::insertLinks() {
    for (const auto &[order, texts] : m_rows) {
        if (!goesOn())
            return false;
        const QStringList predecessors = texts.predecessors.split(u',', Qt::SkipEmptyParts);
        // Empty parts stay here, so that each type keeps its place: in "1,,3" the 3 belongs to the
        // third predecessor.
        const QStringList types = texts.linkTypes.split(u',');
        // With 0 the loop below doesn't start: the order has no predecessors or no row.
        const int row = predecessors.isEmpty() ? 0 : m_chart.findRow(order.Id);
        for (qsizetype i = 0; i < predecessors.size() && row; ++i) {
            const int from = m_chart.findRow(predecessors[i]);
            // A predecessor that isn't in the chart as an order is passed over; the next one still
            // takes the type at its own place.
            if (m_chart.barType(from) != GanttChart::TaskBar)
                continue;
            const QString key = VarnekUtiCommon::NextLetterCode();
            m_chart.addLink(key, from, row);
            bool isNumber = false;
            const int type = types.value(i).toInt(&isNumber);
            // A missing or unreadable type leaves the chart's own ends.
            if (isNumber)
                ShowLinkType(&m_chart, key, type);
        }
    }
    return true;
}

// All orders count for one product: the first of all that they need.
void Gantt::Refresh::showLoad() {
    m_view.results->setVisible(m_view.showsLoad && m_view.chart->visible());
    m_chart.showLoad(m_view.showsLoad);
    if (!m_view.showsLoad)
        return;
    QStringList ids, products;
    QList<sche> orders;
    for (const sche::Row &row : m_rows) {
        ids << row.order.Id;
        orders << row.order;
    }
    m_gantt.readInputs(orders);
    // This pass only gathers the products; its sums are dropped. The common product is known after
    // the last order: if the first one needs B2 and the second A1, A1 counts for both.
    for (const QString &id : std::as_const(ids))
        m_gantt.WorkingOrderQuantityTargetInput(id, {}, products);
    const QString product = products.value(0).section(u'-', 0, 0);
    for (const QString &id : std::as_const(ids)) {
        if (const int row = product.isEmpty() ? 0 : m_chart.findRow(id))
            m_chart.setBarValue(row, GanttChart::BarLoad,
                                m_gantt.WorkingOrderQuantityTargetInput(id, product, products));
    }
    m_chart.setCriticalLoad(product.isEmpty() ? 0 : StockQt(product));
    const QSignalBlocker quiet(m_view.results); // nobody has chosen
    m_view.results->addItems(products);
    // The first entry is the product whose need the bars show, so list and chart agree.
    m_view.results->setListIndex(products.isEmpty() ? -1 : 0);
}
