/*
 * Shows and edits the standards of one machine: its time usages on the left, and on the right the
 * products made under the chosen one. Control runs from left to right: selectMachine reads the
 * machine, showTimeUsages its usages, timeUsageChosen shows one and calls showProducts, and
 * productChosen fills the product entries and ends in enableCommands. The rows of both grids stand
 * for places in m_usages and m_standards, so list and grid have to be filled together. While
 * m_isFilling is set, selectMachine and selectTimeUsage do nothing, so filling a box doesn't count
 * as a choice.
 */
#include "config/frmConfMTP.h"
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "config/frmConfFields.h"
#include "consumption/frmConfCons.h"
#include "core/db/requireAnswer.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/RecordColumns.h"
#include "core/ui/formSize.h"
#include "data/fields/Calcs.h"
#include "data/people/Pers.h"
#include "data/people/session.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int mostProducts = 1000; // in the list; a word narrows it

QString propagationText(int code) {
    // The number is padded to three digits, so code 1 asks for the text cmbPropagate001.
    return VarnekLan::TranslateText(u"cmbPropagate%1"_s.arg(code, 3, 10, QChar(u'0')));
}
QString startText(const ProductStandard &standard) {
    return VarnekUtiCommon::FieldToText(VarnekUtiCommon::StampToDate(standard.start));
}
// What says nothing stays empty in the list.
QString unless0(double number) {
    return number == 0 ? QString() : VarnekUtiCommon::FieldToText(number);
}

const RecordColumns<UsedTimeUsage> &usageColumns() {
    // The columns are built at the first call and kept. Title, width and content stand in one
    // entry each, so a new column needs no change elsewhere in showTimeUsages.
    static const RecordColumns<UsedTimeUsage> columns{
        {"TimeUsage", "15AL",
         [](const UsedTimeUsage &usage) { return usage.timeUsage + u'-' + usage.description; },
         [](const UsedTimeUsage &usage) {
             return modCommon::PresentColor(modCommon::TimeUseTypeColorRole(usage.type));
         }},
        {"lblMaxTime", "4NR", [](const UsedTimeUsage &usage) { return unless0(usage.MaxTime); }},
        {"lblSigte", "10AL",
         [](const UsedTimeUsage &usage) {
             // Without a description the code stands alone, with no hyphen after it.
             return usage.next.isEmpty() ? usage.Id_TUNext : usage.Id_TUNext + u'-' + usage.next;
         }},
        {"lblActPct", "4NR", [](const UsedTimeUsage &usage) { return unless0(usage.ActPct); }},
        {"lblSchedule", "4AL", [](const UsedTimeUsage &usage) { return standards::daysText(usage.WDays); }},
        {"lblTime", "4AL",
         [](const UsedTimeUsage &usage) {
             // The time is kept without a colon: 0630 is shown as 06:30.
             return usage.ScheTime.isEmpty() ? QString()
                                             : usage.ScheTime.left(2) + u':' + usage.ScheTime.mid(2);
         }},
        {"lblPropagateTU", "4AL", [](const UsedTimeUsage &usage) {
             return usage.Propagate == 0 ? QString() : propagationText(usage.Propagate);
         }}};
    return columns;
}
const RecordColumns<ProductStandard> &standardColumns() {
    static const RecordColumns<ProductStandard> columns{
        {"lblProd", "12AL", &ProductStandard::product,
         [](const ProductStandard &standard) {
             return modCommon::PresentColor(modCommon::ProductStateColorRole(standard.type));
         }},
        {"lblDesc", "20AL", &ProductStandard::description},
        {"lblSince", "12AL", &startText},
        {"lblCycleT", "6NR", &Mtp2::CycleT},
        {"lblCycleQ", "6NR", &Mtp2::CycleQ},
        {"lblCycleOT", "6NR", &Mtp2::CycleOT},
        {"lblOp", "6NR", &Mtp2::Opers},
        {"lblActPct", "5NR", [](const ProductStandard &standard) { return unless0(standard.ActPct); }},
        {"lblNPCAuto", "2NR", [](const ProductStandard &standard) { return unless0(standard.NPCAuto); }},
        {"lblOperationTime", "4NR",
         [](const ProductStandard &standard) { return unless0(standard.OperationTime); }},
        {"lblCalculation", "8AL", &Mtp2::Id_Calc},
        {"chkDisallowConf", "1AL", &Mtp2::DisallowConf, &asTick},
        {"chkPropagateRes", "1AL", &Mtp2::Propagate, &asTick}};
    return columns;
}

} // namespace

