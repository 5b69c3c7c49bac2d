/*
 * Lists machines and edits their settings on two pages that share the same space. The constructor
 * creates the controls, binds them to the members of Mach, connects their signals and then shows
 * the first page. readAll() refills the choice lists before it loads the machines, and
 * entriesShown() completes the display with values that are not bound entries: targets, WBS,
 * schedule fields and a newly chosen picture. Persons who are not super administrators get their
 * own machines only, so before a step is taken their list is given back the order numbers it had
 * among the others.
 */
#include "config/frmConfMachines.h"
#include "core/ui/gridBars.h"
#include "data/fields/Calcs.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "data/record/Units.h"

using namespace Qt::StringLiterals;

namespace {

// This is a position counted from 0 in ratios(), not a ratio code. Adding or removing the text of
// an earlier ratio moves it.
constexpr int toleranceRatio = 5; // place in the list; only this one is measured by the tolerance

// The texts of codes from 0 to the last.
QStringList texts(const QString &prefix, int last) {
    // The last code is included, so a last code of 2 gives three texts. Each position in the list
    // equals its code, which the choice entries rely on.
    QStringList list;
    for (int code = 0; code <= last; ++code)
        list << VarnekLan::TranslateText(prefix + QString::number(code));
    return list;
}
QString numbered(const char *prefix, int code) {
    // The number is appended without padding: "MachTrace" and 2 give "MachTrace2".
    return VarnekLan::TranslateText(QLatin1StringView(prefix) + QString::number(code));
}

// The ratios that can be notified: those that have a text.
QString ratioText(int ratio) {
    // The code is padded to three digits: ratio 5 asks for "lblNotifyRatios_005".
    const QString key = u"lblNotifyRatios_%1"_s.arg(ratio, 3, 10, QChar(u'0'));
    const QString text = VarnekLan::TranslateText(key);
    // Getting the key itself back is taken to mean that there is no text.
    return text == key ? QString() : text;
}
const QList<int> &ratios() {
    // Worked out once, on first use. It keeps the codes and not their texts, which fillChoices()
    // fetches again at each reading.
    static const QList<int> all = [] {
        constexpr int last = 32;
        QList<int> found;
        for (int ratio = 0; ratio <= last; ++ratio) {
            // Codes without a text leave no gap: if 0, 1 and 3 have texts, position 2 stands for
            // code 3. Position and code must therefore be converted into each other.
            if (!ratioText(ratio).isEmpty())
                found << ratio;
        }
        return found;
    }();
    return all;
}

QString withoutZero(int code, const char *prefix) {
    // Code 0 leaves the cell empty, although the choice lists do have a text for it.
    return code == 0 ? QString() : numbered(prefix, code);
}

} // namespace

