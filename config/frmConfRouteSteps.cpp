#include "config/frmConfRouteSteps.h"
#include "app/screens.h"
#include "data/area/LineSet.h"
#include "data/machine/Mach.h"
#include "data/order/rout.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

frmConfRouteSteps::frmConfRouteSteps()
    : ConfigurationOf(u"frmConfRouteSteps"_s, {.record = "Step",
                                               .columns = {"grtSteps",
                                                           {{"0AL", &Rous::Id},
                                                            {"0AL", &Rous::Id2},
                                                            {"6NR", &Rous::Step},
                                                            {"10AL", &Rous::Id_Line},
                                                            {"20AL", &Rous::Id_Mach},
                                                            {"30AL", &Rous::Desc},
                                                            {"8NR", &Rous::Workload},
                                                            {"8NR", &Rous::Mandat, &asTick},
                                                            {"5NR", &Rous::SetupTime},
                                                            {"5NR", &Rous::CycleT},
                                                            {"5NR", &Rous::CycleQ},
                                                            {"5NR", &Rous::TeardownTime}}}}) {
    using namespace layout;
    const Item workload = row({text(txtWorkload, "txtWorkload"), label(lblPct, "lblPct", 24)});
    buildFrame({
        .title = u"TheRoutes"_s,
        .helpPage = u"confroutes.html"_s,
        .owner = {label(lblRoute, "lblRoute", stretch).height(48).key({}).letters(15, QFont::DemiBold)},
        .records = records("grtSteps", "grdSteps"),
        .entries = {row({
                        field(label(lblStep, "lblStep").key(u"Step"_s), text(txtStep, "txtStep")).width(96),
                        field(label(lblLine, "lblLine"), combo(cmbLine, "cmbLine")),
                        field(label(lblMach, "lblMach"), combo(cmbMach, "cmbMach")),
                        field(label(lblWorkload, "lblWorkload").key(u"Workload"_s), workload).width(144),
                    }),
                    row({
                        field(label(lblSetupTime, "lblSetupTime"),
                              text(txtSetupTime, "txtSetupTime").tip(u"lblSeconds"_s)),
                        field(label(lblCycleT, "lblCycleT"),
                              text(txtCycleT, "txtCycleT").tip(u"lblSeconds"_s)),
                        field(label(lblCycleQ, "lblCycleQ"), text(txtCycleQ, "txtCycleQ")),
                    }),
                    row({
                        field(label(lblTeardownTime, "lblTeardownTime"),
                              text(txtTeardownTime, "txtTeardownTime").tip(u"lblSeconds"_s))
                            .width(192),
                        field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription")),
                        unlabelled(check(chkMandat, "chkMandat")).width(160),
                    })},
    });
    constexpr EntryRule number{.mandatory = true};
    constexpr double highestStep = std::numeric_limits<qint16>::max();
    m_entries.number(txtStep, &Rous::Step, "Step", {.mandatory = true, .min = 0, .max = highestStep})
        .code(cmbLine, &Rous::Id_Line)
        .code(cmbMach, &Rous::Id_Mach)
        .number(txtWorkload, &Rous::Workload, "Workload", number)
        .number(txtSetupTime, &Rous::SetupTime, "lblSetupTime", number)
        .number(txtCycleT, &Rous::CycleT, "lblCycleT", number)
        .number(txtCycleQ, &Rous::CycleQ, "lblCycleQ", number)
        .number(txtTeardownTime, &Rous::TeardownTime, "lblTeardownTime", number)
        .text(txtDescription, &Rous::Desc, "lblDescKeyb", freeText)
        .check(chkMandat, &Rous::Mandat);

    // A step names an area or a machine.
    const auto excludes = [this](ui::ComboBox *one, ui::ComboBox *other) {
        connect(one, &ui::Widget::clicked, this, [=, this] {
            if (!m_isFilling && one->listIndex() > 0)
                other->setListIndex(0);
        });
    };
    excludes(cmbLine, cmbMach);
    excludes(cmbMach, cmbLine);
    connect(txtStep, &ui::Widget::lostFocus, this, &frmConfRouteSteps::followPreviousStep);
}

void frmConfRouteSteps::plugIn() {
    screens().editRoute = [](const Screens::RouteRequest &request) {
        the<frmConfRouteSteps>().ShowIt({.order = request.order,
                                         .keeper = request.keeper,
                                         .route = request.route,
                                         .isCustom = request.isCustom,
                                         .returnTo = request.returnTo,
                                         .stored = request.stored});
    };
}

// --- Opening

void frmConfRouteSteps::ShowIt(const Opening &opening) {
    m_opening = opening;
    rout route;
    record::loadById(opening.route, route);
    lblRoute->setCaption(route.Desc.isEmpty() ? route.Id_Prod : route.Desc);
    fillLists();
    ConfigurationWindow::ShowIt(opening.returnTo);
}

void frmConfRouteSteps::fillLists() {
    const Pers &person = CurrentPerson();
    const bool seesAll = person.HasRole(Pers::SuperAdministrator);
    for (ui::ComboBox *list : {cmbLine, cmbMach}) {
        list->clear();
        list->addItem({});
    }
    VarnekUti::FillListFromRows(LineSet::Load(seesAll ? QString() : person.Id, true, false), cmbLine);
    VarnekUti::FillListFromRows(Mach::LoadIdDesc(false), cmbMach);
}

