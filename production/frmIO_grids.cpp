// The lists of inputs and outputs: columns and rows of each caller, and how cells look.
#include "app/gridCells.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/order/Scst.h"
#include "data/order/modPr.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/record/Tspr.h"
#include "production/frmIO.h"

using namespace Qt::StringLiterals;

namespace {

// Positions in the lists of records. The lists of relations have one column less in front, so
// there each is one lower.
enum Column { DescriptionColumn = 6, OwnerColumn = 8, SyncColumn = 11 };

} // namespace

// --- Columns

void frmIO::setUpColumns(const QString &columns, const QString &captions) {
    for (const Page page : pages) {
        if (maySee(page))
            ColumnAlignments =
                VarnekUti::SetupOwnerDrawGridColumns(grid(page), columns, titles(page), captions, false);
    }
    // Both flags are shown as ticks.
    const int confirm = m_caller == ProductRelations ? 11 : 12;
    for (const Page page : pages) {
        for (const int flag : {confirm, confirm + 1})
            grid(page)->setColWords(flag, {QString(), u"✓"_s});
    }
}

// The description takes the room that the others leave.
void frmIO::fitColumns(Page page) {
    // Fits the columns to their texts, then widens the description by what is left: if 100 are
    // free, a description of 250 becomes 350. The titles are a grid of their own and get the same
    // width, or they would not stand above their columns.
    ui::DrawGrid *list = grid(page);
    VarnekUti::AutoFitTitledGridColumns(list, titles(page), {});
    int free = list->width() - 2;
    for (int col = 0; col < list->cols(); ++col)
        free -= list->colWidth(col);
    const int description = DescriptionColumn - (m_caller == ProductRelations ? 1 : 0);
    if (free <= 0 || description >= list->cols())
        return;
    const int width = list->colWidth(description) + free;
    list->setColWidth(description, width);
    titles(page)->setColWidth(description, width);
}

// --- Rows

QString frmIO::rowText(const modIO::Material &material) const {
    return m_caller == ProductRelations ? modPr::BuildRelationRow(material) : modIO::BuildIORow(material);
}

// Appends to m_materials and fills the grid in the same order. That the list position equals the
// grid row is what listed, addRow and removeRow build on. As nothing is emptied here, the page's
// materials must be empty before the call.
void frmIO::showRows(Page page, const QList<Row> &rows) {
    QStringList texts;
    for (const Row &row : rows) {
        m_materials[page] << row.material;
        texts << (QStringList(rowText(row.material)) + row.userFields).join(u'\t');
    }
    VarnekUti::FillGridFromRows(texts, grid(page));
    grid(page)->setRow(-1);
    fitColumns(page);
}

void frmIO::fill(Page page, const QList<modIO::Material> &materials) {
    if (!maySee(page))
        return;
    QList<Row> rows;
    for (const modIO::Material &material : materials)
        rows.append({shownIn(material)});
    showRows(page, rows);
}