frmConfMachines::frmConfMachines()
    : ConfigurationOf(
          u"frmConfMachines"_s,
          {.record = "AMachine",
           .columns = {
               "grtMachines",
               {{"0AL", &Mach::Order},
                {"5AL", &Mach::Id},
                {"20AL", &Mach::Desc},
                {"8AL", &Mach::Id_Calc},
                {"8NR", &Mach::CycleOT},
                {"8NR", &Mach::CycleT},
                {"8NR", &Mach::MaxCycleT},
                {"6NR", &Mach::CycleQ},
                {"1AL", &Mach::NPCAuto},
                {"5AL", &Mach::Id_Unit},
                {"5AL", &Mach::MinOpers},
                {"5AL", &Mach::Opers},
                {"0NR", &Mach::Y0},
                {"0NR", &Mach::G0},
                {"0NR", &Mach::y1},
                {"0NR", &Mach::G1},
                {"0NR", &Mach::y2},
                {"0NR", &Mach::G2},
                {"0NR", &Mach::Y3},
                {"0NR", &Mach::G3},
                {"0NR", &Mach::Y4},
                {"0NR", &Mach::G4},
                {"0NR", &Mach::Y5},
                {"0NR", &Mach::G5},
                {"0NR", &Mach::Y6},
                {"0NR", &Mach::G6},
                {"0NR", &Mach::Y7},
                {"0NR", &Mach::G7},
                {"5NL", [](const Mach &machine) { return withoutZero(machine.Trace, "MachTrace"); }},
                {"6NL", &Mach::MachNext},
                {"6NL", &Mach::Resps},
                {"5AL", &Mach::StShort},
                {"5AL", &Mach::PrShort},
                {"5AL", &Mach::Id_StTU},
                {"3AL", &Mach::Url},
                {"5AL", &Mach::LockRec},
                {"5NL", [](const Mach &machine) { return numbered("MachOper", machine.Man & countingBits); }},
                {"3NR", &Mach::GenPStart, &asTick},
                {"2AL", &Mach::InterIgn, &asTick},
                {"2AL", &Mach::LimProdToSche, &asTick},
                {"2AL", [](const Mach &machine) { return withoutZero(machine.AllowConf, "MachAllowConf"); }},
                {"2AL",
                 [](const Mach &machine) {
                     // ProcessType holds several flags at once. A value of 5 has bits 0 and 2 set,
                     // so the cell shows the texts of chkNotProductive and chkNoAutocontrol,
                     // joined by a comma.
                     QStringList types;
                     // These bit numbers must match the indexes of the chkProcessType boxes, which
                     // bindEntries() uses as bits.
                     for (const auto &[bit, key] : {std::pair{0, u"chkNotProductive"_s},
                                                    {1, u"chkServices"_s},
                                                    {2, u"chkNoAutocontrol"_s}}) {
                         if (VarnekUtiCommon::IsBitSet(machine.ProcessType, bit))
                             types << VarnekLan::TranslateText(key);
                     }
                     return types.join(u", "_s);
                 }},
                {"2AL",
                 [](const Mach &machine) { return withoutZero(machine.RequireNotify, "MachRequireNotify"); }},
                {"2AL", &Mach::WBS},
                {"2AL",
                 [](const Mach &machine) {
                     // Here 0 stands for an empty cell, even if ratio 0 has a text.
                     return machine.NotifyRatios == 0 ? QString() : ratioText(machine.NotifyRatios);
                 }},
                {"2AL", &Mach::ExcessOrDefect},
                {"0AL", &Mach::ScheduleFields},
                {"0AL", &Mach::Img},
                {"10AL",
                 [](const Mach &machine) { return machine.Img.isEmpty() ? QString() : machine.ImgURL(); }},
                {"0AL", &Mach::OperationTime}}}}) {
    // The order matters: describe() creates the controls and fills m_pages, the next calls use
    // those controls, and showPage() needs both.
    describe();
    bindEntries();
    connectEntries();
    connectLinks();
    showPage(FirstPage);
}

