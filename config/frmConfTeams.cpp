/*
 * Edits teams together with their members. The members are stored as links between team and
 * person, but travel through the form as one comma text in the team's record. They are joined to
 * it on reading, collected from the list box when an entry is accepted, and written back as links
 * beside the team's own row. Persons missing from the list box are kept as members, and the
 * comparisons of members need them in the same order.
 */
#include "config/frmConfTeams.h"
#include "core/db/valuesByKey.h"
#include "core/ui/gridBars.h"
#include "data/area/links.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/Tepe.h"
#include "data/people/Tste.h"

using namespace Qt::StringLiterals;

namespace {

// The team is the first side of a link and the person the second; the calls below depend on that
// order.
const links::Table membership = links::tableOf<Tepe>();

} // namespace

frmConfTeams::frmConfTeams()
    : ConfigurationOf(u"frmConfTeams"_s,
                      {.record = "ETeam",
                       .columns = {"grtTeams",
                                   {{"4AL", &Team::Id},
                                    {"30AL", &Team::Desc},
                                    {"8AL", &Team::Id_Resp},
                                    {"50AL", &Crew::Members},
                                    {"5AL", &Team::Id_Shift}}},
                       .isBefore = [](const Crew &a, const Crew &b) { return a.Id < b.Id; }}) {
    using namespace layout;
    buildFrame({
        .title = u"Teams"_s,
        .helpPage = u"confteams.html"_s,
        .records = records("grtTeams", "grdTeams"),
        .entries = {row({field(label(lblTeam, "lblTeam"), text(txtId, "txtId")).width(112),
                         field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription"))}),
                    row({field(label(lblResponsible, "lblResponsible"),
                               combo(cmbResponsible, "cmbResponsible")),
                         field(label(lblShift, "lblShift"), combo(cmbShift, "cmbShift"))})},
        .beside =
            {field(label(lblMembers, "lblMembers"), layout::list(lstMembers, "lstMembers")).height(stretch)},
    });
    txtId->setMaxLength(3);
    txtDescription->setMaxLength(30);
    lstMembers->setMultiSelect(true);
    m_entries.text(txtId, &Team::Id, "Code", {.mandatory = true, .isId = true})
        .text(txtDescription, &Team::Desc, "lblDescKeyb", neededText)
        .item(cmbResponsible, &Team::Id_Resp)
        .code(cmbShift, &Team::Id_Shift);
    // Filling the list also changes the selection, and that mustn't count as a step of the user.
    connect(lstMembers, &ui::ListBox::changed, this, [this] {
        if (!m_isFilling)
            showNextStep();
    });
}

QList<ConfiguredTeam> frmConfTeams::readAll() {
    const QStringList persons = CurrentPerson().LoadId();
    lstMembers->clear();
    lstMembers->addItems(persons);
    cmbResponsible->clear();
    // The empty first item lets a team go without a responsible person; mayStore accepts it, as
    // its index isn't negative.
    cmbResponsible->addItem({});
    cmbResponsible->addItems(persons);
    cmbShift->clear();
    cmbShift->addItem({});
    for (const Shif &shift : record::load<Shif>({.table = u"Shif"_s, .orderBy = u"Id"_s}))
        cmbShift->addItem(shift.Id + u'-' + shift.Desc);
    // One query serves all teams. The order by person goes over into the joined text, which isSame
    // and update compare as it stands.
    const auto members = valuesByKey({.table = u"TePe"_s, .orderBy = u"Id_Pers"_s}, "Id_Team", "Id_Pers");
    // Without an answer all teams would seem to have no members, so none are returned at all.
    if (!wasAnswered())
        return {};
    QList<Crew> teams = ConfigurationOf::readAll();
    for (Crew &team : teams)
        team.Members = members.value(team.Id).join(u',');
    return teams;
}

bool frmConfTeams::isSame(const Crew &one, const Crew &other) const {
    return record::isSame<Team>(one, other) && one.Members == other.Members;
}

void frmConfTeams::entriesShown() {
    // The selection is read back from the list box instead of taken from the record. A member who
    // isn't in the list can't be selected, and comparing with the record would make the team look
    // edited at once.
    VarnekUti::SelectListItems(lstMembers, shown().Members);
    m_shownMembers = VarnekUti::GetListSelection(lstMembers);
}

bool frmConfTeams::isEdited() const {
    return ConfigurationOf::isEdited() || VarnekUti::GetListSelection(lstMembers) != m_shownMembers;
}

// Whoever answers for a team belongs to it. So do those whom this person doesn't see.
bool frmConfTeams::mayStore(Crew &typed, const Crew *former) const {
    takeInCapitals(typed);
    if (!checkCharacters(txtDescription, u"CodOrDescrition"_s))
        return false;
    // Refused only when nothing is chosen and no person is known. A responsible person who isn't
    // in the list has no index either, but still has a code and passes.
    if (cmbResponsible->listIndex() < 0 && typed.Id_Resp.isEmpty())
        return refuseMissing(cmbResponsible);
    QStringList members = links::ids(VarnekUti::GetListSelection(lstMembers));
    // Nobody could deselect a person who isn't listed. With former members A, B and C, a list of A
    // and B, and only A selected, the result is A and C.
    for (const QString &member : former ? links::ids(former->Members) : QStringList()) {
        if (lstMembers->indexOf(member) < 0)
            members << member;
    }
    if (!typed.Id_Resp.isEmpty() && !members.contains(typed.Id_Resp))
        members << typed.Id_Resp;
    // The same persons must give the same text, or an unchanged team would be stored again.
    members.sort();
    typed.Members = members.join(u',');
    return true;
}

QHash<QString, QStringList> frmConfTeams::needs(const Crew &team) const {
    return {{u"Pers"_s, links::ids(team.Members)}, {u"Shif"_s, {team.Id_Shift}}}; // with who answers for it
}

// Inspections that this team does.
QString frmConfTeams::usersOf(const Crew &team) const {
    const QStringList tasks =
        columnTexts({.table = u"CAut"_s, .fields = u"Id"_s, .where = u"Id_Team="_s + sqlText(team.Id)});
    // Only an answered query may show that no task uses the team.
    requireAnswer();
    return tasks.isEmpty() ? QString()
                           : VarnekLan::TranslateText(u"AutocontrolTask"_s) + u' ' + tasks.join(u',');
}

// --- Saving

bool frmConfTeams::insert(const Crew &added, QString *reason) {
    // The team's row comes first, then its links. For a new code the memberships aren't moved but
    // written from the record; only the rows of the three other tables move.
    return ConfigurationOf::insert(added, reason) &&
           links::add(membership, {added.Id}, links::ids(added.Members), reason) &&
           (!added.isRenamed() || (moveLinks(u"CAut"_s, u"Id_Team"_s, added, reason) &&
                                   moveLinks(u"TsTe"_s, u"Id_Team"_s, added, reason) &&
                                   moveLinks(u"TsTe_h"_s, u"Id_Team"_s, added, reason)));
}

bool frmConfTeams::update(const Change &change, QString *reason) {
    const auto &[former, now] = change;
    if (!edb().ExistsRecordById(tableName(), now.Id)) // somebody else has deleted it
        return insert(now, reason);
    // A change of members alone skips this, as the members aren't part of the team's own row.
    if (!record::isSame<Team>(former, now) &&
        !record::sendUpdate<Team>(now.Id, record::changedAssignments<Team>(former, now), reason))
        return false;
    if (former.Members == now.Members)
        return true;
    // The links are read anew and the difference between former and new members is applied to
    // them, so that members whom somebody else added meanwhile aren't simply replaced by this
    // form's list.
    const QStringList present = links::secondsOf(membership, now.Id);
    // An unanswered reading would look like a team without members, and the update would start
    // from that.
    requireAnswer();
    return links::update(membership, now.Id, links::withChanges(present, former.Members, now.Members),
                         present, reason);
}

bool frmConfTeams::remove(const Crew &gone, QString *reason) {
    // Those clocked in are clocked out while the team still exists, then the links go and the
    // team's row last. The first failure stops the rest.
    return Tste::ClockOutEverywhere(gone.Id) && links::removeFirst(membership, gone.Id, reason) &&
           ConfigurationOf::remove(gone, reason);
}