frmConfMTP::frmConfMTP() : Window(u"frmConfMTP"_s) {
    // The order is fixed: describe makes the widgets and fills m_pages, bindEntries and
    // connectCommands use those widgets, and showPage needs the pages to hide one of them.
    describe();
    bindEntries();
    connectCommands();
    showPage(FirstPage);
}

void frmConfMTP::describe() {
    using namespace layout;
    // The space above pushes the entry down, level with the boxes of fields that have a label over
    // them.
    const auto beside = [](Item entry) { return column({space(), std::move(entry)}); };
    const auto tall = [](TarskButton *&made, const char *name, int icon, double width = stretch) {
        return button(made, name, icon, width).height(stretch);
    };
    // There are two such entries: index 0 belongs to the time usage, index 1 to the product.
    // bindEntries ties each to its own record.
    const auto activity = [&](int index) {
        return field(label(lblActPct, index, "lblActPct"), text(txtActPct, index, "txtActPct"));
    };
    const auto line = [](Item content) { return content.height(68); };
    // The seven days don't fit into one line, so days 0 to 3 and 4 to 6 are laid out separately
    // and share one array.
    const auto days = [&](int first, int last) {
        return row({array(first, last, [&](int day) { return check(chkWdays, day, "chkWdays").key({}); })});
    };
    // This and schedule lie on top of each other in the same layers, and showPage decides which
    // one is seen.
    const Item limits = column({
        line(row({field(label(lblMaxTime, "lblMaxTime"), text(txtMaxTime, "txtMaxTime")).width(148),
                  field(label(lblSigte, "lblSigte"), combo(cmbTUNext, "cmbTUNext"))})),
        line(row({field(label(lblPropagateTU, "lblPropagateTU"), combo(cmbPropagateTU, "cmbPropagateTU")),
                  activity(0).width(96)})),
    });
    const Item schedule = column({
        line(field(label(lblSchedule, "lblSchedule"), days(0, 3))),
        line(row({beside(days(4, 6)).width(248),
                  field(label(lblTime, "lblTime"), text(txtScheTime, "txtScheTime"))})),
    });
    const Item usages = column({
        line(field(label(lblMach, "lblMach"), combo(cmbMachine, "cmbMachine"))),
        withBars(grid(mshTimeUsages, "mshTimeUsages"), scrVert, scrHoriz, 0).height(stretch),
        line(row({field(label(lblTimeUsage, "lblTimeUsage"), combo(cmbTimeUsage, "cmbTimeUsage")),
                  beside(button(cmdMore, "cmdMore", IC_Move_Last).key(u"cmdMoreTU"_s)).width(112)})),
        layers({limits, schedule}).height(144),
        line(row({tall(cmdTimeIns, "cmdTimeIns", IC_Insert), tall(cmdTimeMod, "cmdTimeMod", IC_Modify),
                  tall(cmdTimeDel, "cmdTimeDel", IC_Delete)})),
    });
    const Item products = column({
        line(row({field(label(lblProd, "lblProd"), text(txtProductId, "txtProductId")).width(168),
                  beside(label(lblProduct, "lblProduct").height(44)),
                  beside(button(cmdFilter, "cmdFilter", IC_Search).key({}).tip(u"cmdFilter"_s)).width(44)})),
        withBars(grid(mshProducts, "mshProducts"), scrVert, scrHoriz, 1).height(stretch),
        line(row({field(label(lblSince, "lblSince"), text(txtSinceDate, "txtSinceDate")).width(176),
                  field(label(lblCycleT, "lblCycleT"), text(txtCycleT, "txtCycleT")).width(132),
                  field(label(lblCycleQ, "lblCycleQ"), text(txtCycleQ, "txtCycleQ")),
                  field(label(lblCycleOT, "lblCycleOT"), text(txtCycleOT, "txtCycleOT"))})),
        line(row(
            {field(label(lblOp, "lblOp"), text(txtOperators, "txtOperators")), activity(1).width(92),
             field(label(lblNPCAuto, "lblNPCAuto"), text(txtNPCAuto, "txtNPCAuto")).width(160),
             field(label(lblOperationTime, "lblOperationTime"), text(txtOperationTime, "txtOperationTime"))
                 .width(112),
             field(label(lblCalculation, "lblCalculation"), combo(cmbId_Calc, "cmbId_Calc")).width(108)})),
        row({check(chkDisallowConf, "chkDisallowConf"), check(chkPropagateRes, "chkPropagateRes")})
            .height(40),
        line(row({tall(cmdProdIns, "cmdProdIns", IC_Insert), tall(cmdProdMod, "cmdProdMod", IC_Modify),
                  tall(cmdProdDel, "cmdProdDel", IC_Delete)})),
    });
    build(
        column(
            {row({label(lblTitle, "lblTitle").key(u"MEPRelations"_s).height(48).letters(18, QFont::DemiBold),
                  headerIcons(u"confstandards.html"_s)})
                 .height(48),
             row({Item(usages).width(344), Item(products).width(stretch)}).spacing(16).height(stretch),
             row({tall(cmdClose, "cmdClose", IC_Close, 96), space(8), tall(cmdCopy, "cmdCopy", IC_Copy, 96),
                  tall(cmdPaste, "cmdPaste", IC_Paste, 96),
                  tall(cmdPSRelation, "cmdPSRelation", IC_Process, 120).key(u"Processes"_s),
                  tall(cmdFields, "cmdFields", IC_Table, 96),
                  tall(cmdConsTimeUsage, "cmdConsTimeUsage", IC_Consumption, 136).key(u"cmdCons2"_s),
                  tall(cmdConsProd, "cmdConsProd", IC_Objectives).key(u"cmdConsTheoric"_s)})
                 .height(68)})
            .spacing(12));
    // showPage shows and hides exactly what is listed here. A widget that is added to limits or
    // schedule must be added here too, or it stays visible over the other page.
    m_pages[FirstPage] = {lblMaxTime,     txtMaxTime,     lblSigte,     cmbTUNext,
                          lblPropagateTU, cmbPropagateTU, lblActPct(0), txtActPct(0)};
    m_pages[SecondPage] = {lblSchedule, lblTime, txtScheTime};
    for (ui::CheckBox *day : chkWdays)
        m_pages[SecondPage] << day;
}