void frmConfMachines::describe() {
    using namespace layout;
    // Puts two items in the same place. Which of them is seen is decided by showPage(), through
    // the controls listed in m_pages.
    const auto pages = [](Item first, Item second) { return layers({std::move(first), std::move(second)}); };
    // An entry that takes the free width, followed closely by its unit in a label of fixed width.
    const auto measured = [](Item entry, Item unit, double width) {
        return row({entry.width(stretch), unit.width(width)}).spacing(4);
    };
    // An icon button without a text of its own; its name serves as the key of the tip.
    const auto icon = [](TarskButton *&made, const char *name, int icon) {
        return button(made, name, icon, 44).key({}).tip(QString::fromLatin1(name));
    };
    const Item name = row({
        field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(104),
        field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription")),
        field(label(lblCalculation, "lblCalculation"), combo(cmbCalculation, "cmbCalculation")).width(116),
        field(label(lblUnits, "lblUnits"), combo(cmbUnits, "cmbUnits")).width(92),
    });
    // The address and the image share one place, while the two buttons after them stay visible on
    // both pages.
    const Item links =
        row({field(label(lblMachNext, "lblMachNext"), text(txtMachNext, "txtMachNext")).width(140),
             field(label(lblResps, "lblResps").key(u"cmdResps"_s), text(txtResps, "txtResps")).width(144),
             pages(field(label(lblURL, "lblURL"), text(txtURL, "txtURL")),
                   field(label(lblImage, "lblImage"), text(txtImg, "txtImg"))),
             unlabelled(icon(cmdSel, "cmdSel", IC_Search_Doc)).width(44),
             unlabelled(icon(cmdURL, "cmdURL", IC_Link).disabled()).width(44)});
    const Item targets = row({
        m_targets.figure(TargetBoxes::OEE).width(120),
        m_targets.figure(TargetBoxes::OperativeOEE).width(144),
        m_targets.figure(TargetBoxes::OCE).width(120),
        field(label(lblNotifyRatios, "lblNotifyRatios"), combo(cmbNotifyRatios, "cmbNotifyRatios")),
        field(label(lblExOrDef, "lblExOrDef"),
              measured(text(txtExOrDef, "txtExOrDef"), label(lblPercent, "lblPercent").key(u"lblPct"_s), 16))
            .width(96),
    });
    const Item limits = row({
        field(label(lblMonitor, "lblMonitor"), combo(cmbMan, "cmbMan")).width(180),
        field(label(lblAllowConf, "lblAllowConf"), combo(cmbAllowConf, "cmbAllowConf")),
        field(label(lblLockRec, "lblLockRec"),
              measured(text(txtLockRec, "txtLockRec"), label(lblMinutes, "lblMinutes"), 36))
            .width(120),
        field(label(lblMicro, "lblMicro"), combo(cmbStTU, "cmbStTU")).width(164),
    });
    // The index in this array is also the bit in ProcessType, so the order must not be changed by
    // itself.
    static constexpr const char *types[] = {"chkNotProductive", "chkServices", "chkNoAutocontrol"};
    static constexpr double widths[] = {144, 112, stretch};
    const Item kinds =
        row({array(0, 2,
                   [&](int index) {
                       // The three boxes share one name, so each gets the key of its text from the
                       // array above.
                       return unlabelled(check(chkProcessType, index, "chkProcessType")
                                             .key(QString::fromLatin1(types[index])))
                           .width(widths[index]);
                   }),
             field(label(lblRequireNotify, "lblRequireNotify"), combo(cmbRequireNotify, "cmbRequireNotify"))
                 .width(200)});
    const Item flags = row({unlabelled(check(chkGenPStart, "chkGenPStart")),
                            unlabelled(check(chkInterIgn, "chkInterIgn")).width(140),
                            unlabelled(check(chkLimProdToSche, "chkLimProdToSche")),
                            field(label(lblOperationTime, "lblOperationTime"),
                                  measured(text(txtOperationTime, "txtOperationTime"),
                                           label(lblOperationTime_Unit, "lblOperationTime_Unit"), 20))
                                .width(140)});

    // Two entries of equal width in a row of fixed height, which keeps the measures in line with
    // one another.
    const auto pair = [](Item left, Item right) {
        return row({left.width(stretch), right.width(stretch)}).height(68);
    };
    const Item measures = column({
        row({button(cmdCons2, "cmdCons2", IC_Consumption, 164).height(stretch),
             button(cmdCons, "cmdCons", IC_Objectives, stretch).height(stretch)})
            .height(stretch),
        pair(field(label(lblCycleT, "lblCycleT"), text(txtCycleT, "txtCycleT")),
             field(label(lblCycleQ, "lblCycleQ"), text(txtCycleQ, "txtCycleQ"))),
        pair(field(label(lblCycleOT, "lblCycleOT"), text(txtCycleOT, "txtCycleOT")),
             field(label(lblMaxCycleT, "lblMaxCycleT"), text(txtMaxCycleT, "txtMaxCycleT"))),
        pair(field(label(lblNPCAuto, "lblNPCAuto"), text(txtNPCAuto, "txtNPCAuto")),
             field(label(lblTrace, "lblTrace"), combo(cmbTrace, "cmbTrace"))),
        pair(field(label(lblMinOpers, "lblMinOpers"), text(txtMinOpers, "txtMinOpers")),
             field(label(lblOpers, "lblOpers"), text(txtOperators, "txtOperators"))),
        pair(field(label(lblStShort, "lblStShort"), text(txtStShort, "txtStShort")),
             field(label(lblPrShort, "lblPrShort"), text(txtPrShort, "txtPrShort"))),
    });
    // The first page has a single button here, the second one has five.
    const Item others =
        pages(row({more(cmdFields, "cmdFields", IC_Table)}),
              row({more(cmdAssignArea, "cmdAssignArea", IC_Tree, 96), more(cmdPers, "cmdPers", IC_Users, 96),
                   more(cmdDevi, "cmdDevi", IC_Devices, 96),
                   more(cmdFieldsSchedule, "cmdFieldsSchedule", IC_Schedule, stretch),
                   more(cmdDashboardCreate, "cmdDashboardCreate", IC_Tiles, stretch)}));
    buildFrame({
        .title = u"Processes"_s,
        .helpPage = u"confmachines.html"_s,
        .records = records("mshMachines"),
        .entries = {name, links, pages(targets, kinds), pages(limits, flags)},
        .pageButton = {button(cmdMore1, "cmdMore1", IC_Move_Last).key(u"cmdMoreTU"_s).width(104)},
        .beside = {measures},
        .others = {Item(others).height(stretch).width(stretch)},
        .hasOrder = true,
    });
    // Every control placed by pages() has to be listed for its page. One that is left out would
    // stay visible and overlap the other page.
    m_pages[FirstPage] = {lblNotifyRatios, cmbNotifyRatios, lblExOrDef,   txtExOrDef, lblPercent, lblMonitor,
                          cmbMan,          lblAllowConf,    cmbAllowConf, lblLockRec, txtLockRec, lblMinutes,
                          lblMicro,        cmbStTU,         lblURL,       txtURL,     cmdFields};
    // The figures' labels and boxes belong to m_targets, so they are added from there.
    m_pages[FirstPage] << m_targets.labels() << m_targets.boxes();
    for (const int type : {0, 1, 2}) {
        m_pages[SecondPage] << chkProcessType(type);
    }
    m_pages[SecondPage] << lblRequireNotify << cmbRequireNotify << chkGenPStart << chkInterIgn
                        << chkLimProdToSche << lblOperationTime << txtOperationTime << lblOperationTime_Unit
                        << lblImage << txtImg << cmdAssignArea << cmdPers << cmdDevi << cmdFieldsSchedule
                        << cmdDashboardCreate;
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
}

