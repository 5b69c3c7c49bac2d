/*
 * Lists the areas of a plant and edits them, each holding either machines or other areas. What an
 * area holds is kept in tables of its own, so readAll puts it together with the records and writes
 * it as a sorted list of ids. The tick chkeType decides which kind an area is, and showKind shows
 * the entries that go with it. The targets stand beside the bound entries, which is why showing a
 * record and asking for changes each deal with them separately. The picture of an area is edited
 * in frmConfGraphLines, which is opened once the changes here are saved.
 */
#include "config/frmConfLines.h"
#include "config/frmConfGraphLines.h"
#include "core/common/Pieces.h"
#include "core/common/capitals.h"
#include "core/db/valuesByKey.h"
#include "core/ui/gridBars.h"
#include "data/area/LineSet.h"
#include "data/area/links.h"
#include "data/people/Pers.h"
#include "data/people/session.h"

using namespace Qt::StringLiterals;

namespace {

// Gives one spelling for one set: "M3,M1,M3" becomes "M1,M3". isSame compares these lists as text,
// and another order would pass for a change.
QString inOrder(const QString &ids) {
    QStringList list = links::ids(ids);
    Pieces::StrPiecesOrderAndUnique(list);
    return list.join(u',');
}

} // namespace

// Most columns take a member as it is; the third is worked out from the kind of area. Sorting
// compares the ids character by character, so "L10" stands before "L9". describe must run first,
// because it makes the controls that the other two bind and connect.
frmConfLines::frmConfLines()
    : ConfigurationOf(
          u"frmConfLines"_s,
          {.record = "ALines",
           .columns = {"grtLines",
                       {{"15AL", &Line::Id},
                        {"30AL", &Line::Desc},
                        {"1AL", [](const Area &area) { return area.holdsAreas() ? u"1"_s : u"0"_s; },
                         &asTick},
                        {"25AL", &Line::Elements},
                        {"40AL", &Line::Alg},
                        {"0NL", &Line::Y0},
                        {"0NL", &Line::G0},
                        {"0NL", &Line::y1},
                        {"0NL", &Line::G1},
                        {"0NL", &Line::y2},
                        {"0NL", &Line::G2},
                        {"0NL", &Line::Y3},
                        {"0NL", &Line::G3},
                        {"4NL", &Line::Y4},
                        {"4NL", &Line::G4},
                        {"4NL", &Line::Y5},
                        {"4NL", &Line::G5},
                        {"4NL", &Line::Y6},
                        {"4NL", &Line::G6},
                        {"0NL", &Line::Y7},
                        {"0NL", &Line::G7},
                        {"40AL", &Line::Img},
                        {"6NL", &Line::ImgWidth},
                        {"6NL", &Line::ImgHeight},
                        {"0AL", &Line::WBS},
                        {"0AL", &Line::DriverIP},
                        {"1AL", &Line::Scheduled, &asTick},
                        {"1AL", &Line::Archived, &asTick},
                        {"10AL", &Line::Represent}}},
           .isBefore = [](const Area &a, const Area &b) { return a.Id < b.Id; },
           .used = "TheLine"}) {
    describe();
    bindEntries();
    connectEntries();
}

// The entries for areas and for machines lie in the same place as layers. showKind has to hide one
// of them, or they would cover each other.
void frmConfLines::describe() {
    using namespace layout;
    buildFrame({
        .title = u"Areas"_s,
        .helpPage = u"conflines.html"_s,
        .records = records("mshLines"),
        .entries = {row({field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(176),
                         field(label(lblDescription, "lblDescription").key(u"lblDesc"_s),
                               text(txtDescription, "txtDescription")),
                         unlabelled(check(chkeType, "chkeType")).width(112),
                         unlabelled(check(chkScheduled, "chkScheduled")).width(152),
                         unlabelled(check(chkArchived, "chkArchived")).width(152)}),
                    row({layers({field(label(lblLines, "lblLines"), text(txtLines, "txtLines")),
                                 field(label(lblMachines, "lblMachines"), text(txtMachines, "txtMachines"))}),
                         field(label(lblRepresent, "lblRepresent"), combo(cmbRepresent, "cmbRepresent"))
                             .width(208)}),
                    field(label(lblAlg, "lblAlg"), text(txtAlgorithm, "txtAlgorithm")),
                    row({m_targets.figure(TargetBoxes::OEE), m_targets.figure(TargetBoxes::OperativeOEE),
                         m_targets.figure(TargetBoxes::OCE)})},
        .others = {more(cmdGraphLines, "cmdGraphLines", IC_Plant, 152)},
    });
}

// What an area holds may be longer than what people type: those boxes cut nothing.
void frmConfLines::bindEntries() {
    txtId->setMaxLength(20);
    txtDescription->setMaxLength(341);
    // Areas and Machines have a box and a member each. Switching the kind to and fro therefore
    // leaves what was typed in the hidden box.
    m_entries.text(txtId, &Area::Id, "LineCode", {.mandatory = true, .isId = true})
        .text(txtDescription, &Area::Desc, "lblDescKeyb", neededText)
        .check(chkeType, &Area::eType)
        .check(chkScheduled, &Area::Scheduled)
        .check(chkArchived, &Area::Archived)
        .text(txtLines, &Area::Areas, "AreaLines")
        .text(txtMachines, &Area::Machines, "AreaMachines")
        .item(cmbRepresent, &Area::Represent)
        .text(txtAlgorithm, &Area::Alg, "lblAlg");
}

