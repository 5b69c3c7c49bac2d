// The main window with a morning in a plant that makes pumps.
#include "app/frmMain.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/ui/modTooltips.h"
#include "data/area/plantTree.h"
#include "data/people/Pers.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

namespace {

constexpr quint8 red = modCommon::RED, yellow = modCommon::YELLOW;

// One machine as plain literals, so that the table can be constexpr. machineOf turns a row into a
// Mach, and openMachine reads the texts again for the status. The state has to keep its pattern of
// code, hyphen, name and minutes in brackets, because both cut it at those marks.
struct Shown {
    const char *area, *id, *name, *order, *times, *state;
    int type; // of the time usage
    // Index into the signs of machineOf, from 0 to 5, or -1 for no sign. IM03 has 4 and so colours
    // Aut_Col.
    int waits = -1;
    // Colour for that sign; it has no effect while waits is -1.
    quint8 role = 0;
};
// Rows are opened by position: 2 is IM03, 3 is IM04, 8 is AS02 and 10 is PK01. Add new rows at the
// end, or the windows below show other machines. Each area must be an id from the areas table,
// since it becomes the parent key in the tree.
constexpr Shown machines[] = {
    {"MOULD", "IM01", "Injection moulder 160 t", "45012-10: Pump housing 100 (0.620)",
     "31/12 06:10 -> 01/01 10:20", "PRO-Producing (42m.)", 0},
    {"MOULD", "IM02", "Injection moulder 160 t", "45014-10: Pump housing 100 (0.145)",
     "31/12 06:11 -> 01/01 11:20", "PRO-Producing (17m.)", 0},
    {"MOULD", "IM03", "Injection moulder 250 t", "45009-10: Pump housing 150 (0.880)",
     "31/12 06:12 -> 01/01 12:20", "PRO-Producing (35m.)", 0, 4, yellow},
    {"MOULD", "IM04", "Injection moulder 250 t", "45016-10: Pump housing 150 (0.402)",
     "31/12 06:13 -> 01/01 13:20", "FAI-Not justified (12m.)", 3, 2, red},
    {"MOULD", "IM05", "Injection moulder 80 t", "45003-10: Impeller 60 (0.934)", "31/12 06:14 -> 01/01 14:20",
     "PRO-Producing (128m.)", 0},
    {"FINISH", "DB01", "Deburring cell 1", "45018-10: Pump housing 100 (0.310)", "31/12 06:15 -> 01/01 15:20",
     "PRO-Producing (8m.)", 0},
    {"FINISH", "DB02", "Deburring cell 2", "45011-10: Pump housing 150 (0.512)", "31/12 06:16 -> 01/01 16:20",
     "MAT-No material (25m.)", 1, 0, yellow},
    {"ASSY", "AS01", "Rotor assembly", "45006-10: Rotor 60 (0.771)", "31/12 06:17 -> 01/01 17:20",
     "PRO-Producing (64m.)", 0},
    {"ASSY", "AS02", "Pump assembly 1", "45013-10: Pump 100 (0.268)", "31/12 06:18 -> 01/01 18:20",
     "MECH-Mechanical failure (6m.)", 3, 0, red},
    {"ASSY", "AS03", "Pump assembly 2", "45020-10: Pump 150 (0.000)", "31/12 06:19 -> 01/01 19:20",
     "SET-Set-up (9m.)", 1},
    {"PACK", "PK01", "Packing line 1", "45010-10: Boxed pump 100 (0.455)", "31/12 06:20 -> 01/01 20:20",
     "PRO-Producing (51m.)", 0},
    {"PACK", "PK02", "Packing line 2", "BOX150-Boxed pump 150", "", "NORD-No orders (190m.)", 4},
};
// openTree expands items 1 to 4, one for each row here, so its loop has to change along with this
// table.
constexpr std::pair<const char *, const char *> areas[] = {
    {"MOULD", "Injection moulding"}, {"FINISH", "Finishing"}, {"ASSY", "Pump assembly"}, {"PACK", "Packing"}};

Mach machineOf(const Shown &shown) {
    Mach machine;
    machine.Id = QString::fromLatin1(shown.id);
    machine.Desc = QString::fromLatin1(shown.name);
    // Takes the part before the first hyphen: PRO-Producing (42m.) gives PRO.
    machine.State.Id_TU = QString::fromLatin1(shown.state).section(u'-', 0, 0);
    // An unjustified time usage is white whatever its type; otherwise the type decides the colour.
    machine.VisColor = modCommon::PresentColor(machine.State.Id_TU == unjustified
                                                   ? int(modCommon::WHITE)
                                                   : modCommon::TimeUseTypeColorRole(shown.type));
    // The label has four lines: id with name, order, times and state. PK02 has no times, and its
    // third line stays empty instead of moving the state up.
    QStringList lines{machine.Id + u'-' + machine.Desc};
    for (const char *line : {shown.order, shown.times, shown.state})
        lines << QString::fromLatin1(line);
    machine.VisLabel = lines.join(u"\r\n"_s);
    // The order of these pointers gives waits its meaning. They point into the local machine and
    // are used before it is returned.
    quint8 *const signs[] = {&machine.State.Sch_Col, &machine.State.Pro_Col, &machine.State.Ti0_Col,
                             &machine.State.Co0_Col, &machine.State.Aut_Col, &machine.State.SPC0_Col};
    if (shown.waits >= 0)
        *signs[shown.waits] = shown.role;
    return machine;
}

// With or without the areas above the machines.
modGUI_Uti::AreaTree plant(bool withAreas) {
    // Areas and machines are stored by id, while children holds their places: parent key, id,
    // name, and 0 for an area or 1 for a machine. With areas there are 16 children, without them
    // the 12 machines alone.
    modGUI_Uti::AreaTree tree;
    for (const auto &[id, name] : areas) {
        Line area;
        area.Id = QString::fromLatin1(id);
        area.Desc = QString::fromLatin1(name);
        area.VisLabel = area.Id + u'-' + area.Desc;
        area.VisColor = modCommon::PresentColor(modCommon::GREEN);
        // Filled in both cases; only the child entry depends on withAreas.
        tree.areas.insert(area.Id, area);
        if (withAreas)
            tree.children.append({{}, area.Id, area.Desc, 0});
    }
    // With areas, the parent key is a bar and the area id, so IM01 goes under |MOULD. Without them
    // the key is empty, as it is for an area.
    for (const Shown &shown : machines) {
        const Mach machine = machineOf(shown);
        tree.machines.insert(machine.Id, machine);
        tree.children.append(
            {withAreas ? u'|' + QString::fromLatin1(shown.area) : QString(), machine.Id, machine.Desc, 1});
    }
    return tree;
}

// Half-hourly samples; one lies outside the limits, one has an issue, and once somebody was late.
MeasureSeries measured(const char *code, const char *name, int color, double middle) {
    // Offsets around the middle. The steps 7 and 3 share no factor with 20, so each index visits
    // all 20 values before it repeats, and averages and ranges do not move in step.
    constexpr double noise[] = {0.3, -0.7, 0.9,  0.1,  -0.4, 1.2, 0.6,  -1.1, -0.2, 0.5,
                                1.0, 0.2,  -0.9, -0.5, 0.8,  0.4, -0.3, 0.7,  -0.8, 0.0};
    MeasureSeries series{.machine = u"PK01"_s, .product = u"BOX100"_s, .program = u"TAPE"_s};
    series.code = QString::fromLatin1(code);
    series.unit = u"mm"_s;
    series.measure.Desc = QString::fromLatin1(name);
    series.measure.SizeSb = 5;
    series.measure.Color = color;
    series.measure.UL = 55;
    series.measure.LL = 45;
    // Only sample 12 crosses this inner pair. For a middle of 50.2 it is 50.2 - 0.4 - 3 = 46.8,
    // below 48 but still above 45. Sample 3 comes to 50.2 - 0.7 + 2 = 51.5 and stays under 52.
    series.measure.UCL = 52;
    series.measure.LCL = 48;
    // The samples run backwards from here, newest first.
    QDateTime time(QDate(2024, 12, 31), QTime(14, 30), Qt::UTC);
    for (int i = 0; i < 60; ++i) {
        const double value = middle + noise[(i * 7) % 20] + (i == 3 ? 2 : i == 12 ? -3 : 0);
        // The base of 2.5 keeps ranges positive: the lowest offset, -1.1, still gives 1.4.
        series.samples.append({.average = float(value),
                               .range = float(2.5 + noise[(i * 3) % 20]),
                               .stamp = time.toString(u"yyyyMMddHHmmss"_s),
                               .id2 = {},
                               .hasIssue = i == 12});
        // Gets an entry for every sample, mostly empty, so that its indexes match those of the
        // samples.
        series.gapReasons << (i == 7 ? u"1"_s : QString());
        // The step after sample 6 is two hours, which puts it at 11:30 and sample 7 at 09:30. The
        // reason is stored with sample 7, the older side of the gap.
        time = time.addSecs(i == 6 ? -7200 : -1800);
    }
    return series;
}

// Half-hourly rates between their limits, or how they add up.
modCons::ConsGraph consumed(bool isRate) {
    constexpr double rates[] = {15.2, 15.8, 16.4, 16,   17.2, 26.2, 27.2,
                                19.2, 16.6, 16.2, 16.8, 21.6, 25.2, 25.4};
    modCons::ConsGraph graph{
        .from = u"20241231140000"_s, .to = u"20241231220000"_s, .unit = isRate ? u"kWh/h"_s : u"kg"_s};
    double sum = 0;
    for (const double rate : rates) {
        // Added up in both modes but used for totals only: 0.19 * 15.2 = 2.888, and the next rate
        // brings it to 5.89.
        sum += 0.19 * rate;
        // The size is read before the append, so the stamps run from 14:00 to 20:30 for the 14
        // values.
        const QString stamp = VarnekUtiCommon::StampAfter(graph.from, 1800 * graph.values.size());
        graph.values.append({stamp, isRate ? rate : sum});
    }
    // Totals carry no limits. For rates, one set dated at the start of the graph is given, and
    // values such as 26.2 rise above its Max of 24.
    if (isRate)
        graph.limits = {{.Min = 12, .Max = 24, .Targ1 = 18, .Targ2 = 21.6F, .DateTime = graph.from}};
    return graph;
}

// The main form with steps that bring it into a given state from sample data. The steps build on
// each other: openConsumption and openMeasures start with openMachine, and that starts with open.
// Data is handed over last, once machine and view are chosen.
class MainWindow : public frmMain {
public:
    MainWindow() {
        Pers person;
        person.Name = u"Jonas"_s;
        person.LastName = u"Keller"_s;
        // Keeps the language of the program's present person, so the sample person does not change
        // it.
        person.Lang = program().person.Lang;
        // Sets bits 0 to 41. The 1 is widened first, because shifting a 32-bit int by 42 is
        // undefined.
        person.Roles = (qint64(1) << 42) - 1;
        SetCurrentPerson(person);
        modTooltips::setTooltipsOff(true);
    }
    // The form is initialised before the plant is filled in, and the level is shown once the items
    // are there.
    void open(bool withAreas = false) {
        ShowInit(nullptr, false, false);
        FillSelectionItems(plant(withAreas));
        showLevel(false);
    }
    // Emits the signal directly, so the handlers run even if the widget is hidden or disabled. A
    // wrong name is not caught here.
    void press(const char *name) { emit find<ui::Widget>(QString::fromLatin1(name))->clicked(); }
    // The tree view is switched on before it is filled, and the items can be expanded only after
    // that.
    void openTree() {
        ShowInit(nullptr, false, false);
        press("cmdTreeView");
        fillTree(plant(true));
        for (int number = 1; number <= 4; ++number)
            find<ui::Tree>(u"treMain"_s)->item(number)->setExpanded(true);
    }
    // The place is an unchecked index into machines and must lie between 0 and 11. A figure, such
    // as 81%>79%, replaces the label, turns the machine green and selects the second period.
    void openMachine(int place, const QString &figure = {}) {
        open();
        const Shown &shown = machines[place];
        SelectProcess(QString::fromLatin1(shown.id));
        MachineStatus status;
        status.machine = machineOf(shown);
        if (!figure.isEmpty()) {
            find<ui::ComboBox>(u"cmbPeriod"_s)->setListIndex(1);
            status.machine.VisColor = modCommon::PresentColor(modCommon::GREEN);
            status.machine.VisLabel = figure;
        }
        status.machine.Url = u"manual.pdf"_s;
        status.machine.Man = 64;
        status.machine.MaxCycleT = status.machine.OperationTime = 60;
        status.machine.State.NextPiece = u"20241231144500"_s;
        status.hasState = true;
        // Product, operators and team are the same for every place; the order and the time usage
        // come from the row.
        status.product = u"HOUS150"_s;
        status.productName = u"Pump housing 150"_s;
        status.order.label1 = QString::fromLatin1(shown.order);
        status.timeUsageType = quint8(shown.type);
        // Keeps all after the first hyphen, then cuts before the bracket: SET-Set-up (9m.) gives
        // Set-up, with its own hyphen intact.
        status.timeUsageName = QString::fromLatin1(shown.state).section(u'-', 1).section(u" ("_s, 0, 0);
        status.operators = u"TWEBER,JKELLER"_s;
        status.team = u"Team A"_s;
        status.standardOperationTime = 60;
        showStatus(status);
    }
    void openView(const QString &view) {
        auto *views = find<ui::ComboBox>(u"cmbGrdType"_s);
        // The view comes as a text key, and the box is set to its translation. The click follows
        // by hand, so that its handler finds the new text.
        views->setText(VarnekLan::TranslateText(view));
        emit views->clicked();
    }
    void openConsumption(const QString &view, bool isRate) {
        openMachine(2);
        openView(view);
        takeConsumption(consumed(isRate));
    }
    // The count may be 1 or 2, as two series are built. Row 10 is PK01, the machine named in the
    // measures.
    void openMeasures(const QString &view, int count) {
        openMachine(10);
        openView(view);
        MeasureView measures{.machine = u"PK01"_s, .product = u"BOX100"_s};
        measures.series = {measured("FRONT", "Tape overlap at the front", 0xA02878, 50.2),
                           measured("BACK", "Tape overlap at the back", 0x0073B9, 49.2)};
        // Names are collected before the series are cut to count, so a window with one series
        // still offers both. The first reads TAPE-FRONT-Tape overlap at the front.
        for (const MeasureSeries &one : std::as_const(measures.series))
            measures.offered << QStringList{one.program, one.code, one.measure.Desc}.join(u'-');
        measures.series.resize(count);
        measures.chosen = measures.offered.first(count);
        takeMeasures(measures);
    }
};

} // namespace