void frmConfMachines::bindEntries() {
    // Builds the rule for a mandatory number from 0 up to as many nines as there are digits: 5
    // gives a maximum of 99999. In spite of its name it also serves for entries such as the
    // numbers of operators.
    const auto seconds = [](int digits) {
        return EntryRule{.mandatory = true, .min = 0, .max = std::pow(10., digits) - 1};
    };
    // These lengths limit the typing, while the rules below check the value. Where both apply they
    // should be changed together: txtMinOpers takes 5 characters and its rule ends at 99999.
    for (const auto &[box, longest] :
         std::initializer_list<std::pair<ui::TextBox *, int>>{{txtId, 20},
                                                              {txtDescription, 341},
                                                              {txtNPCAuto, 4},
                                                              {txtCycleT, 10},
                                                              {txtCycleOT, 10},
                                                              {txtMaxCycleT, 10},
                                                              {txtCycleQ, 10},
                                                              {txtMinOpers, 5},
                                                              {txtOperators, 5},
                                                              {txtStShort, 5},
                                                              {txtPrShort, 5},
                                                              {txtLockRec, 9},
                                                              {txtExOrDef, 5},
                                                              {txtOperationTime, 9},
                                                              {txtMachNext, 1024},
                                                              {txtResps, 1024},
                                                              {txtURL, 341}})
        box->setMaxLength(longest);
    // Ties each control to a member of Mach, with the rule for its value. Two choices need a
    // conversion. For cmbMan the counting bits of Man are masked out to find the position. For
    // cmbNotifyRatios the code is turned into its position in ratios() and back: with codes 0, 1
    // and 3, code 3 is shown at position 2. A code that is not in the list gives position -1, and
    // position -1 gives code 0.
    m_entries.text(txtId, &Mach::Id, "Code", {.mandatory = true, .isId = true, .dotForbidden = true})
        .text(txtDescription, &Mach::Desc, "lblDesc", neededText)
        .text(txtResps, &Mach::Resps, "MachineResps")
        .number(txtNPCAuto, &Mach::NPCAuto, "lblNPCAuto", {.mandatory = true, .min = 0, .max = 1024})
        .text(txtURL, &Mach::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .item(cmbCalculation, &Mach::Id_Calc)
        .number(txtCycleOT, &Mach::CycleOT, "lblCycleOT", seconds(10))
        .number(txtCycleT, &Mach::CycleT, "lblCycleT", seconds(10))
        .number(txtMaxCycleT, &Mach::MaxCycleT, "lblMaxCycleT", seconds(10))
        .number(txtCycleQ, &Mach::CycleQ, "lblCycleQ", seconds(10))
        .item(cmbUnits, &Mach::Id_Unit)
        .number(txtMinOpers, &Mach::MinOpers, "lblMinOpers", seconds(5))
        .number(txtOperators, &Mach::Opers, "lblOpers", seconds(5))
        .number(txtStShort, &Mach::StShort, "lblStShort", seconds(5))
        .number(txtPrShort, &Mach::PrShort, "lblPrShort", seconds(5))
        .number(txtLockRec, &Mach::LockRec, "lblLockRec", seconds(9))
        .number(txtOperationTime, &Mach::OperationTime, "lblOperationTime", seconds(9))
        .text(txtMachNext, &Mach::MachNext, "MachinesNext")
        .number(txtExOrDef, &Mach::ExcessOrDefect, "lblExOrDef", {.mandatory = true, .min = 0, .max = 100})
        .text(txtImg, &Mach::Img, "lblImage")
        .choice(cmbTrace, &Mach::Trace)
        .code(cmbStTU, &Mach::Id_StTU)
        .choice(
            cmbMan, &Mach::Man, [](int man) { return man & countingBits; },
            [](int counting) { return counting; })
        .choice(cmbAllowConf, &Mach::AllowConf)
        .choice(cmbRequireNotify, &Mach::RequireNotify)
        .choice(
            cmbNotifyRatios, &Mach::NotifyRatios, [](int ratio) { return int(ratios().indexOf(ratio)); },
            [](int place) { return ratios().value(place); })
        .check(chkGenPStart, &Mach::GenPStart)
        .check(chkInterIgn, &Mach::InterIgn)
        .check(chkLimProdToSche, &Mach::LimProdToSche);
    // The index of a box is its bit, so box 2 stands for the value 4 in ProcessType.
    for (ui::CheckBox *type : chkProcessType)
        m_entries.bit(type, &Mach::ProcessType, type->index());
    // Turns to the page that holds the given entry, which may be hidden. Entries that are on
    // neither page, such as txtId, leave the page as it is.
    m_entries.reveal = [this](ui::Widget *entry) {
        for (const Page page : {FirstPage, SecondPage}) {
            if (m_pages[page].contains(entry))
                showPage(page);
        }
    };
}

void frmConfMachines::connectEntries() {
    txtImg->setLocked(true); // the file extension of what was chosen
    // Targets are not among m_entries, so a change in them has to report itself.
    m_targets.connectTo(this, [this] { showNextStep(); });
    connect(cmdMore1, &TarskButton::clicked, this,
            [this] { showPage(isPageShown(FirstPage) ? SecondPage : FirstPage); });
    // Whether the tolerance can be entered depends on the chosen ratio.
    connect(cmbNotifyRatios, &ui::Widget::clicked, this, &frmConfMachines::applyTolerance);
    // The link button needs a text with an equals sign and works on the first page only, where the
    // address can be seen.
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(isPageShown(FirstPage) && txtURL->text().contains(u'=')); });
    // Puts the persons in order when the entry is left: "b,a" becomes "a,b". Capitals sort before
    // small letters, and spaces and duplicates are kept.
    connect(txtResps, &ui::Widget::lostFocus, this, [this] {
        QStringList persons = txtResps->text().split(u',');
        // An empty text also splits into one part, so nothing is done for none or one.
        if (persons.size() < 2)
            return;
        persons.sort();
        txtResps->setText(persons.join(u','));
    });
}