void frmConfMTP::bindEntries() {
    constexpr double most = 9999999;
    // Being mandatory with a minimum of 0 means that an empty entry is refused while a typed 0 is
    // accepted.
    const EntryRule amount{.mandatory = true, .min = 0, .max = most};
    const EntryRule percentage{.mandatory = true, .min = 0, .max = 1000};
    m_usageEntries.code(cmbTimeUsage, &UsedTimeUsage::timeUsage)
        .number(txtMaxTime, &Mtp1::MaxTime, "TimeMax", {.mandatory = true, .min = 0, .max = 32767})
        .code(cmbTUNext, &Mtp1::Id_TUNext)
        .choice(cmbPropagateTU, &Mtp1::Propagate)
        .time(txtScheTime, &Mtp1::ScheTime, "FromHour")
        .number(txtActPct(0), &Mtp1::ActPct, "ActPctDesc", percentage);
    // The days share the one field WDays, each with the bit of its own number.
    for (int day = 0; day < standards::daysOfWeek; ++day)
        m_usageEntries.bit(chkWdays(day), &Mtp1::WDays, day);
    // An entry may lie on the hidden page when it has to be shown to the person. One that is on
    // neither page, such as cmbTimeUsage, leaves the page as it is.
    m_usageEntries.reveal = [this](ui::Widget *entry) {
        for (const Page page : {FirstPage, SecondPage}) {
            if (m_pages[page].contains(entry))
                showPage(page);
        }
    };
    txtProductId->setMaxLength(25);
    // ProductOfStandard is the operation that entryTaken compares with, so a product that is taken
    // into this entry gets checked there.
    m_standardEntries
        .text(txtProductId, &ProductStandard::product, "lblProd",
              {.mandatory = true, .operation = ProductOfStandard})
        .date(txtSinceDate, &ProductStandard::start, "lblSince",
              {.type = VarnekUtiCommon::DateTimeWithSecondsValue, .mandatory = true})
        .number(txtCycleT, &Mtp2::CycleT, "lblCycleT", amount)
        .number(txtCycleQ, &Mtp2::CycleQ, "lblCycleQ", amount)
        .number(txtCycleOT, &Mtp2::CycleOT, "lblCycleOT", amount)
        .number(txtOperators, &Mtp2::Opers, "lblOp", amount)
        .number(txtActPct(1), &Mtp2::ActPct, "ActPctDesc", percentage)
        .number(txtNPCAuto, &Mtp2::NPCAuto, "lblNPCAuto", {.mandatory = true, .min = 0, .max = 1024})
        .number(txtOperationTime, &Mtp2::OperationTime, "lblOperationTime", amount)
        .item(cmbId_Calc, &Mtp2::Id_Calc)
        .check(chkDisallowConf, &Mtp2::DisallowConf)
        .check(chkPropagateRes, &Mtp2::Propagate);
}