void frmConfLines::connectEntries() {
    connect(chkeType, &ui::Widget::clicked, this, &frmConfLines::showKind);
    connect(txtLines, &ui::Widget::lostFocus, this,
            [this] { txtLines->setText(inOrder(inCapitals(txtLines->text()))); });
    connect(txtMachines, &ui::Widget::lostFocus, this, [this] {
        txtMachines->setText(inOrder(inCapitals(txtMachines->text())));
        // The choice of representative comes from the machines in the box, so it is filled again
        // whenever they may have changed. The present one is handed over to be chosen again.
        fillRepresentatives(cmbRepresent->text());
    });
    connect(cmdGraphLines, &TarskButton::clicked, this, &frmConfLines::openLayout);
    m_targets.connectTo(this, [this] { showNextStep(); });
}

// --- Opening

// With all that stands in them: what is saved replaces it, also what this person doesn't see elsewhere.
QList<ConfiguredLine> frmConfLines::readAll() {
    const ScopedValue filling(m_isFilling, true);
    // newRecord takes its kind and ticks from these boxes. After reading, a new area therefore
    // starts as one of machines, neither scheduled nor archived.
    for (ui::CheckBox *kind : {chkeType, chkScheduled, chkArchived})
        kind->setValue(ui::CheckClear);
    m_targets.set({});
    const auto areas = valuesByKey({.table = u"LiLi"_s}, "Id_Line1", "Id_Line2");
    // An unanswered query looks like one without rows. Going on would show areas that hold
    // nothing, and saving one would make that true.
    if (!wasAnswered())
        return {};
    QHash<QString, QStringList> machines;
    QHash<QString, QString> representatives;
    for (EdbRows rows({.table = u"LiMa"_s}); rows; rows.next()) {
        machines[rows.text("Id_Line")] << rows.text("Id_Mach");
        // A machine belongs to the representatives by a mark in its own row. Should several rows
        // of an area have it, the last one read counts.
        if (rows.integer("IsRepresent") != 0)
            representatives[rows.text("Id_Line")] = rows.text("Id_Mach");
    }
    if (!wasAnswered())
        return {};
    const EdbQuery all{.table = u"Line"_s, .fields = u"z9line.*"_s};
    const bool seesAll = CurrentPerson().HasRole(Pers::SuperAdministrator);
    // The limit to a person's areas is set on this query alone. LiLi and LiMa are read whole, so
    // the members of a visible area are complete.
    QList<Area> list = record::load<Area>(seesAll ? all : LineSet::OfPerson(all, program().person.Id));
    for (Area &area : list) {
        // A reference to the member that fits the kind; the other one isn't filled. Elements gets
        // the same list for the column that serves both kinds.
        QString &members = area.holdsAreas() ? area.Areas : area.Machines;
        members = inOrder((area.holdsAreas() ? areas : machines).value(area.Id).join(u','));
        area.Elements = members;
        if (!area.holdsAreas())
            area.Represent = representatives.value(area.Id);
    }
    return list;
}

// --- One area

// It goes on as the one before: a plant has many of a kind.
ConfiguredLine frmConfLines::newRecord() const {
    Area area;
    // Read from the boxes as they stand on the screen, saved or not. Id and description are left
    // for the person to fill in.
    area.eType = chkeType->value() != ui::CheckClear ? Line::OfAreas : Line::OfMachines;
    area.Scheduled = chkScheduled->value() != ui::CheckClear;
    area.Archived = chkArchived->value() != ui::CheckClear;
    return area;
}

bool frmConfLines::isSame(const Area &one, const Area &other) const {
    // Members and representative come from LiLi and LiMa and are no part of the Line record, so
    // they are compared here in addition.
    return record::isSame<Line>(one, other) && one.Elements == other.Elements &&
           one.Represent == other.Represent;
}

void frmConfLines::entriesShown() {
    // Without a shown row the targets stay as they were last set.
    if (m_shownRow >= 0)
        m_targets.set(shown());
    // Needs the machines of this record in txtMachines already, since the list is made from that
    // box.
    fillRepresentatives(shown().Represent);
    m_targets.show();
    showKind();
}

bool frmConfLines::isEdited() const {
    // The targets aren't among the bound entries, so a change in them has to be asked for
    // separately.
    return ConfigurationOf::isEdited() || (m_shownRow >= 0 && m_targets.differFrom(shown()));
}

void frmConfLines::showKind() const {
    const bool holdsAreas = chkeType->value() != ui::CheckClear;
    for (ui::Widget *entry : std::initializer_list<ui::Widget *>{lblLines, txtLines})
        entry->setVisible(holdsAreas);
    for (ui::Widget *entry :
         std::initializer_list<ui::Widget *>{lblMachines, txtMachines, lblRepresent, cmbRepresent})
        entry->setVisible(!holdsAreas);
    // A picture shows machines, so an area of areas has none to edit. This follows the tick at
    // once, even before it is saved.
    cmdGraphLines->setEnabled(!holdsAreas);
}

void frmConfLines::fillRepresentatives(const QString &chosen) const {
    cmbRepresent->clear();
    // The blank entry stands for no representative.
    cmbRepresent->addItem({});
    cmbRepresent->addItems(links::ids(txtMachines->text()));
    VarnekUti::SelectListItem(chosen, cmbRepresent, true);
}

void frmConfLines::openLayout() {
    // Asked again although the button may be enabled: that goes by the tick on the screen, this by
    // the chosen record.
    if (!chosen() || chosen()->holdsAreas()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    // Copied because saving may read the records again, and because the callback needs the id
    // after this method has ended.
    const QString id = chosen()->Id;
    // The layout reads the area from the database, so open entries are settled and changes saved
    // before it opens; if either fails, it stays closed. Once the picture is stored, the list is
    // read again and the same area is looked up by its id.
    if (mayDropEntries() && (!hasChanges() || save()))
        the<frmConfGraphLines>().ShowIt(this, {.ids = {id}, .stored = [this, id] {
                                                   readAgain([&](const Area &one) { return one.Id == id; });
                                               }});
}