// --- Opening

QList<ConfiguredMachine> frmConfMachines::readAll() {
    // Comes before the machines are loaded, so that the lists already have their items when a
    // machine is shown.
    fillChoices();
    // entriesShown() lets a new machine inherit the targets and the WBS of the one shown before.
    // After a fresh reading there is none, so both are emptied.
    m_targets.set({});
    m_wbs.clear();
    showPage(FirstPage);
    const bool seesAll = CurrentPerson().HasRole(Pers::SuperAdministrator);
    const EdbQuery all{.table = u"Mach"_s, .fields = u"z9mach.*"_s};
    // A super administrator gets the whole table; for others the query is narrowed to the person's
    // machines.
    QList<Machine> machines = record::load<Machine>(seesAll ? all : Mach::OfPerson(all));
    // Order may be changed in the list later. The number as read is kept, because
    // keepPlacesAmongOthers() shares out exactly these.
    for (Machine &machine : machines)
        machine.storedOrder = machine.Order;
    return machines;
}

void frmConfMachines::fillChoices() {
    // Marks that the lists are being filled, so that a change of selection can be told from a
    // choice by the user. The flag gets its former value back on return.
    const ScopedValue filling(m_isFilling, true);
    // Empties the list first, since this runs again at each reading and would otherwise add the
    // items twice.
    const auto fill = [](ui::ComboBox *list, const QStringList &items) {
        list->clear();
        list->addItems(items);
    };
    fill(cmbCalculation, columnTexts({.table = u"Calc"_s, .fields = u"Id"_s, .orderBy = u"Id"_s}));
    fill(cmbUnits, columnTexts({.table = u"Unit"_s, .fields = u"Id"_s, .orderBy = u"z9unit.Order,Id"_s}));
    fill(cmbTrace, texts(u"MachTrace"_s, 2));
    // One text for each value from 0 to countingBits, so the masked part of Man can serve directly
    // as the position.
    fill(cmbMan, texts(u"MachOper"_s, countingBits));
    fill(cmbAllowConf, texts(u"MachAllowConf"_s, 3));
    fill(cmbRequireNotify, texts(u"MachRequireNotify"_s, 7));
    QStringList notified;
    // Same order as ratios(), as the conversion in bindEntries() requires.
    for (const int ratio : ratios())
        notified << ratioText(ratio);
    fill(cmbNotifyRatios, notified);
    // The empty first item allows a machine to have no state.
    QStringList states{QString()};
    for (const Tius &state : Tius::Load(true))
        states << state.Id + u'-' + state.DescByLang(program().person.Lang);
    fill(cmbStTU, states);
}