void frmConfMTP::connectCommands() {
    // This takes methods as well as lambdas. The window is the receiver, so the connections end
    // with it.
    const auto pressed = [this](ui::Widget *button, auto action) {
        connect(button, &ui::Widget::clicked, this, action);
    };
    pressed(cmbMachine, &frmConfMTP::selectMachine);
    pressed(cmbTimeUsage, &frmConfMTP::selectTimeUsage);
    pressed(cmbTUNext, &frmConfMTP::colorTimeUsages);
    for (ui::FlexGrid *copied : {mshTimeUsages, mshProducts})
        copied->letTakeRows();
    connect(mshTimeUsages, &ui::FlexGrid::selChanged, this, &frmConfMTP::timeUsageChosen);
    // A click leads there too: on the row that is already chosen it brings the stored values back
    // into the entries, though the selection doesn't change.
    pressed(mshTimeUsages, &frmConfMTP::timeUsageChosen);
    connect(mshProducts, &ui::FlexGrid::selChanged, this, &frmConfMTP::productChosen);
    pressed(mshProducts, &frmConfMTP::productChosen);
    // The icon serves as the memory of the page: showPage sets IC_Move_Last with the first one, so
    // that icon means that the second comes next.
    pressed(cmdMore, [this] { showPage(cmdMore->icon() == IC_Move_Last ? SecondPage : FirstPage); });
    connect(txtProductId, &ui::Widget::lostFocus, this, &frmConfMTP::txtProductId_LostFocus);
    pressed(lblProduct, &frmConfMTP::pickProduct);
    // Here the text of the product entry is a search word, not yet a product.
    pressed(cmdFilter, [this] { showProducts(txtProductId->text()); });
    pressed(cmdTimeIns, &frmConfMTP::insertTimeUsage);
    pressed(cmdTimeMod, &frmConfMTP::modifyTimeUsage);
    pressed(cmdTimeDel, &frmConfMTP::deleteTimeUsage);
    pressed(cmdProdIns, &frmConfMTP::insertProduct);
    pressed(cmdProdMod, &frmConfMTP::modifyProduct);
    pressed(cmdProdDel, &frmConfMTP::deleteProduct);
    pressed(cmdPSRelation, &frmConfMTP::assignMachines);
    pressed(cmdCopy, &frmConfMTP::copy);
    pressed(cmdPaste, &frmConfMTP::paste);
    pressed(cmdFields, [this] {
        if (const ProductStandard *standard = chosenStandard())
            the<frmConfFields>().ShowIt(this, frmConfFields::Standard, {standard->Id});
        else
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
    });
    pressed(cmdConsTimeUsage, [this] {
        if (const UsedTimeUsage *usage = chosenUsage())
            the<frmConfCons>().ShowIt(this,
                                      {ConsumptionOwner::TimeUsage, m_machine.Id + u'-' + usage->timeUsage});
        else
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
    });
    pressed(cmdConsProd, [this] {
        if (const ProductStandard *standard = chosenStandard())
            the<frmConfCons>().ShowIt(this, {ConsumptionOwner::Standard, standard->Id});
        else
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
    });
    pressed(cmdClose, &frmConfMTP::leave);
}

