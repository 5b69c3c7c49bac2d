/*
 * Maintains the programs of a product and the measures of each program, in two grids with entries
 * below them. Control runs downwards: the product lookup loads the programs, the chosen program
 * loads its measures, and the chosen measure fills its entries. Edits are found by comparing the
 * entries with m_shownProgram and m_shownMeasure, while m_beside holds the values of a measure
 * that have no entry, such as colour, limits and field. While m_isFilling is set, changes in the
 * entries count as the window's own and not as typing. ShowIt fills the choice lists before it
 * shows records.
 */
#include "config/frmConfSPC.h"
#include "app/frmSelect.h"
#include "app/linkMenus.h"
#include "app/productEntries.h"
#include "app/questions.h"
#include "app/recordLinks.h"
#include "config/frmConfSPCLimits.h"
#include "core/db/requireAnswer.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "data/fields/FieldSet.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Sour.h"
#include "data/quality/Spcd.h"
#include "data/quality/modSPCCommon.h"

using namespace Qt::StringLiterals;

namespace {

// A measure's id carries the moment from which it holds, so the column is worked out from there.
QString sinceText(const Meas &measure) {
    return Regional::ToDateStd(VarnekUtiCommon::StampOf(measure.Id));
}
// What says nothing stays empty in the list.
QString unless0(int code, const QStringList &keys) {
    // Code 0 has a text for the choice lists but gives nothing here. For a code beyond the keys,
    // value() returns an empty key instead of reading past the end.
    return code == 0 ? QString() : VarnekLan::TranslateText(keys.value(code));
}

const QStringList ignored{u"lang_none"_s, u"Trend"_s, u"cmbIgnCheck002"_s};
// The place in the list is the code, both for the grid and for the choice filled in fillLists, so
// the order must stay. Code 4 stands for cmbEvent006: the number in the key says nothing.
const QStringList events{u"lang_none"_s, u"cmbEvent001"_s, u"cmbEvent002"_s, u"cmbEvent003"_s,
                         u"cmbEvent006"_s};

// The entries show the type and the links.
const RecordColumns<Prpg> &programColumns() {
    static const RecordColumns<Prpg> columns{"grtProgram",
                                             {{"5AL", [](const Prpg &program) { return program.Id_Prog(); }},
                                              {"20AL", &Prpg::Desc},
                                              {"0AL", &Prpg::PrPgType},
                                              {"0AL", &Prpg::Url},
                                              {"5AL", &Prpg::Status, &asTick}}};
    return columns;
}
const RecordColumns<Meas> &measureColumns() {
    static const RecordColumns<Meas> columns{
        "grtMeasure",
        {{"2AL", [](const Meas &measure) { return measure.Id_Meas(); }, &Meas::Color},
         {"15AL", &Meas::Desc},
         {"5NR", &Meas::SizeSb},
         {"5NR", &Meas::Res},
         {"5NR", &Meas::CPK},
         {"6NR", &Meas::UL},
         {"6NR", &Meas::LL},
         {"6NR", &Meas::UCL},
         {"6NR", &Meas::LCL},
         {"6NR", &Meas::UAL},
         {"6NR", &Meas::LAL},
         {"5AL", &Meas::Id_Sour},
         {"1AL", &Meas::AutoLim, &asTick},
         {"4AL", &Meas::Id_Mach},
         {"5NR", &Meas::Every},
         {"12AL", &sinceText},
         {"0NL", &Meas::Color},
         {"1AL", &Meas::Validations, &asTick},
         {"10AL", &Meas::FieldVar},
         {"10AL", [](const Meas &measure) { return unless0(measure.IgnCheck, ignored); }},
         {"10AL", [](const Meas &measure) { return unless0(measure.Events, events); }}}};
    return columns;
}

template <typename Record>
const Record *chosen(const ui::FlexGrid *grid, const QList<Record> &records) {
    // Row 0 holds no record, so record n stands in row n + 1. With three records, row 3 gives
    // records[2], while rows 0 and 4 give null. The pointer leads into the list itself and must
    // not be kept across a reload.
    const int row = grid->row() - 1;
    return row < 0 || row >= records.size() ? nullptr : &records[row];
}

// -1: none.
void chooseRow(ui::FlexGrid *grid, qsizetype row) {
    // For -1 this is row 0, which makes chosen() give null.
    grid->setRow(int(row) + 1);
    if (row < 0)
        return;
    grid->setColSel(grid->cols() - 1);
    grid->ensureRowVisible(grid->row());
}

// A measure's colour in charts; the swatch goes from one to the next.
QList<int> colours() {
    // The order counts: a new measure gets the first colour, and nextColour walks on from there.
    QList<int> colours;
    for (const int role : {1, 6, 4, 8, 18, 19, 20, 9})
        colours << modCommon::PresentColor(role);
    return colours;
}

} // namespace