QList<Rous> frmConfRouteSteps::readAll() {
    m_isFromRoute = false;
    QList<Rous> steps;
    if (m_opening.isCustom) {
        for (const Rost &own : Rost::LoadRouteSteps(m_opening.order))
            steps << Rous::from(own);
    }
    if (!steps.isEmpty() || m_opening.route.isEmpty())
        return steps;
    m_isFromRoute = isOfOrder();
    return Rous::LoadRouteSteps(m_opening.route);
}

// --- One step

Rous frmConfRouteSteps::newRecord() const {
    return {.Id2 = isOfOrder() ? m_opening.order : m_opening.route, .Workload = 100};
}

void frmConfRouteSteps::entriesShown() {
    if (m_shownRow < 0)
        txtStep->setText({});
}

bool frmConfRouteSteps::isEdited() const {
    return ConfigurationOf::isEdited() && !(m_shownRow < 0 && txtStep->text().isEmpty());
}

// What comes next is often done at the same place.
void frmConfRouteSteps::followPreviousStep() {
    if (m_shownRow >= 0 || cmbLine->listIndex() > 0 || cmbMach->listIndex() > 0)
        return;
    const int step = txtStep->text().toInt();
    for (const Rous &previous : list()) {
        if (step < 2 || previous.Step != step - 1)
            continue;
        VarnekUti::SelectCodeItem(previous.Id_Line, cmbLine, false);
        VarnekUti::SelectCodeItem(previous.Id_Mach, cmbMach, false);
        return;
    }
}

bool frmConfRouteSteps::mayStore(Rous &typed, const Rous *) const {
    if (typed.Step > 0 && typed.Id_Line.isEmpty() && typed.Id_Mach.isEmpty())
        return refuseMissing(cmbMach);
    return checkCharacters(txtDescription, u"lblDescKeyb"_s);
}

QHash<QString, QStringList> frmConfRouteSteps::needs(const Rous &step) const {
    return {{u"Line"_s, {step.Id_Line}}, {u"Mach"_s, step.Id_Mach.split(u',')}};
}

// A new step goes behind those of its number; a changed one stays, and CheckSteps tells when that is wrong.
int frmConfRouteSteps::placeOf(const Rous &typed, int former) const {
    if (former >= 0)
        return former;
    const auto isLater = [&](const Rous &step) { return step.Step > typed.Step; };
    return int(std::find_if(list().begin(), list().end(), isLater) - list().begin());
}

void frmConfRouteSteps::insertRecord() {
    Rous typed = newRecord();
    if (take(typed, nullptr) && !CheckStepExists(typed))
        ConfigurationOf::insertRecord();
}

// Offers to replace each step of that number; then it isn't inserted.
bool frmConfRouteSteps::CheckStepExists(const Rous &typed) {
    bool exists = false;
    for (int row = 0; row < list().size(); ++row) {
        const Rous present = list()[row];
        if (present.Step != typed.Step)
            continue;
        exists = true;
        if (VarnekLan::ShowMessage(u"STEP_EXISTS"_s, QString::number(present.Step)) != VarnekLan::Yes)
            continue;
        Rous replaced = typed;
        replaced.Id = present.Id;
        replace(row, replaced);
        afterChange(row, Modified);
    }
    return exists;
}

// --- The whole route

// In ascending order, and the alternatives of each step share its work.
bool frmConfRouteSteps::CheckSteps() const {
    int previous = 0;
    float sum = 0;
    const auto mayShare = [&] {
        constexpr float whole = 100;
        constexpr float rounding = 0.005F;
        return previous <= 0 || std::abs(sum - whole) < rounding ||
               VarnekLan::ShowMessage(u"STEP_WORKFLOAD"_s, VarnekUtiCommon::FieldToText(sum),
                                      QString::number(previous)) == VarnekLan::Yes;
    };
    for (const Rous &step : list()) {
        if (step.Step < previous) {
            VarnekLan::ShowMessage(u"STEP_SMALLER"_s, QString::number(step.Step), QString::number(previous));
            return false;
        }
        if (step.Step != previous) {
            if (!mayShare())
                return false;
            sum = 0;
        }
        sum += step.Workload;
        previous = step.Step;
    }
    return mayShare();
}

// An order's steps are written anew. Those of the route, or of an order that keeps its own until the plan is
// applied, stay where they are: the new ones get ids of their own.
bool frmConfRouteSteps::store(const Changes &changes, QString &reason) {
    if (!isOfOrder()) {
        const bool isThere = edb().ExistsRecordById(u"Rout"_s, m_opening.route);
        requireAnswer();
        if (!isThere) // nobody sees its id
            reason = VarnekLan::GetMessageText(u"NamedIsDeleted"_s, lblRoute->caption());
        return isThere && ConfigurationOf::store(changes, reason);
    }
    const QString &keeper = m_opening.keeper.isEmpty() ? m_opening.order : m_opening.keeper;
    if (!Rost::DeleteRoute(keeper))
        return false;
    return std::all_of(list().begin(), list().end(), [&](const Rous &step) {
        Rost own = Rost::from(step);
        own.Id2 = keeper;
        if (m_isFromRoute || keeper != m_opening.order)
            own.Id = newId();
        return own.RecordInsert(&reason);
    });
}

void frmConfRouteSteps::accept() {
    if (!CheckSteps() || !mayDropEntries() || !save())
        return;
    if (m_opening.stored)
        m_opening.stored();
    leave();
}