static const Windows windows{
    window<MainWindow>("frmMain", [](MainWindow &form) { form.open(); }),
    window<MainWindow>("frmMain.areas", [](MainWindow &form) { form.open(true); }),
    window<MainWindow>("frmMain.tree", [](MainWindow &form) { form.openTree(); }),
    window<MainWindow>("frmMain.machine", [](MainWindow &form) { form.openMachine(2); }),
    window<MainWindow>("frmMain.unexplained", [](MainWindow &form) { form.openMachine(3); }),
    window<MainWindow>("frmMain.figure", [](MainWindow &form) { form.openMachine(3, u"81%>79%"_s); }),
    window<MainWindow>("frmMain.consumption",
                       [](MainWindow &form) { form.openConsumption(u"VisType2"_s, true); }),
    window<MainWindow>("frmMain.CO2", [](MainWindow &form) { form.openConsumption(u"VisType4"_s, false); }),
    window<MainWindow>("frmMain.measure", [](MainWindow &form) { form.openMeasures(u"VisType7"_s, 1); }),
    window<MainWindow>("frmMain.measures", [](MainWindow &form) { form.openMeasures(u"VisType7"_s, 2); }),
    window<MainWindow>("frmMain.histogram", [](MainWindow &form) { form.openMeasures(u"VisType8"_s, 1); }),
    window<MainWindow>("frmMain.enlarged",
                       [](MainWindow &form) {
                           form.open();
                           form.press("cmdGraphExpand");
                       }),
    window<MainWindow>("frmMain.machineEnlarged",
                       [](MainWindow &form) {
                           // Row 8 is AS02, which has a mechanical failure and a red sign.
                           form.openMachine(8);
                           form.press("cmdGraphExpand");
                       }),
};