frmConfSPC::frmConfSPC() : Window(u"frmConfSPC"_s) {
    // The controls are made here, so this must come before the two calls that bind and connect
    // them.
    describe();
    bindEntries();
    connectCommands();
}

void frmConfSPC::describe() {
    using namespace layout;
    const auto beside = [](Item entry) { return column({space(), std::move(entry)}); };
    const auto line = [](Item content) { return content.height(68); };
    const auto tall = [](TarskButton *&made, const char *name, int icon, double width = stretch) {
        return button(made, name, icon, width).height(stretch);
    };
    const Item programs = column({
        line(field(label(lblProd, "lblProd"), row({text(txtProductId, "txtProductId", 120),
                                                   label(lblProduct, "lblProduct").height(44)}))),
        withBars(grid(mshProgram, "mshProgram"), scrVert, scrHoriz, 0).height(stretch),
        line(row({field(label(lblCode, 0, "lblCode"), text(txtProgramId, "txtProgramId")).width(96),
                  field(label(lblDesc, 0, "lblDesc"), text(txtDescProgram, "txtDescProgram"))})),
        line(field(label(lblType, "lblType"), combo(cmbPrPgType, "cmbPrPgType"))),
        line(row({field(label(lblURL, "lblURL"),
                        row({text(txtURL, "txtURL"),
                             button(cmdSel, "cmdSel", IC_Search_Doc, 44).key({}).tip(u"cmdSel"_s),
                             button(cmdURL, "cmdURL", IC_Link, 44).key({}).tip(u"cmdURL"_s).disabled()})),
                  beside(check(chkActive, "chkActive")).width(112)})),
        line(row({tall(cmdProgIns, "cmdProgIns", IC_Insert), tall(cmdProgMod, "cmdProgMod", IC_Modify),
                  tall(cmdProgDel, "cmdProgDel", IC_Delete)})),
    });
    const Item since = row({text(txtSinceDate, "txtSinceDate", 112), text(txtSinceTime, "txtSinceTime", 88)});
    const Item measures = column({
        withBars(grid(mshMeasure, "mshMeasure"), scrVert, scrHoriz, 1).height(stretch),
        line(row(
            {field(label(lblCode, 1, "lblCode"), text(txtMeasureId, "txtMeasureId")).width(88),
             field(label(lblDesc, 1, "lblDesc"), text(txtDescMeasure, "txtDescMeasure")),
             field(label(lblSizeSb, "lblSizeSb").key(u"SizeSb"_s), text(txtSizeSb, "txtSizeSb")).width(200),
             field(label(lblResolutions, "lblResolutions"), text(txtResolution, "txtResolution"))
                 .width(96)})),
        line(row({field(label(lblDataSource, "lblDataSource"), combo(cmbDataSource, "cmbDataSource")),
                  field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine")).width(312)})),
        line(row({field(label(lblSince, "lblSince"), Item(since).spacing(4)).width(204),
                  field(label(lblEvery, "lblEvery"),
                        row({text(txtEvery, "txtEvery"), label(lblM, "lblM", 40)}).spacing(4))
                      .width(112),
                  field(label(lblEvent0, "lblEvent0"), combo(cmbEvent0, "cmbEvent0"))})),
        line(row(
            {field(label(lblIgnCheck, "lblIgnCheck"), combo(cmbIgnCheck, "cmbIgnCheck")),
             field(label(lblCPK, "lblCPK").key(u"CPKWished"_s), text(txtCPK, "txtCPK")).width(112),
             field(label(lblColour, "lblColour"), label(lblColor, "lblColor").key({}).height(44)).width(92),
             beside(check(chkAutoLim, "chkAutoLim")).width(212)})),
        line(row({tall(cmdMeasIns, "cmdMeasIns", IC_Insert), tall(cmdMeasMod, "cmdMeasMod", IC_Modify),
                  tall(cmdMeasDel, "cmdMeasDel", IC_Delete)})),
    });
    build(
        column(
            {row({label(lblTitle, "lblTitle").key(u"PPMRelation"_s).height(48).letters(18, QFont::DemiBold),
                  headerIcons()})
                 .height(48),
             row({Item(programs).width(344), Item(measures).width(stretch)}).spacing(16).height(stretch),
             row({tall(cmdClose, "cmdClose", IC_Close, 96), space(8), tall(cmdCopy, "cmdCopy", IC_Copy, 96),
                  tall(cmdPaste, "cmdPaste", IC_Paste, 96), space(24),
                  tall(cmdLimits, "cmdLimits", IC_Quality, 152), tall(cmdCalc, "cmdCalc", IC_Calculator, 152),
                  tall(cmdFields, "cmdFields", IC_Table, 152), space()})
                 .height(68)})
            .spacing(12));
    lblColor->setFilled(true);
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
}

void frmConfSPC::bindEntries() {
    constexpr double most = 9999999;
    const EntryRule amount{.mandatory = true, .min = -most, .max = most};
    const EntryRule code{.mandatory = true, .isId = true, .dotForbidden = true};
    txtProductId->setMaxLength(25);
    modGUI_Uti::ConnectEntry(txtProductId, u"ProductCode"_s, {.operation = ProductOfSPC});
    // The code is typed into a member beside the record's own fields; programChosen fills it from
    // Id_Prog().
    m_programEntries.text(txtProgramId, &EditedProgram::typedCode, "ProgramCode", code)
        .text(txtDescProgram, &Prpg::Desc, "ProgramDesc", neededText)
        .choice(cmbPrPgType, &Prpg::PrPgType)
        .text(txtURL, &Prpg::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .check(chkActive, &Prpg::Status);
    // Code, day and time lie beside the record too. The last two are one moment, taken from the id
    // in measureChosen and split over two entries.
    m_measureEntries.text(txtMeasureId, &EditedMeasure::typedCode, "MeasCode", code)
        .text(txtDescMeasure, &Meas::Desc, "MeasDesc", neededText)
        .number(txtSizeSb, &Meas::SizeSb, "SizeSb", {.mandatory = true, .min = 1, .max = 32767})
        .number(txtResolution, &Meas::Res, "lblResolutions", amount)
        .code(cmbDataSource, &Meas::Id_Sour)
        .number(txtCPK, &Meas::CPK, "CPKWished", amount)
        .code(cmbMachine, &Meas::Id_Mach)
        .number(txtEvery, &Meas::Every, "lblEvery", {.mandatory = true, .min = 0, .max = 32767})
        .date(txtSinceDate, &EditedMeasure::sinceDay, "lblSince", {.mandatory = true})
        .text(txtSinceTime, &EditedMeasure::sinceTime, "lblTime",
              {.type = VarnekUtiCommon::TimeWithSecondsValue, .mandatory = true})
        .check(chkAutoLim, &Meas::AutoLim)
        .choice(cmbIgnCheck, &Meas::IgnCheck)
        .choice(cmbEvent0, &Meas::Events);
}

void frmConfSPC::connectCommands() {
    const auto pressed = [this](ui::Widget *button, auto action) {
        connect(button, &ui::Widget::clicked, this, action);
    };
    // The click is connected as well, because a click on the row already chosen need not change
    // the selection. It puts the record's values back over what was typed. One click may run show
    // twice, so show must bear being repeated.
    const auto choosesIn = [&](ui::FlexGrid *grid, void (frmConfSPC::*show)()) {
        connect(grid, &ui::FlexGrid::selChanged, this, show);
        pressed(grid, show);
    };
    choosesIn(mshProgram, &frmConfSPC::programChosen);
    choosesIn(mshMeasure, &frmConfSPC::measureChosen);
    connect(txtProductId, &ui::Widget::lostFocus, this, &frmConfSPC::txtProductId_LostFocus);
    pressed(lblProduct, &frmConfSPC::pickProduct);
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    pressed(cmdSel, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
    pressed(cmdURL, [this] { modMain::ShowURLs(txtURL->text(), {.product = m_product}, cmdURL); });
    pressed(cmdProgIns, &frmConfSPC::insertProgram);
    pressed(cmdProgMod, &frmConfSPC::modifyProgram);
    pressed(cmdProgDel, &frmConfSPC::deleteProgram);
    pressed(cmdMeasIns, &frmConfSPC::insertMeasure);
    pressed(cmdMeasMod, &frmConfSPC::modifyMeasure);
    pressed(cmdMeasDel, &frmConfSPC::deleteMeasure);
    pressed(lblColor, &frmConfSPC::nextColour);
    pressed(cmdLimits, &frmConfSPC::editLimits);
    pressed(cmdCalc, &frmConfSPC::calculateLimits);
    pressed(cmdFields, &frmConfSPC::chooseField);
    pressed(cmdCopy, &frmConfSPC::copy);
    pressed(cmdPaste, &frmConfSPC::paste);
    pressed(cmdClose, &frmConfSPC::closeBoxPressed);
    // Typing and choosing both move the outline. The colour, the limits and the field are not
    // entries, so the methods that change them call showNextStep themselves.
    for (ui::TextBox *box : {txtProgramId, txtDescProgram, txtURL, txtMeasureId, txtDescMeasure, txtSizeSb,
                             txtResolution, txtCPK, txtEvery, txtSinceDate, txtSinceTime})
        connect(box, &ui::TextBox::changed, this, &frmConfSPC::showNextStep);
    // The type is named because combo boxes and check boxes are different pointer types, from
    // which no common one would be deduced.
    for (ui::Widget *entry : std::initializer_list<ui::Widget *>{
             cmbPrPgType, chkActive, cmbDataSource, cmbMachine, chkAutoLim, cmbIgnCheck, cmbEvent0})
        pressed(entry, &frmConfSPC::showNextStep);
}

// --- Opening

void frmConfSPC::ShowIt(ui::Form *returnTo) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"PPMRelation"_s)));
    if (!fillLists()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    m_copy.reset();
    // An empty m_product makes the lookup below run even if the text is the same as last time. The
    // grids are emptied first, since a lookup that finds no product leaves m_product as it is and
    // then reloads nothing.
    m_product.clear();
    showPrograms();
    txtProductId_LostFocus();
    openFrom(returnTo);
}

// Every command has stored what it took; the rest would be lost.
void frmConfSPC::closeBoxPressed() {
    // The question comes only when something is unsaved; any answer but Yes keeps the window open.
    if ((!isProgramEdited() && !isMeasureEdited()) || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes)
        goBack();
}

bool frmConfSPC::fillLists() {
    QStringList sources;
    for (const Sour &source : record::load<Sour>({.table = u"Sour"_s, .orderBy = u"Id"_s}))
        sources << source.Id + u'-' + source.Desc;
    // An empty list can mean no records or no answer. Only wasAnswered() tells them apart, so it
    // is asked before the next query runs.
    if (!wasAnswered())
        return false;
    const QStringList machines = Mach::LoadIdDesc(false);
    if (!wasAnswered())
        return false;
    // Both queries are done before the first list is cleared, so a failure leaves the former lists
    // whole.
    const ScopedValue filling(m_isFilling, true);
    const auto fill = [](ui::ComboBox *list, const QStringList &texts) {
        list->clear();
        list->addItems(texts);
    };
    const auto translated = [](const QStringList &keys) {
        QStringList texts;
        for (const QString &key : keys)
            texts << VarnekLan::TranslateText(key);
        return texts;
    };
    fill(cmbDataSource, sources);
    cmbMachine->clear();
    VarnekUti::FillListFromRows(machines, cmbMachine);
    fill(cmbPrPgType, translated({u"PrPgType0"_s, u"PrPgType1"_s, u"PrPgType2"_s}));
    fill(cmbIgnCheck, translated(ignored));
    fill(cmbEvent0, translated(events));
    return true;
}

// --- Product and programs

void frmConfSPC::txtProductId_LostFocus() {
    // With an empty m_product this does not return, so a text that was unknown or got no answer is
    // looked up again.
    if (!m_product.isEmpty() && txtProductId->text() == m_product)
        return; // what is typed for the same one stays
    const std::optional<int> type = modMain::ValidateProductInput({txtProductId, lblProduct}, {});
    if (!type)
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    const QString product = modMain::isProduct(type) ? txtProductId->text() : QString();
    // exchange() stores the new product and gives back the former one. From a known product to an
    // unknown text, m_product becomes empty and both grids are cleared; from empty to empty
    // nothing is reloaded.
    if (std::exchange(m_product, product) != product)
        showPrograms();
}

void frmConfSPC::entryTaken(int operation, const QString &) {
    if (operation == ProductOfSPC)
        txtProductId_LostFocus();
}

void frmConfSPC::pickProduct() {
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd({.window = this,
                                       .take =
                                           [this](const QString &product, int) {
                                               txtProductId->setText(product);
                                               txtProductId_LostFocus();
                                           }},
                                      {.text = txtProductId->text(), .showAll = true, .filter = true});
}

void frmConfSPC::showPrograms(const QString &chosen) {
    const ui::WaitCursor wait(this);
    m_programs = m_product.isEmpty() ? QList<Prpg>() : Prpg::OfProduct(m_product);
    // Without a product no query ran, and wasAnswered() would tell about an earlier one.
    if (!m_product.isEmpty() && !wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    programColumns().setUp(mshProgram);
    programColumns().show(m_programs, mshProgram);
    VarnekUti::AutoFitGridColumns(mshProgram, {}, 0);
    // An id that is not found leaves no program chosen, unlike showMeasures, which falls back on
    // the first measure.
    const auto place = std::ranges::find(m_programs, chosen, &Prpg::Id);
    chooseRow(mshProgram, place == m_programs.end() ? -1 : place - m_programs.begin());
    // Called directly, because the row may be the same as before and give no signal although the
    // records behind it are new.
    programChosen();
}

void frmConfSPC::programChosen() {
    const Prpg *program = chosenProgram();
    // Without a chosen program the entries stand for a new one, which starts as active.
    m_shownProgram = program ? EditedProgram{*program, program->Id_Prog()} : EditedProgram{{.Status = 1}, {}};
    {
        // The block has to end before showMeasures: that ends in showNextStep, which does nothing
        // while m_isFilling is set, and the outline would stay on the former button.
        const ScopedValue filling(m_isFilling, true);
        m_programEntries.show(m_shownProgram);
    }
    showMeasures();
}

const Prpg *frmConfSPC::chosenProgram() const {
    return chosen(mshProgram, m_programs);
}

// --- Measures

void frmConfSPC::showMeasures(const QString &chosen) {
    const ui::WaitCursor wait(this);
    const Prpg *program = chosenProgram();
    m_measures = program ? MeasSet::LoadByProdProgProc(m_product, program->Id_Prog(), {}) : QList<Meas>();
    if (program && !wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    const QString sources = VarnekLan::TranslateText(u"MeasDisp"_s);
    mshMeasure->setEmptyText(cmbDataSource->listCount() > 0
                                 ? QString()
                                 : VarnekLan::GetMessageText(u"MeasureNeedsSource"_s, sources));
    measureColumns().setUp(mshMeasure);
    measureColumns().show(m_measures, mshMeasure);
    VarnekUti::AutoFitGridColumns(mshMeasure, {}, 0);
    const auto place = std::ranges::find(m_measures, chosen, &Meas::Id);
    const bool isThere = place != m_measures.end();
    // The wanted measure if it is there, else the first one, else none. If the wanted one is gone
    // and two are left, place 0 is chosen, which is grid row 1.
    chooseRow(mshMeasure, isThere ? place - m_measures.begin() : m_measures.isEmpty() ? -1 : 0);
    measureChosen();
}

void frmConfSPC::measureChosen() {
    const Meas *measure = chosenMeasure();
    if (!measure)
        return ShowMeasure(newMeasure());
    const QString since = VarnekUtiCommon::StampOf(measure->Id);
    ShowMeasure({*measure, measure->Id_Meas(), since, VarnekUtiCommon::StampToTimeText(since)});
}

void frmConfSPC::ShowMeasure(const EditedMeasure &measure) {
    m_shownMeasure = measure;
    // Starts equal to m_shownMeasure, so that a later difference between the two means a changed
    // colour, limit or field.
    m_beside = measure;
    lblColor->setBackColor(measure.Color);
    {
        const ScopedValue filling(m_isFilling, true);
        m_measureEntries.show(measure);
        // Read back from the entries and not taken from the record: showNextStep compares it with
        // typed text, so both sides must have the form the entries give them.
        m_shownKey = typedKey();
    }
    enableCommands();
}

frmConfSPC::EditedMeasure frmConfSPC::newMeasure() const {
    EditedMeasure measure;
    measure.SizeSb = 1;
    measure.Color = colours().first();
    // With a single machine there is nothing to choose. The list holds code and description joined
    // by a dash, and only the part before the first dash is kept: "M1-Lathe" gives "M1".
    if (cmbMachine->listCount() == 1)
        measure.Id_Mach = cmbMachine->list(0).section(u'-', 0, 0);
    return measure;
}

const Meas *frmConfSPC::chosenMeasure() const {
    return chosen(mshMeasure, m_measures);
}

// --- What can be done

void frmConfSPC::enableCommands() {
    const bool hasProduct = !m_product.isEmpty();
    const bool hasProgram = chosenProgram() != nullptr;
    const bool hasMeasure = chosenMeasure() != nullptr;
    const auto enable = [](bool isEnabled, std::initializer_list<ui::Widget *> controls) {
        for (ui::Widget *control : controls)
            control->setEnabled(isEnabled);
    };
    enable(hasProduct, {cmdProgIns, cmdCopy});
    enable(hasProduct && m_copy.has_value(), {cmdPaste});
    // The entries of a measure open with the program, even if no measure is chosen, because the
    // first one is typed there and then inserted.
    enable(hasProgram, {cmdProgMod, cmdProgDel, txtMeasureId, txtDescMeasure, txtSizeSb, txtResolution,
                        cmbDataSource, cmbMachine, txtSinceDate, txtSinceTime, txtEvery, cmbEvent0,
                        cmbIgnCheck, txtCPK, lblColor, chkAutoLim, cmdMeasIns, cmdLimits});
    enable(hasMeasure, {cmdMeasMod, cmdMeasDel, cmdCalc, cmdFields});
    showNextStep();
}

QStringList frmConfSPC::typedKey() const {
    // Code, day and time together tell one version of a measure from another.
    return {txtMeasureId->text(), txtSinceDate->text(), txtSinceTime->text()};
}

bool frmConfSPC::isProgramEdited() const {
    return m_programEntries.differsFrom(m_shownProgram);
}

bool frmConfSPC::isMeasureEdited() const {
    // The entries know only the fields bound to them. The second comparison finds what changed in
    // m_beside, into which typed values do not go.
    return m_measureEntries.differsFrom(m_shownMeasure) || !record::isSame<Meas>(m_beside, m_shownMeasure);
}

// The outline leads to what takes over what was typed. From another moment on there is one more version: the
// former one still tells about the samples before.
void frmConfSPC::showNextStep() {
    if (m_isFilling)
        return;
    const bool hasNewProgram = isProgramEdited();
    // An edited program comes first, so at most one of the four buttons has the outline.
    const bool hasNewMeasure = !hasNewProgram && isMeasureEdited();
    cmdProgIns->setDefault(hasNewProgram && !chosenProgram());
    cmdProgMod->setDefault(hasNewProgram && chosenProgram());
    // Another description under the same code and moment leads to Modify. The same code with a
    // later time leads to Insert, and so does anything typed while no measure is chosen.
    const bool isNew = !chosenMeasure() || typedKey() != m_shownKey;
    cmdMeasIns->setDefault(hasNewMeasure && isNew);
    cmdMeasMod->setDefault(hasNewMeasure && !isNew);
}

// --- What belongs to a measure beside its entries

void frmConfSPC::nextColour() {
    const QList<int> all = colours();
    // The remainder leads from the last colour back to the first: with eight colours, place 7
    // gives 8 % 8 = 0. A colour that is not in the list has place -1 and also goes on to the
    // first.
    m_beside.Color = all[(all.indexOf(m_beside.Color) + 1) % all.size()];
    lblColor->setBackColor(m_beside.Color);
    showNextStep();
}

void frmConfSPC::editLimits() {
    // The limits form starts from m_beside, so limits changed before but not yet stored are still
    // there. What it hands back is stored only with the measure.
    the<frmConfSPCLimits>().ShowIt(this, txtMeasureId->text() + u'-' + txtDescMeasure->text(), m_beside,
                                   [this](const Meas &measure) {
                                       m_beside = measure;
                                       showNextStep();
                                   });
}

// The control limits follow from what was measured; the others are what is wanted.
void frmConfSPC::calculateLimits() {
    // The machine is the one now in the entry, while code, program and sample size below come from
    // the chosen records.
    const QString machine = cmbMachine->text().section(u'-', 0, 0);
    if (machine.isEmpty()) {
        refuseMissing(cmbMachine);
        return;
    }
    // Neither pointer is checked: cmdCalc is enabled only while a measure is chosen, and measures
    // are loaded only for a chosen program.
    const QString code = chosenMeasure()->Id_Meas();
    const QString program = chosenProgram()->Id_Prog();
    // A cancelled or empty answer turns into 0 and ends at the next check.
    const int most = questions::askNumber(u"NumberOfData"_s, u"20"_s, 4).value_or(QString()).toInt();
    if (most < 1)
        return;
    const ui::WaitCursor wait(this);
    // The first four digits of a stamp are its year, so during 2031 the range ends at
    // 20311231235900.
    const QString endOfYear = VarnekUtiCommon::GetNowStamp().left(4) + u"1231235900"_s;
    // The key joins machine, product, program and code with dashes, in this order, as in
    // "M1-P7-A-3".
    const QList<Spcd::Sample> samples =
        Spcd::LoadDataCount({.key = QStringList{machine, m_product, program, code}.join(u'-'),
                             .from = u"20001231000000"_s,
                             .to = endOfYear,
                             .size = chosenMeasure()->SizeSb},
                            most);
    if (samples.isEmpty())
        return;
    const auto limits = modSPCCommon::controlLimits(samples);
    // Only the two control limits are replaced, and only in m_beside; they wait there for Insert
    // or Modify.
    m_beside.UCL = limits.upper;
    m_beside.LCL = limits.lower;
    showNextStep();
}

// The field whose value tells lots apart, and what is checked with each lot.
void frmConfSPC::chooseField() {
    // A copy, so that nothing below hangs on a pointer into m_measures while the questions are
    // open.
    const Meas measure = *chosenMeasure();
    const QString none = VarnekLan::TranslateText(u"lang_none"_s);
    // The two lists run in parallel: the text at a place belongs to the variable at the same
    // place. Place 0 is "none" with an empty variable.
    QStringList texts{none}, variables{{}};
    {
        // The definitions are loaded into the set that modFields::fields() gives out. The block
        // limits the life of KeepFieldSet, so what is needed later is copied into the two lists
        // before it ends.
        const modFields::KeepFieldSet others;
        const QString standard =
            Mtp2::GetId(measure.Id_Mach, u"0"_s, m_product, VarnekUtiCommon::GetNowStamp());
        modFields::LoadOwnerFieldDefs(u"ProF"_s, m_product, standard, modFields::OrderFields,
                                      measure.Id_Mach);
        for (const Field &field : std::as_const(modFields::fields())) {
            variables << field.Var;
            texts << field.Var + u'-' + field.Desc;
        }
    }
    frmEnterNumber &keypad = the<frmEnterNumber>();
    // If the variable is no longer among the fields, indexOf gives -1 and value() falls back on
    // "none".
    const QString present = texts.value(variables.indexOf(m_beside.FieldVar), none);
    const EntryAnswer field = keypad.InputForm({.prompt = VarnekLan::TranslateText(u"SelectFieldMeasure"_s),
                                                .title = VarnekLan::TranslateText(u"Fields"_s),
                                                .type = VarnekUtiCommon::ChoiceValue,
                                                .values = texts,
                                                .chosen = {present}});
    if (field.cancelled || !texts.contains(field.text))
        return;
    const QString variable = variables[texts.indexOf(field.text)];
    quint8 validations = 0;
    // Without a field there are no lots to tell apart, so the second question is left out and the
    // checks become 0.
    if (!variable.isEmpty()) {
        const QString lotCheck = VarnekLan::TranslateText(u"VALIDATION00"_s);
        const bool isChecked = VarnekUtiCommon::IsBitSet(m_beside.Validations, Meas::LotCheck);
        const EntryAnswer checks =
            keypad.InputForm({.prompt = VarnekLan::GetMessageText(
                                  u"MeasValidations"_s, measure.Id_Meas() + u'-' + measure.Desc, field.text),
                              .title = VarnekLan::TranslateText(u"cmdValidations"_s),
                              .type = VarnekUtiCommon::MultipleChoiceValue,
                              .values = {lotCheck},
                              .chosen = isChecked ? QStringList{lotCheck} : QStringList()});
        if (checks.cancelled)
            return;
        // LotCheck is the number of a bit, not a mask, so it is shifted here, while IsBitSet above
        // takes the number itself.
        validations = checks.values.contains(lotCheck) ? 1 << Meas::LotCheck : 0;
    }
    // Both values are set only after both questions, so cancelling the second one leaves the
    // former field and its checks together.
    m_beside.FieldVar = variable;
    m_beside.Validations = validations;
    showNextStep();
}
