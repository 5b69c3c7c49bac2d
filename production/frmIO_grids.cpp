// The lists of inputs and outputs: columns and rows of each caller, and how cells look.
#include "app/gridCells.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/order/modPr.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/record/Tspr.h"
#include "production/frmIO.h"

using namespace Qt::StringLiterals;

namespace {

enum Column { ProductColumn = 5, DescriptionColumn = 6, OwnerColumn = 8, SyncColumn = 11 };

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

void frmIO::fill(Page page, const QStringList &rows) {
    if (!maySee(page))
        return;
    VarnekUti::FillGridFromRows(rows, grid(page));
    grid(page)->setRow(-1);
    fitColumns(page);
}

void frmIO::LoadProductRelations() {
    setUpColumns(u"5NL,0NL,0NL,0NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,1AL,1AL"_s,
                 VarnekLan::TranslateText(u"grtPr"_s));
    for (const Page page : pages)
        fill(page, Prpr::Load(txtProductId->text(), page, program().person.Lang));
}

void frmIO::LoadParentIO() {
    setUpColumns(m_caller == OrderEditor
                     ? u"12AL,5NR,5NR,5NR,5NR,15AL,35AL,0AL,0AL,0AL,0AL,0AL,1AL,1AL,8AL,12AL,8AL,12AL"_s
                     : u"12AL,5NR,5NR,5NR,5NR,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,8AL,12AL,8AL,12AL"_s,
                 VarnekLan::TranslateText(u"grtIO"_s));
    QStringList inputs, outputs;
    tsio::Load(ParentId, inputs, outputs, {.inPercent = true, .language = program().person.Lang});
    fill(Inputs, inputs);
    fill(Outputs, outputs);
}

void frmIO::LoadViewerIO() {
    const bool groups = chkGroup->isTicked();
    QString columns = groups
                          ? u"0AL,5NL,5NL,5NL,5NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL"_s
                          : u"12AL,5NL,5NL,5NL,5NL,15AL,35AL,0AL,0AL,0AL,0AL,0AL,0AL,0AL,8AL,12AL,8AL,12AL"_s;
    UserFieldIds = CurrentPerson().Fields_Production.split(u'|', Qt::SkipEmptyParts);
    QList<int> keys{ProductColumn};
    for (qsizetype i = 0; i < UserFieldIds.size(); ++i) {
        columns += u",10AL"_s;
        keys << modIO::rowCells + int(i);
    }
    setUpColumns(columns, (QStringList(VarnekLan::TranslateText(u"grtIO"_s)) + UserFieldIds).join(u','));

    QStringList rows[2];
    if (chkResults->isTicked())
        loadOrderRecords(rows[0], rows[1]);
    else
        tsio::Load(ParentId, rows[0], rows[1], {.inPercent = true, .language = program().person.Lang});
    for (const Page page : pages) {
        QStringList &shown = rows[page - Inputs];
        if (!maySee(page))
            continue;
        appendUserFields(shown, page);
        if (!groups) {
            fill(page, shown);
            continue;
        }
        constexpr int quantity = 1, behindWeight = 3;
        VarnekUti::GroupAndSumRows(keys, quantity, behindWeight, shown, grid(page));
        grid(page)->setRow(-1);
        fitColumns(page);
    }
}

// Of everything that was made for the order; who works in the present shift alone sees only that.
void frmIO::loadOrderRecords(QStringList &inputs, QStringList &outputs) {
    QString since;
    if (!CurrentPerson().HasRole(Pers::WorksOutsideShift))
        since = Shif::PresentPeriod(MachineId).from();
    QStringList records;
    for (const Tspr &record : Tspr::LoadByOrderId(MachineId, since, txtPN->text(), true))
        records << record.Id;
    tsio::Load(records, inputs, outputs, {.inPercent = true, .language = program().person.Lang});
}

// The definitions of each product are read once, and the values of its rows in one question.
void frmIO::appendUserFields(QStringList &rows, Page page) const {
    if (UserFieldIds.isEmpty())
        return;
    const modFields::KeepFieldSet panel;
    QHash<QString, QStringList> recordsOf;
    QList<std::optional<modIO::ParsedRow>> parsed;
    for (const QString &row : std::as_const(rows)) {
        parsed << modIO::ParseIORow(row);
        if (parsed.last())
            recordsOf[parsed.last()->Id_Prod] << parsed.last()->Id;
    }
    QHash<QString, FieldSet> values;
    for (auto product = recordsOf.cbegin(); product != recordsOf.cend(); ++product) {
        modFields::LoadOwnerFieldDefs(u"ProF"_s, product.key(), {}, page, MachineId);
        values.insert(
            modFields::ReadFieldValuesOf(product.value(), modFields::fields(), u"ProF"_s, u"PrFi"_s));
    }
    for (qsizetype i = 0; i < rows.size(); ++i) {
        const FieldSet fields = parsed[i] ? values.value(parsed[i]->Id) : FieldSet();
        for (const QString &variable : UserFieldIds) {
            const auto field = std::find_if(fields.begin(), fields.end(),
                                            [&](const Field &one) { return one.Var == variable; });
            rows[i] += u'\t' + (field == fields.end() ? QString() : field->firstValue());
        }
    }
}

std::optional<modIO::ParsedRow> frmIO::listed(int row) const {
    if (row < 0 || row >= grid(ActivePage)->rows())
        return {};
    const QString text = grid(ActivePage)->rowText(row);
    return m_caller == ProductRelations ? modPr::ParseRelationRow(text) : modIO::ParseIORow(text);
}

// --- Cells

void frmIO::paint(Page page, ui::Surface &surface, int row, int col, const QRect &place, bool selected) {
    const bool isRelation = m_caller == ProductRelations;
    const bool isOwn =
        !chkGroup->isTicked() && grid(page)->cellText(row, OwnerColumn - int(isRelation)) == ParentId;
    modMain::PaintCellLinkMark(
        {grid(page), surface, row, col, place.x(), place.y(), place.width(), place.height()},
        {.selected = selected, .strong = isOwn || isRelation, .linkColumn = SyncColumn - int(isRelation)},
        ColumnAlignments);
}