// --- Opening and closing

void frmConfMTP::ShowIt(ui::Form *returnTo) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"MEPRelations"_s)));
    // The lists are read anew at each opening, and the window stays closed if that fails.
    if (fillLists())
        openFrom(returnTo);
    else
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

void frmConfMTP::leave() {
    // What was copied lasts until the window is left. After the next opening enableCommands keeps
    // cmdPaste off until something is copied again.
    m_copy.reset();
    goBack();
}

bool frmConfMTP::fillLists() {
    const QString &language = program().person.Lang;
    m_allTimeUsages = Tius::Load(false);
    if (!wasAnswered())
        return false;
    // Machines and calculations are read before a box is cleared, so the boxes keep their content
    // when the database doesn't answer.
    const QStringList machines = machineItems();
    const QStringList calculations = columnTexts({.table = u"Calc"_s, .fields = u"Id"_s, .orderBy = u"Id"_s});
    if (!wasAnswered())
        return false;
    {
        // The flag is reset at the end of this block. The call of selectMachine has to stay behind
        // it, as it would return at once while the flag is set.
        const ScopedValue filling(m_isFilling, true);
        cmbMachine->clear();
        cmbMachine->addItems(machines);
        cmbTimeUsage->clear();
        for (const Tius &state : std::as_const(m_allTimeUsages)) {
            // Titles, and types numbered above them, can't be chosen as a time usage of the
            // machine.
            if (state.TUType < Tius::Title)
                cmbTimeUsage->addItem(state.Id + u'-' + state.DescByLang(language));
        }
        standards::fillNextTimeUsages(cmbTUNext, m_allTimeUsages);
        cmbPropagateTU->clear();
        // They are added in the order of their codes, so the place in the list equals the code.
        for (const int code : {0, 1, 2})
            cmbPropagateTU->addItem(propagationText(code));
        cmbId_Calc->clear();
        // The empty first item lets a standard go without a calculation.
        cmbId_Calc->addItem({});
        cmbId_Calc->addItems(calculations);
        for (ui::CheckBox *day : chkWdays)
            day->setCaption(standards::dayName(day->index()));
        // The machine chosen before is found by its code, since its place may have changed with
        // the new list.
        cmbMachine->setListIndex(VarnekUti::FindCodeItem(m_machine.Id, cmbMachine, false));
    }
    selectMachine();
    return true;
}

QStringList frmConfMTP::machineItems() {
    QStringList items;
    for (const QString &row : Mach::LoadIdDesc(!CurrentPerson().HasRole(Pers::SuperAdministrator)))
        items << row.section(u'\t', 0, 0) + u'-' + row.section(u'\t', 1, 1);
    return items;
}