// The loading methods end here when the database gave no answer. m_hasRead then tells that the
// lists do not show what is stored.
void frmIO::tellUnread() {
    m_hasRead = false;
    VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

// Reads and shows one page after the other, so a failure on the second leaves the first filled.
// m_relations is set once both were read; it keeps the relations as loaded, in the same form that
// listedRelations gives again after changes.
void frmIO::LoadProductRelations() {
    setUpColumns(u"5NL,0NL,0NL,0NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,1AL,1AL"_s,
                 VarnekLan::TranslateText(u"grtPr"_s));
    for (const Page page : pages) {
        const auto relations = Prpr::Load(txtProductId->text(), page);
        if (!relations)
            return tellUnread();
        fill(page, *relations);
    }
    m_relations = listedRelations();
}

QList<Prpr> frmIO::listedRelations() const {
    QList<Prpr> relations;
    for (const Page page : pages) {
        for (const modIO::Material &material : m_materials.value(page))
            relations.append({.Id_Prod1 = txtProductId->text(),
                              .IO = quint8(page),
                              .Id_Prod2 = material.Id_Prod,
                              .Qt = material.Qt,
                              .Confirm = material.Confirm,
                              .Produce = material.Produce});
    }
    return relations;
}

// The order editor shows the two flags; for other callers those columns get no width. Both pages
// are read in one call before either is filled, so a failure fills neither.
void frmIO::LoadParentIO() {
    setUpColumns(m_caller == OrderEditor
                     ? u"12AL,5NR,5NR,5NR,5NR,15AL,35AL,0AL,0AL,0AL,0AL,0AL,1AL,1AL,8AL,12AL,8AL,12AL"_s
                     : u"12AL,5NR,5NR,5NR,5NR,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,8AL,12AL,8AL,12AL"_s,
                 VarnekLan::TranslateText(u"grtIO"_s));
    QList<modIO::Material> inputs, outputs;
    if (!tsio::Load(ParentId, inputs, outputs, {}))
        return tellUnread();
    fill(Inputs, inputs);
    fill(Outputs, outputs);
}

// Shows the materials of the record in ParentId, or with chkResults those of the order's
// production records. With grouping, the first column and the four before the user fields get no
// width.
void frmIO::LoadViewerIO() {
    const bool groups = chkGroup->isTicked();
    QString columns = groups
                          ? u"0AL,5NL,5NL,5NL,5NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL"_s
                          : u"12AL,5NL,5NL,5NL,5NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,8AL,12AL,8AL,12AL"_s;
    UserFieldIds = CurrentPerson().Fields_Production.split(u'|', Qt::SkipEmptyParts);
    // One column for each chosen field: two fields add ",10AL,10AL", and their captions follow the
    // fixed ones in the same order.
    columns += QString(u",10AL"_s).repeated(UserFieldIds.size());
    setUpColumns(columns, (QStringList(VarnekLan::TranslateText(u"grtIO"_s)) + UserFieldIds).join(u','));

    QList<modIO::Material> materials[2];
    if (!(chkResults->isTicked() ? loadOrderRecords(materials[0], materials[1])
                                 : tsio::Load(ParentId, materials[0], materials[1], {})))
        return tellUnread();
    for (const Page page : pages) {
        if (!maySee(page))
            continue;
        // Inputs must come directly before Outputs in Page, as the difference picks 0 or 1 from
        // the array.
        const QList<Row> rows = withUserFields(materials[page - Inputs], page);
        showRows(page, groups ? grouped(rows) : rows);
    }
}

// Who works in the present shift alone sees only that; empty: everything.
QString frmIO::orderRecordsSince() const {
    return CurrentPerson().HasRole(Pers::WorksOutsideShift) ? QString()
                                                            : Shif::PresentPeriod(MachineId).from();
}

// Of what was made for the order.
bool frmIO::loadOrderRecords(QList<modIO::Material> &inputs, QList<modIO::Material> &outputs) {
    const QString since = orderRecordsSince();
    QStringList records;
    bool isRead = true;
    for (const QString &machine : Scst::MachinesOf(ParentId, MachineId)) {
        for (const Tspr &record : Tspr::LoadByOrderId(machine, since, txtPN->text(), true))
            records << record.Id;
        // An empty list can mean no records or no answer, so this is asked after each machine. One
        // failure makes the whole reading fail, rather than showing a part as if it were complete.
        isRead &= wasAnswered();
    }
    return isRead && tsio::Load(records, inputs, outputs, {});
}

// The definitions of each product are read once, and the values of its rows in one question.
QList<frmIO::Row> frmIO::withUserFields(const QList<modIO::Material> &materials, Page page) const {
    // Loading the definitions below overwrites the shared field set, which the fields panel uses;
    // this object keeps that set until the method ends.
    const modFields::KeepFieldSet panel;
    QHash<QString, QStringList> recordsOf;
    if (!UserFieldIds.isEmpty()) {
        for (const modIO::Material &material : materials)
            recordsOf[material.Id_Prod] << material.Id;
    }
    QHash<QString, FieldSet> values;
    for (auto product = recordsOf.cbegin(); product != recordsOf.cend(); ++product) {
        modFields::LoadOwnerFieldDefs(u"ProF"_s, product.key(), {}, page, MachineId);
        values.insert(
            modFields::ReadFieldValuesOf(product.value(), modFields::fields(), u"ProF"_s, u"PrFi"_s));
    }
    QList<Row> rows;
    // Goes through the materials again and not through the hash, whose order is arbitrary, so the
    // rows keep the order in which they were read.
    for (const modIO::Material &material : materials) {
        Row row{shownIn(material)};
        const FieldSet fields = values.value(material.Id);
        for (const QString &variable : UserFieldIds) {
            const auto field = std::find_if(fields.begin(), fields.end(),
                                            [&](const Field &one) { return one.Var == variable; });
            row.userFields << (field == fields.end() ? QString() : field->firstValue());
        }
        rows << row;
    }
    return rows;
}

// Rows that agree in product and fields become one.
QList<frmIO::Row> frmIO::grouped(const QList<Row> &rows) {
    QList<Row> groups;
    for (const Row &row : rows) {
        const auto group = std::find_if(groups.begin(), groups.end(), [&](const Row &other) {
            return other.material.Id_Prod == row.material.Id_Prod && other.userFields == row.userFields;
        });
        if (group == groups.end()) {
            groups << row;
            continue;
        }
        modIO::Material &sum = group->material;
        // Has to be worked out before the stored quantity grows. Example: 10 with equivalence 2
        // counts 5, and 30 with equivalence 10 counts 3; the sum is 40 stored and 8 counted, so
        // the group gets equivalence 5 and shows 8.
        const double counted = sum.counted(sum.Qt) + row.material.counted(row.material.Qt);
        sum.Qt += row.material.Qt;
        if (counted != 0) // each may have been counted in its own way
            sum.unit.equivalence = sum.Qt / counted;
    }
    return groups;
}

// Gives a copy, so callers can still use the row after the list has been changed. Row -1, meaning
// nothing selected, gives nothing.
std::optional<modIO::Material> frmIO::listed(int row) const {
    const QList<modIO::Material> materials = m_materials.value(ActivePage);
    return row < 0 || row >= materials.size() ? std::nullopt : std::optional(materials[row]);
}

// --- Cells

void frmIO::paint(Page page, ui::Surface &surface, int row, int col, const QRect &place, bool selected) {
    const bool isRelation = m_caller == ProductRelations;
    // The rows of the record in ParentId stand out among those of other records, and relations do
    // in any case. A group does not count as own.
    const bool isOwn =
        !chkGroup->isTicked() && grid(page)->cellText(row, OwnerColumn - int(isRelation)) == ParentId;
    modMain::PaintCellLinkMark(
        {grid(page), surface, row, col, place.x(), place.y(), place.width(), place.height()},
        {.selected = selected, .strong = isOwn || isRelation, .linkColumn = SyncColumn - int(isRelation)},
        ColumnAlignments);
}