void frmConfMachines::choose(int row, Step step) {
    // A super administrator's list holds every machine, so its order numbers need no fitting in
    // among others. For anyone else this is done before the step is carried out.
    if (!CurrentPerson().HasRole(Pers::SuperAdministrator))
        keepPlacesAmongOthers();
    ConfigurationOf::choose(row, step);
}

// The list has only the person's own machines: they share the places that they had. A new one stands with the
// one before it.
void frmConfMachines::keepPlacesAmongOthers() {
    // Takes the places from the machines that are already stored; new ones have no storedId and
    // bring none. Example: A, B and C had 3, 7 and 12, and the list is now C, new N, A, B. C gets
    // 3, N also gets 3, A gets 7 and B gets 12.
    QList<qint16> places;
    for (const Machine &machine : list()) {
        if (!machine.storedId.isEmpty())
            places << machine.storedOrder;
    }
    // Sorted, so that the places rise down the list whatever order the machines are in now.
    std::ranges::sort(places);
    // Start value for new machines at the top of the list: the lowest stored place, or 1 if
    // nothing is stored yet.
    qint16 place = places.value(0, 1);
    for (qsizetype i = 0; i < list().size(); ++i) {
        Machine machine = list()[i];
        // The same condition as in the first loop, so there is one place for each stored machine
        // and takeFirst() does not meet an empty list.
        if (!machine.storedId.isEmpty())
            place = places.takeFirst();
        machine.Order = place;
        // The change was made on a copy and takes effect in the list only through this call.
        replace(int(i), machine);
    }
}