// An empty list would say that there is nothing.
void frmConfMTP::tellUnanswered() {
    if (!wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

// --- Machine and time usage

void frmConfMTP::selectMachine() {
    if (m_isFilling)
        return;
    const ui::WaitCursor wait(this);
    const QString id = cmbMachine->list(cmbMachine->listIndex()).section(u'-', 0, 0);
    m_machine = {};
    // If the record can't be read the machine is emptied again, so no half-read one stays. Its
    // empty Id then gives an empty grid and disables the commands.
    if (!id.isEmpty() && !m_machine.GetRecord(id)) {
        m_machine = {};
        tellUnanswered();
    }
    showTimeUsages();
}

void frmConfMTP::showTimeUsages(const QString &chosen) {
    // Emptied first, so that without a machine the grid doesn't keep the usages of the last one.
    m_usages.clear();
    if (!m_machine.Id.isEmpty()) {
        m_usages = standards::timeUsagesOf(m_machine.Id);
        tellUnanswered();
    }
    usageColumns().setUp(mshTimeUsages);
    usageColumns().show(m_usages, mshTimeUsages);
    VarnekUti::AutoFitGridColumns(mshTimeUsages, {}, 0);
    const auto place = std::ranges::find(m_usages, chosen, &UsedTimeUsage::timeUsage);
    // Row 0 holds the titles, so the first usage is row 1. If the wanted one isn't found, row 0 is
    // set and nothing counts as chosen.
    mshTimeUsages->setRow(place == m_usages.end() ? 0 : int(place - m_usages.begin()) + 1);
    mshTimeUsages->ensureRowVisible(mshTimeUsages->row());
    // Called directly, so that entries and products follow the new list even if the row number is
    // the same as before.
    timeUsageChosen();
}

void frmConfMTP::timeUsageChosen() {
    const UsedTimeUsage *usage = chosenUsage();
    // The copy changes when another usage or none is chosen. If the same one is clicked or read
    // again, the copy stays as it was first taken.
    if (!usage || usage->Id != m_usageElsewhere.Id)
        m_usageElsewhere = usage ? *usage : UsedTimeUsage();
    showTimeUsageEntries(usage ? *usage : UsedTimeUsage());
    // No search word is passed, so a change of time usage also ends a narrowed product list.
    showProducts();
}

void frmConfMTP::showTimeUsageEntries(const UsedTimeUsage &usage) {
    // Showing the usage sets cmbTimeUsage. Without the flag selectTimeUsage could take that for a
    // choice and overwrite the stored values with proposed ones.
    const ScopedValue filling(m_isFilling, true);
    m_usageEntries.show(usage);
    colorTimeUsages();
}

// A new one begins with what holds for the time usage everywhere.
void frmConfMTP::selectTimeUsage() {
    const QString id = cmbTimeUsage->text().section(u'-', 0, 0);
    const auto state = std::ranges::find(m_allTimeUsages, id, &Tius::Id);
    if (m_isFilling || state == m_allTimeUsages.end())
        return;
    UsedTimeUsage proposed;
    // The proposal has no Id and the row in the grid stays chosen, so the products on the right
    // still belong to that row, not to the time usage in the box.
    proposed.timeUsage = id;
    proposed.TakeOver(*state);
    showTimeUsageEntries(proposed);
    // cmdPSRelation depends on the text of the box, which has just changed.
    enableCommands();
}

void frmConfMTP::colorTimeUsages() {
    for (ui::ComboBox *box : {cmbTimeUsage, cmbTUNext}) {
        const auto state = std::ranges::find(m_allTimeUsages, box->text().section(u'-', 0, 0), &Tius::Id);
        // The text is tested as well, so that an empty box gets -1, the value for no type,
        // whatever the list contains.
        const bool isState = state != m_allTimeUsages.end() && !box->text().isEmpty();
        standards::colorByType(box, isState ? state->TUType : -1, cmbPropagateTU);
    }
}

void frmConfMTP::showPage(Page page) const {
    for (const Page each : {FirstPage, SecondPage}) {
        for (ui::Widget *entry : m_pages[each])
            entry->setVisible(each == page);
    }
    cmdMore->setIcon(page == FirstPage ? IC_Move_Last : IC_Move_First);
}

// --- Products

void frmConfMTP::showProducts(const QString &words, const QString &chosen) {
    const ui::WaitCursor wait(this);
    const UsedTimeUsage *usage = chosenUsage();
    // The search runs for one machine and one time usage. Without a chosen usage nothing is asked,
    // and the empty result clears the grid.
    const standards::Standards found =
        usage ? standards::productsOf(m_machine.Id, usage->timeUsage, words, mostProducts)
              : standards::Standards();
    // Without a usage no query was sent here, so a failure of an earlier one must not be told now.
    if (usage)
        tellUnanswered();
    m_standards = found.list;
    // An empty grid has two causes: with a usage chosen there are no products to show, without one
    // the text asks for the choice.
    mshProducts->setEmptyText(usage ? QString() : VarnekLan::TranslateText(u"ChooseTimeUsage"_s));
    standardColumns().setUp(mshProducts);
    standardColumns().show(m_standards, mshProducts);
    VarnekUti::AutoFitGridColumns(mshProducts, {}, 0);
    const auto place = std::ranges::find(m_standards, chosen, &ProductStandard::Id);
    mshProducts->setRow(place == m_standards.end() ? 0 : int(place - m_standards.begin()) + 1);
    mshProducts->ensureRowVisible(mshProducts->row());
    productChosen();
    // This has to follow productChosen, which fills the entries with a new standard and so wipes
    // the search word. Put back, the word is checked as a product, ready to be inserted.
    if (!words.isEmpty() && !chosenStandard()) { // what was looked for stays
        txtProductId->setText(words);
        txtProductId_LostFocus();
    }
    // Told last, when the products that were found already stand in the grid.
    if (!found.isWhole)
        VarnekLan::ShowMessage(u"Max_Rec"_s, QString::number(mostProducts));
}

void frmConfMTP::productChosen() {
    const ProductStandard *standard = chosenStandard();
    if (!standard || standard->Id != m_standardElsewhere.Id)
        m_standardElsewhere = standard ? *standard : ProductStandard();
    // Without a chosen row the entries propose a new standard made from the values of the machine.
    showProductEntries(standard ? *standard : newStandard());
}

void frmConfMTP::showProductEntries(const ProductStandard &standard) {
    const ScopedValue filling(m_isFilling, true);
    m_standardEntries.show(standard);
    // The product may be the same as in the row before. With the old type kept, the next call
    // would return early, and enableCommands wouldn't run for the new row.
    m_productType.reset();
    txtProductId_LostFocus();
}

// A cycle that lasts longer than the machine allows is cut to that, with what is made in it.
ProductStandard frmConfMTP::newStandard() const {
    ProductStandard standard;
    standard.start = VarnekUtiCommon::GetNowStamp();
    // A maximum of 0 means no limit. As CycleT must exceed a maximum above 0, the division below
    // can't meet a zero.
    const bool isCut = m_machine.MaxCycleT > 0 && m_machine.CycleT > m_machine.MaxCycleT;
    // With a cycle of 600, a maximum of 480 and a quantity of 100 the part is 0.8, so the proposal
    // is 480 with a quantity of 80. CycleOT shrinks in the same way.
    const float part = isCut ? m_machine.MaxCycleT / m_machine.CycleT : 1;
    standard.CycleT = isCut ? m_machine.MaxCycleT : m_machine.CycleT;
    standard.CycleOT = m_machine.CycleOT * part;
    standard.CycleQ = m_machine.CycleQ * part;
    standard.Opers = m_machine.Opers;
    standard.OperationTime = m_machine.OperationTime;
    // The activity comes from the chosen time usage, unlike the other values, which the machine
    // provides.
    if (const UsedTimeUsage *usage = chosenUsage())
        standard.ActPct = usage->ActPct;
    return standard;
}

// Scrap and rework take the values of their product.
void frmConfMTP::txtProductId_LostFocus() {
    // The same text isn't checked twice. An empty m_productType means that no check has been made
    // since the entries were filled, so then the text is checked in any case.
    if (m_productType && txtProductId->text() == m_product)
        return;
    m_productType = modMain::ValidateProductInput({txtProductId, lblProduct}, {});
    // Read again after the check, so that what is remembered is the text that the check has left
    // in the box.
    m_product = txtProductId->text();
    enableCommands();
}

void frmConfMTP::entryTaken(int operation, const QString &) {
    if (operation == ProductOfStandard)
        txtProductId_LostFocus();
}

void frmConfMTP::pickProduct() {
    // A standard belongs to a time usage, so without one there is nothing to pick a product for.
    if (!chosenUsage())
        return;
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd(
        {.window = this,
         .take =
             [this](const QString &product, int) {
                 // This runs when a product has been picked. Setting the text by code doesn't make
                 // the entry lose the focus, so the check is called here.
                 txtProductId->setText(product);
                 txtProductId_LostFocus();
             }},
        {.text = txtProductId->text(), .showAll = true, .onlyWithStandards = false});
}

// --- What can be done

int frmConfMTP::chosenRow(const ui::FlexGrid *grid) {
    // Gives the place in the list: row 3 is place 2, as row 0 holds the titles. Several selected
    // rows, or the title row alone, give a negative number, which means that nothing is chosen.
    return grid->rowSel() == grid->row() ? grid->row() - 1 : -1;
}

const UsedTimeUsage *frmConfMTP::chosenUsage() const {
    const int row = chosenRow(mshTimeUsages);
    // The pointer leads into m_usages and is good until that list is filled again, so callers ask
    // anew instead of keeping it. The upper limit covers a grid that has more rows than the list
    // has usages.
    return row < 0 || row >= m_usages.size() ? nullptr : &m_usages[row];
}

const ProductStandard *frmConfMTP::chosenStandard() const {
    const int row = chosenRow(mshProducts);
    return row < 0 || row >= m_standards.size() ? nullptr : &m_standards[row];
}

void frmConfMTP::enableCommands() {
    const bool hasMachine = !m_machine.Id.isEmpty();
    const bool hasUsage = chosenUsage() != nullptr;
    // A usage in the grid may have no Id of its own. Products can be entered for it, but it can't
    // be modified or deleted.
    const bool isStored = hasUsage && !chosenUsage()->Id.isEmpty();
    const bool hasStandard = chosenStandard() != nullptr;
    const auto enable = [](bool isEnabled, std::initializer_list<ui::Widget *> controls) {
        for (ui::Widget *control : controls)
            control->setEnabled(isEnabled);
    };
    // A machine is enough for these, because a new time usage is typed without a row being chosen.
    enable(hasMachine, {txtMaxTime, cmbTUNext, cmbPropagateTU, txtScheTime, txtActPct(0), cmdTimeIns});
    for (ui::CheckBox *day : chkWdays)
        day->setEnabled(hasMachine);
    enable(isStored, {cmdTimeMod, cmdTimeDel, cmdConsTimeUsage});
    enable(hasUsage, {txtProductId, lblProduct, cmdFilter, txtSinceDate, cmbId_Calc, chkDisallowConf,
                      chkPropagateRes, cmdProdIns});
    // A product that hasn't been checked yet counts as none, which leaves the values open.
    const int type = m_productType.value_or(modMain::NoProduct);
    // For other types the figures are locked, while date, calculation and ticks above stay open
    // for them.
    enable(hasUsage && (type == modMain::GoodProduct || type == modMain::NoProduct),
           {txtCycleT, txtCycleQ, txtCycleOT, txtNPCAuto, txtOperators, txtActPct(1), txtOperationTime});
    enable(hasStandard, {cmdProdMod, cmdProdDel, cmdFields, cmdConsProd});
    // Copying is refused while several rows are selected. The title row will do, so no usage has
    // to be chosen.
    enable(hasMachine && mshTimeUsages->rowSel() == mshTimeUsages->row(), {cmdCopy});
    enable(hasMachine && m_copy.has_value(), {cmdPaste});
    enable(!cmbTimeUsage->text().isEmpty(), {cmdPSRelation});
}
