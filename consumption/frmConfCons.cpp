/*
 * Edits the consumption limits of one owner, which is a product, a person, a machine or one of two
 * finer kinds. ShowIt stores the owner first, since the table, the lists and the visible fields
 * depend on it. readAll fills the lists and splits each record's Id into type, day and time;
 * mayStore checks what was typed and joins these parts into an Id again. The Id has the form
 * owner-type-stamp, so a changed start or type means another key.
 */
#include "consumption/frmConfCons.h"
#include "app/frmCalendar.h"
#include "config/mayStartLater.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/ui/gridBars.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/machine/Devi.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

// Places in the constructor's list of columns, counted from 0: the unit is the seventh there.
// Whoever inserts or moves a column must adapt these numbers, or columnsLaidOut hides the wrong
// ones.
enum Column { UnitColumn = 6, PeriodColumn, DailyColumn, UseColumn };
// Gives the texts IO_000 to IO_006. The key has room for one digit only, so it serves up to 9.
constexpr int uses = 7;

QString useText(int use) {
    return VarnekLan::TranslateText(u"IO_00%1"_s.arg(use));
}

} // namespace

frmConfCons::frmConfCons()
    : ConfigurationOf(
          u"frmConfCons"_s,
          {.record = "EConsumption",
           .columns = {"grtConsRelations",
                       {{"6AL", &Relation::type},
                        {"6AR", &Relation::ConsMin},
                        {"6AR", &Relation::ConsMax},
                        {"12AL",
                         [](const Relation &relation) {
                             // The start is taken from the stamp in the Id, not from the fields
                             // day and time.
                             const QDateTime since =
                                 VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(relation.Id));
                             return localform::shortDate(since) + u' ' + localform::shortTime(since);
                         }},
                        {"5AR", &Relation::CostMin},
                        {"5AR", &Relation::Co2},
                        {"5AL", &Relation::Id_Unit},
                        {"5AR", &Relation::Seconds},
                        {"5AL", &Relation::Daily, &asTick},
                        {"8AL", [](const Relation &relation) { return useText(relation.IO); }}}}}) {
    // Has to come first: it creates the controls, and until then the pointers used below are null.
    describe();
    constexpr double most = 1e9;
    // A limit must be entered, even if it is 0, while cost and CO2 may stay empty. Both rules
    // allow 0 to 1e9.
    const EntryRule amount{.mandatory = true, .min = 0, .max = most};
    const EntryRule optional{.min = 0, .max = most};
    m_entries.item(cmbConsumptions, &Relation::type)
        .number(txtConsMin, &Relation::ConsMin, "lblConsMin", amount)
        .number(txtConsMax, &Relation::ConsMax, "lblConsMax", amount)
        .date(txtDateFrom, &Relation::day, "ValidFrom", {.mandatory = true})
        .time(txtTimeFrom, &Relation::time, "FromHour")
        .number(txtSeconds, &Relation::Seconds, "ReferencePeriod", amount)
        .item(cmbTimeUnits, &Relation::Id_Unit)
        .choice(cmbIO, &Relation::IO)
        .check(chkDaily, &Relation::Daily)
        .number(txtCostMin, &Relation::CostMin, "lblCost", optional)
        .number(txtCO2Q, &Relation::Co2, "CO2", optional);
    // The unit labels are put together from these two choices, so a click on either list renews
    // them.
    for (ui::ComboBox *list : {cmbConsumptions, cmbTimeUnits})
        connect(list, &ui::Widget::clicked, this, &frmConfCons::showUnits);
    // A touch terminal's keypad has a calendar of its own.
    connect(txtDateFrom, &ui::Widget::mouseReleased, this, [this] {
        if (CurrentDevice().NoKeyb != 1)
            modGUI_Uti::PickDateForControl(txtDateFrom, frmCalendar::NoTime, true);
    });
}

