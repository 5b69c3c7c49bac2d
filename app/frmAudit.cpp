/*
 * Lists the stored versions of one record from an audit table, oldest first, with the columns
 * about the change itself moved to the front. ShowIt keeps the table's name, offers the ids found
 * in it and, when it is given an id, goes straight on to RefreshGrid; otherwise the search button
 * leads there. RefreshGrid reads the table kept in m_table, so ShowIt has to come first.
 */
#include "app/frmAudit.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/formSize.h"
#include "core/ui/grids.h"
#include "platform/regional.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// Who, where, when and what was done: the last columns of each audit table, and the first ones of the list.
constexpr int auditColumns = 4;

// Exactly fourteen digits are taken for a moment and shown in the local form. If they make no
// valid one, with a month of 13 for example, the value stays as it is.
QString shownValue(const QString &value) {
    if (value.size() != 14 || !VarnekUtiCommon::IsValidValue(value, VarnekUtiCommon::DigitsValue))
        return value;
    const QDateTime moment = QDateTime::fromString(value, u"yyyyMMddHHmmss"_s);
    return moment.isValid() ? localform::dateText(moment) : value;
}

QString nameOf(const QString &column) {
    // "Operation" is a step of work everywhere else.
    const QString text = VarnekLan::TranslateText(column == "Operation"_L1 ? u"KindOfChange"_s : column);
    // A column without a translation keeps its own name instead of an empty heading.
    return text.isEmpty() ? column : text;
}

} // namespace

frmAudit::frmAudit() : Window(u"frmAudit"_s) {
    using namespace layout;
    build(column({
                     row({
                         field(label(lblId, "lblId").key(u"frmAudit"_s), combo(cmbId, "cmbId")).width(400),
                         column({space(24), button(cmdSearch, "cmdSearch", IC_Search)}).spacing(0).width(200),
                         space(),
                         column({space(24), headerIcons(u"registrywin.html"_s)}).spacing(0).width(252),
                     }),
                     withBars(grid(mshAudit, "mshAudit"), scrVert, scrHoriz),
                     row({button(cmdClose, "cmdClose", IC_Close, 112).height(stretch), space()}).height(68),
                 })
              .spacing(12));
    connect(cmbId, &ui::Widget::clicked, this, [this] { cmdSearch->setEnabled(!cmbId->text().isEmpty()); });
    connect(cmdSearch, &TarskButton::clicked, this, [this] { RefreshGrid(cmbId->text()); });
    connect(cmdClose, &TarskButton::clicked, this, &frmAudit::closeBoxPressed);
}

void frmAudit::ShowIt(ui::Form *returnTo, const QString &table, const QString &id) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"frmAudit"_s)));
    m_table = table;
    mshAudit->clear();
    // Stays off until the box reports a click while it holds a text.
    cmdSearch->setEnabled(false);
    cmbId->clear();
    // Without an answer the box stays empty, and the window opens all the same.
    if (const auto ids = edb().query(u"SELECT DISTINCT Id FROM %1 ORDER BY Id"_s.arg(sqlTable(table))))
        cmbId->addItems(ids->texts(0));
    openFrom(returnTo);
    if (id.isEmpty())
        return;
    cmbId->setText(id);
    RefreshGrid(id);
}

void frmAudit::RefreshGrid(const QString &id) {
    if (id.isEmpty())
        return;
    const ui::WaitCursor wait(this);
    mshAudit->clear();
    const auto versions = edb().query(
        u"SELECT * FROM %1 WHERE Id=%2 ORDER BY Id,LastUpdate"_s.arg(sqlTable(m_table), sqlText(id)));
    // A failed query gets a message, while an id without versions just leaves the grid empty.
    if (!versions) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    if (versions->rowCount() == 0)
        return;
    QList<int> order(versions->columnCount());
    std::iota(order.begin(), order.end(), 0);
    // Brings the last four columns to the front: with seven columns the order becomes 3, 4, 5, 6,
    // 0, 1, 2. The table must have at least four.
    std::rotate(order.begin(), order.end() - auditColumns, order.end());
    // Counted as in the table, not as shown. order holds table positions too, so the comparison
    // below still finds this column, although it is shown fourth.
    const int operation = versions->columnCount() - 1;

    QStringList captions;
    for (const int column : std::as_const(order)) {
        const QString &name = versions->columnName(column);
        // The size is the number of captions so far, so the first four get translated and the
        // others keep their names from the database.
        captions << (captions.size() < auditColumns ? nameOf(name) : name);
    }
    QStringList rows;
    for (int row = 0; row < versions->rowCount(); ++row) {
        QStringList cells;
        for (const int column : std::as_const(order)) {
            const QString value = versions->text(row, column);
            // The stored kind of change is part of a text's key: X is looked up as SDB_X.
            cells << (column == operation ? VarnekLan::TranslateText(u"SDB_"_s + value) : shownValue(value));
        }
        rows << cells.join(u'\t');
    }
    const QStringList formats(order.size(), u"10AL"_s);
    VarnekUti::SetupGridColumns(mshAudit, formats.join(u','), captions.join(u','));
    VarnekUti::FillGridFromRowsWithProgress(this, rows, mshAudit);
    VarnekUti::AutoFitGridColumns(mshAudit, {}, 0);
}
