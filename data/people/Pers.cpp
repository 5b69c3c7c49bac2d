/*
 * Keeps the person who uses the program, tells what a person may see and do, and loads persons
 * from the database. The current person exists twice, as a Pers and in the program's state:
 * SetCurrentPerson writes both, and CurrentPerson rebuilds its copy when the ids differ. LoadById
 * gathers a person and the lists belonging to it, and hands it over only once the lists of lines
 * and processes were answered.
 */
#include "data/people/Pers.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/people/PersonnelFields.h"

using namespace Qt::StringLiterals;

namespace {

Pers &currentPerson() {
    static sides::Copied<Pers> person;
    return *person;
}

} // namespace

const Pers &CurrentPerson() {
    // The program's state decides: it may have been reset.
    const PersonState &state = program().person;
    // Only the id is compared, so other changes for the same person should go through
    // SetCurrentPerson. Fields the state doesn't hold, such as the last name, have their defaults
    // after a rebuild.
    if (currentPerson().Id != state.Id) {
        Pers person;
        person.Id = state.Id;
        person.Name = state.Name;
        person.Roles = state.Roles;
        person.Lines = state.Lines;
        person.Processes = state.Processes;
        person.Lang = state.Lang;
        person.Tooltips = state.Tooltips;
        currentPerson() = person;
    }
    return currentPerson();
}

void SetCurrentPerson(const Pers &person) {
    currentPerson() = person;
    PersonState &state = program().person;
    state.Id = person.Id;
    state.Name = person.Name;
    state.Roles = person.Roles;
    state.Lines = person.Lines;
    state.Processes = person.Processes;
    state.Lang = person.Lang;
    state.Tooltips = person.Tooltips != 0;
}

// --- What a person is and may do

QString Pers::PublicName() const {
    const QString name = QString(Name + u' ' + LastName).trimmed();
    // Trimming removes the space left over when one of the names is missing; with neither, the id
    // is shown.
    return name.isEmpty() ? Id : name;
}

QStringList Pers::ProcessesArray() const {
    // Skipping empty parts makes an empty text an empty list, not a list with one empty entry.
    return Processes.split(u',', Qt::SkipEmptyParts);
}

QStringList Pers::AreasArray() const {
    return Lines.split(u',', Qt::SkipEmptyParts);
}

bool Pers::IsActive() const {
    // No expiry stamp means no end. A stamp equal to now has already expired.
    return Expire.isEmpty() || Expire > VarnekUtiCommon::GetNowStamp();
}

bool Pers::HasRole(int role) const {
    return VarnekUtiCommon::IsBitSet(Roles, role);
}

bool Pers::CanSeeAllResources() const {
    return Id.isEmpty() || Id_Proc.isEmpty() || HasRole(SuperAdministrator) || HasRole(Administrator);
}

// --- Any person

bool Pers::LoadById(const QString &id) {
    // Filled apart from this object, so that an early return leaves the object as it was.
    Pers found;
    // The database takes letters with accents for those without.
    if (!record::loadById(id, found) || found.Id.compare(id, Qt::CaseInsensitive) != 0)
        return false;
    found.ResetPass.clear();
    // An empty list narrows nothing: no answer must not pass for one.
    found.Lines = peli::LinesByPerson(found.Id).value(found.Id).join(u',');
    // Asked directly after each list, before the next query can replace the answer it tells about.
    if (!wasAnswered())
        return false;
    found.Processes = PeMa::Load(found.Id).join(u',');
    if (!wasAnswered())
        return false;
    found.Fields_Production = PersonnelFieldsProducts::LoadByPers(found.Id).join(u'|');
    found.Fields_Autocontrol = PersonnelFieldsAutoctrl::LoadByPers(found.Id).join(u'|');
    *this = found;
    return true;
}

void Pers::LoadRolesById(const QString &id, qint64 &roles) {
    const EdbRows rows({.table = u"Pers"_s, .fields = u"Roles"_s, .where = u"Id="_s + sqlText(id)});
    // An unknown id leaves the caller's roles unchanged.
    if (rows)
        roles = rows.bits("Roles");
}

QString Pers::LoadPersIdByProcess(const QString &machine) {
    const EdbRows rows(
        {.table = u"Pers"_s, .fields = u"Id"_s, .where = u"Id_Proc="_s + sqlText(machine), .limit = 1});
    return rows ? rows.text("Id") : QString();
}

QStringList Pers::LoadEmailById(const QStringList &ids) {
    const QStringList reachable =
        columnTexts({.table = u"Pers"_s,
                     .fields = u"Id"_s,
                     .where = u"Email01<>'' AND Id IN ("_s + sqlTextList(ids) + u')'});
    // Returns ids, not addresses. Filtering the given list keeps its sequence and repeats, which
    // the query's result wouldn't ensure.
    QStringList found = ids;
    found.removeIf([&](const QString &id) { return !reachable.contains(id); });
    return found;
}