void frmConfCons::describe() {
    using namespace layout;
    const auto measured = [](Item entry, Item unit, double width = 64) {
        return row({std::move(entry), unit.key({}).width(width).height(44)}).spacing(6);
    };
    buildFrame({
        .title = u"ViewConsRalations"_s,
        .helpPage = u"ConfTheorCons.html"_s,
        .owner = {column({label(lblOwner, "lblOwner").key({}),
                          label(lblOwnerId, "lblOwnerId", 26).key({}).letters(15, QFont::DemiBold)})
                      .spacing(2)},
        .records = records("grtCons", "grdCons"),
        .entries =
            {row({
                 field(label(lblCons, "lblCons"), combo(cmbConsumptions, "cmbConsumptions")).width(192),
                 field(label(lblConsMin, "lblConsMin"),
                       measured(text(txtConsMin, "txtConsMin"), label(lblUnit, "lblUnit"))),
                 field(label(lblConsMax, "lblConsMax"),
                       measured(text(txtConsMax, "txtConsMax"), label(lblUnit2, "lblUnit2"))),
                 field(label(lblValidFrom, "lblValidFrom").key(u"ValidFrom"_s),
                       row({text(txtDateFrom, "txtDateFrom"), text(txtTimeFrom, "txtTimeFrom", 80)}))
                     .width(216),
             }),
             row({
                 field(label(lblSeconds, "lblSeconds").key(u"ReferencePeriod"_s),
                       text(txtSeconds, "txtSeconds"))
                     .width(192),
                 field(label(lblTimeUnit, "lblTimeUnit"), combo(cmbTimeUnits, "cmbTimeUnits")).width(160),
                 layers({
                     field(label(lblIO, "lblIO").hidden(), combo(cmbIO, "cmbIO").hidden()),
                     unlabelled(check(chkDaily, "chkDaily")),
                 }),
             }),
             row({
                 field(label(lblCost, "lblCost"), measured(text(txtCostMin, "txtCostMin"),
                                                           label(lblCurrencyUnit, "lblCurrencyUnit"), 104)),
                 field(label(lblCO2, "lblCO2").key(u"CO2"_s),
                       measured(text(txtCO2Q, "txtCO2Q"), label(lblCO2unit, "lblCO2unit"), 104)),
             })},
    });
}

// --- Opening

void frmConfCons::ShowIt(ui::Form *returnTo, const ConsumptionOwner &owner) {
    // Set before anything else, because isProduct below and overrides such as tableName read it.
    // For the same reason the form of the base class is shown last.
    m_owner = owner;
    lblOwner->setCaption(owner.kindName());
    lblOwnerId->setCaption(owner.id);
    // A product's limits hold for a piece, so a period and its unit have no meaning there.
    for (ui::Widget *time :
         std::initializer_list<ui::Widget *>{lblSeconds, txtSeconds, lblTimeUnit, cmbTimeUnits})
        time->setEnabled(!isProduct());
    // The tick and the list of uses share one place in the frame, so just one of them may be
    // visible: the list for a product, the tick for all others.
    chkDaily->setVisible(!isProduct());
    lblIO->setVisible(isProduct());
    cmbIO->setVisible(isProduct());
    ConfigurationOf::ShowIt(returnTo);
}

QList<ConfiguredRelation> frmConfCons::readAll() {
    {
        // The flag covers the filling of the lists alone; the inner block ends it before the
        // records are loaded.
        const ScopedValue filling(m_isFilling, true);
        fillLists();
    }
    if (!wasAnswered())
        return {};
    QList<Relation> relations;
    // The search by the beginning of the key finds too much: for owner M1 it also brings the
    // records of an owner M1-2, as both begin with "M1-".
    for (Relation &relation :
         record::load<Relation>({.table = tableName(), .where = keyBegins(m_owner.id + u'-')})) {
        const QString since = VarnekUtiCommon::StampOf(relation.Id);
        relation.tableCode = tableName();
        // The parts are counted from the end, because the owner's id may contain dashes itself.
        // M1-EL-yyyymmdd063000 gives type EL and time 0630.
        relation.type = relation.Id.section(u'-', -2, -2);
        relation.day = since.left(8);
        relation.time = since.mid(8, 4);
        // The Id is built again from its parts and compared. M1-2-EL-yyyymmdd063000 would become
        // M1-EL-yyyymmdd063000 for owner M1, so that record is left out.
        if (relation.Id == u"%1-%2-%3"_s.arg(m_owner.id, relation.type, since)) // else of a longer key
            relations << relation;
    }
    return relations;
}

void frmConfCons::fillLists() {
    // Loaded in full for each kind of owner, since typeOf searches here even when the combo box
    // offers fewer types.
    m_types = record::load<ConsType>({.table = u"CoTy"_s});
    QStringList types;
    // Relies on the order of ConsumptionOwner::Kind: Product, Person and Machine come first and
    // are offered all types. A new kind has to be put on the right side of Machine.
    if (m_owner.kind <= ConsumptionOwner::Machine) {
        for (const ConsType &type : std::as_const(m_types))
            types << type.Id;
    } else { // what the machine consumes at all
        // The part of the id before the first dash names the machine: M1-7 looks for relations in
        // CoMp that begin with "M1-".
        types = ConsTypeSet::RelatedTo({{u"CoMp"_s, m_owner.id.section(u'-', 0, 0) + u'-'}});
    }
    const auto fill = [](ui::ComboBox *list, const QStringList &items) {
        list->clear();
        list->addItems(items);
    };
    fill(cmbConsumptions, types);
    fill(cmbTimeUnits,
         isProduct() ? QStringList()
                     : columnTexts({.table = u"Unit"_s, .fields = u"Id"_s, .orderBy = u"z9unit.Order"_s}));
    QStringList texts;
    // Filled in ascending order, so that the row in the list equals the number of the use.
    for (int use = 0; use < uses; ++use)
        texts << useText(use);
    fill(cmbIO, texts);
}