// --- One machine

ConfiguredMachine frmConfMachines::newRecord() const {
    Machine machine;
    // Starting values for a new machine; members not named here keep the defaults of Mach.
    machine.CycleT = machine.CycleQ = machine.Opers = 1;
    machine.StShort = 60;
    machine.PrShort = 30;
    machine.LockRec = 480;
    // A single calculation leaves nothing to choose, so it is entered at once. With none or
    // several the member stays as it is, and the same goes for the unit below.
    if (cmbCalculation->listCount() == 1)
        machine.Id_Calc = cmbCalculation->list(0);
    if (cmbUnits->listCount() == 1)
        machine.Id_Unit = cmbUnits->list(0);
    return machine;
}

// A new machine after a chosen one keeps what that one is measured by.
void frmConfMachines::entriesShown() {
    // A picture chosen for one machine must not be carried over to the next one shown.
    m_newPicture.clear();
    // A negative row means a new machine. It keeps m_targets and m_wbs from the machine shown
    // before, but its schedule fields start at 0.
    if (m_shownRow >= 0) {
        const Machine &shown = list()[m_shownRow];
        m_targets.set(shown);
        m_wbs = shown.WBS;
        m_scheduleFields = shown.ScheduleFields;
    } else {
        m_scheduleFields = 0;
    }
    m_targets.show();
    // The tolerance and the link button depend on values that have just been replaced, so both are
    // set again.
    applyTolerance();
    cmdURL->setEnabled(isPageShown(FirstPage) && txtURL->text().contains(u'='));
}

bool frmConfMachines::isEdited() const {
    // Besides the bound entries, a waiting picture or changed targets count as an edit. Targets
    // are compared only for a listed row, so those that a new machine has inherited do not count
    // by themselves.
    return ConfigurationOf::isEdited() || !m_newPicture.isEmpty() ||
           (m_shownRow >= 0 && m_targets.differFrom(list()[m_shownRow]));
}

// A new picture may have the extension of the former one.
bool frmConfMachines::isSame(const Machine &former, const Machine &now) const {
    // Img holds just the extension. Replacing one png with another leaves it equal, so the waiting
    // picture has to be looked at as well.
    return ConfigurationOf::isSame(former, now) && now.newPicture.isEmpty();
}

void frmConfMachines::applyTolerance() {
    // Compares the position in the list, not the ratio code. For any other ratio the entry, its
    // label and the percent sign are disabled, and the value in it is kept.
    const bool isMeasured = cmbNotifyRatios->listIndex() == toleranceRatio;
    for (ui::Widget *part : std::initializer_list<ui::Widget *>{txtExOrDef, lblExOrDef, lblPercent})
        part->setEnabled(isMeasured);
}

void frmConfMachines::showPage(Page page) const {
    // Goes through both pages, hiding the controls of one and showing those of the other. Controls
    // that are in neither list are not touched.
    for (const Page each : {FirstPage, SecondPage}) {
        for (ui::Widget *entry : m_pages[each])
            entry->setVisible(each == page);
    }
    // The icon shows where the button leads: onward from the first page, back from the second.
    cmdMore1->setIcon(page == FirstPage ? IC_Move_Last : IC_Move_First);
    // The link button stays visible on both pages, so on the second one, where the address is
    // hidden, it is disabled instead.
    cmdURL->setEnabled(page == FirstPage && txtURL->text().contains(u'='));
}