void frmConfCons::columnsLaidOut() {
    const QList<int> hidden =
        isProduct() ? QList<int>{UnitColumn, PeriodColumn, DailyColumn} : QList<int>{UseColumn};
    // The titles are a grid of their own, so a column must get width 0 in both or the two no
    // longer line up.
    for (const int column : hidden) {
        m_list->setColWidth(column, 0);
        m_titles->setColWidth(column, 0);
    }
}

ConfiguredRelation frmConfCons::newRecord() const {
    constexpr float hour = 3600;
    Relation relation;
    relation.tableCode = tableName();
    // A new relation is proposed from the start of the current day. Its period is one hour, or 0
    // for a product, which has none.
    relation.day = VarnekUtiCommon::DateToDayStamp(Regional::SafeNow());
    relation.time = u"0000"_s;
    relation.Seconds = isProduct() ? 0 : hour;
    return relation;
}

// --- One relation

ConsType frmConfCons::typeOf(const QString &id) const {
    // An id that is not found, such as the empty text before a choice, gives a default ConsType
    // instead of an error.
    const auto found = std::ranges::find(m_types, id, &ConsType::Id);
    return found == m_types.end() ? ConsType() : *found;
}

// A cost type is money already.
void frmConfCons::showUnits() {
    const ConsType type = typeOf(cmbConsumptions->text());
    const bool isCost = type.Cost != 0;
    const QString per = isProduct() ? VarnekLan::TranslateText(u"UnitAbbrev"_s) : cmbTimeUnits->text();
    // Joins an amount and what it is counted for: kg and h give kg/h. Where one of them is empty
    // or both are equal, the amount stands alone.
    const auto of = [](const QString &amount, const QString &one) {
        return amount.isEmpty() || one.isEmpty() || amount == one ? amount : amount + u'/' + one;
    };
    for (ui::Label *unit : {lblUnit, lblUnit2})
        unit->setCaption(of(type.Id_Unit, per));
    // The price belongs to the unit of the type and not to the time: a type in kWh shows
    // currency/kWh.
    lblCurrencyUnit->setCaption(of(type.Id_Curr, type.Id_Unit));
    // Without a type there is no unit. A cost type has no quantity to relate CO2 to, so its CO2 is
    // shown per piece or time.
    lblCO2unit->setCaption(type.Id.isEmpty()
                               ? QString()
                               : of(VarnekLan::TranslateText(u"lblCO2Unit"_s), isCost ? per : type.Id_Unit));
    for (ui::Widget *cost : std::initializer_list<ui::Widget *>{lblCost, txtCostMin, lblCurrencyUnit})
        cost->setVisible(!isCost);
}

bool frmConfCons::mayStore(Relation &typed, const Relation *former) const {
    if (typed.type.isEmpty())
        return refuseMissing(cmbConsumptions);
    if (!isProduct() && typed.Id_Unit.isEmpty()) // it would never count
        return refuseMissing(cmbTimeUnits);
    // Equal limits are allowed; only a maximum below the minimum is refused.
    if (typed.ConsMax < typed.ConsMin)
        return refuse(txtConsMax, u"lblConsMax"_s,
                      VarnekLan::TranslateText(u"NumberGreatherThan"_s) + u' ' + txtConsMin->text());
    typed.tableCode = tableName();
    // The amount is money already, so a factor of 1 keeps it unchanged. The field is hidden for
    // these types, and the user could not enter it.
    if (typeOf(typed.type).Cost != 0)
        typed.CostMin = 1;
    // Day and time get their fixed lengths of 8 and 4 characters before they are compared and put
    // into the Id. An empty time means midnight.
    typed.day = typed.day.left(8);
    if (typed.time.isEmpty())
        typed.time = u"0000"_s;
    // If only amounts have changed, the Id stays, including its seconds. Otherwise a new one is
    // built with seconds 00: M1, EL and 0630 give M1-EL-yyyymmdd063000.
    const bool isSameVersion =
        former && typed.type == former->type && typed.day == former->day && typed.time == former->time;
    if (!isSameVersion)
        typed.Id = u"%1-%2-%3%4"_s.arg(m_owner.id, typed.type, typed.day, typed.time) + u"00"_s;
    // A new relation may be stored at once. One that is stored already has its old and new start
    // compared by mayStartLater, which has the last word.
    return !former || !isStored(*former) ||
           mayStartLater(VarnekUtiCommon::StampOf(former->Id), VarnekUtiCommon::StampOf(typed.Id));
}
