// Who may log on, and who answers for a change.
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/CSHA256.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/SystemInfo.h"
#include "data/area/peli.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

bool Pers::IsPassword(const QString &typed, const QString &digest) {
    return !typed.isEmpty() && CSHA256::SHA256(typed) == digest;
}

namespace {

bool isInBoth(const QStringList &first, const QStringList &second) {
    return std::any_of(first.begin(), first.end(), [&](const QString &id) { return second.contains(id); });
}

// Who has left can neither validate nor read anything.
QStringList activeOf(const QStringList &ids) {
    QStringList active;
    if (ids.isEmpty())
        return active;
    for (const Pers &person : record::load<Pers>({.table = u"Pers"_s,
                              .fields = u"Id,Expire"_s,
                              .where = u"Id IN ("_s + sqlTextList(ids) + u')'})) {
        if (person.IsActive())
            active << person.Id;
    }
    return active;
}

QStringList personsWithLineRole(const QString &line, int role) {
    QStringList persons;
    for (const peli &relation : peli::LoadByLine(line)) {
        if (VarnekUtiCommon::IsBitSet(relation.Roles, role))
            persons << relation.Id_Pers;
    }
    return persons;
}

QStringList responsibleOf(const QString &table, const QString &id, const QString &column) {
    if (id.isEmpty())
        return {};
    return VarnecPDB::LookupFieldValue(table, u"Id="_s + id, column).split(u',', Qt::SkipEmptyParts);
}

} // namespace

// --- Log-on

QString Pers::SSOLogin() {
    const QString account = systemInfo().GetCurrentUserSid();
    if (account.isEmpty())
        return {};
    const QString digest = CSHA256::SHA256(account);
    // Who has no role has no access, as with a password.
    for (const Pers &person : record::load<Pers>({.table = u"Pers"_s,
                              .fields = u"Id,Roles,Expire,SSO"_s,
                              .where = u"SSO="_s + sqlText(digest)})) {
        if (person.SSO == digest && person.Roles != 0 && person.IsActive())
            return person.Id;
    }
    return {};
}

QList<Pers::Candidate> Pers::LoadByLines(const QStringList &lines, bool addSuperAdmins) {
    const auto linesByPerson = peli::LinesByPerson();
    QList<Candidate> candidates;
    for (const Pers &person :
         record::load<Pers>({.table = u"Pers"_s, .fields = u"Id,Roles,Pass,Code,Expire"_s})) {
        const bool works = person.HasRole(IdentifiesAtTerminals) && person.IsActive() &&
                           isInBoth(linesByPerson.value(person.Id), lines);
        if (works || (addSuperAdmins && person.HasRole(SuperAdministrator)))
            candidates.append({person.Id, person.Code, person.Pass});
    }
    return candidates;
}

QList<Pers::Candidate> Pers::LoadIdPass() {
    QList<Candidate> candidates;
    for (const Pers &person :
         record::load<Pers>({.table = u"Pers"_s, .fields = u"Id,Roles,Pass,Code,Expire"_s})) {
        if (person.HasRole(IdentifiesAtTerminals) && person.IsActive())
            candidates.append({person.Id, person.Code, person.Pass});
    }
    return candidates;
}

// --- Duties

bool Pers::CheckIfUserMustBeIn(const QString &machine, const QString &person, qint64 roles) {
    if (VarnekUtiCommon::IsBitSet(roles, Supervisor) || program().options->ForceInOut == 0)
        return false;
    return !Tspe().ProcessActPersons(machine, modMain::PresentStamp(machine)).split(u',').contains(person);
}

QString Pers::SPCGetResp() const {
    return activeOf(LoadId_ByRole(SpcResponsible)).value(0);
}

bool Pers::ResponsibleValidated(const QString &modifier, QStringList &candidates) {
    candidates.removeAll(modifier);
    return !candidates.isEmpty();
}

bool Pers::ResponsiblesActive(const QString &machine, const QString &line, const QString &modifier, int role,
                              QStringList &persons) {
    const auto settle = [&](const QStringList &candidates) {
        persons = activeOf(candidates);
        return ResponsibleValidated(modifier, persons);
    };
    if (!machine.isEmpty() && (settle(Pers().CheckUserProcessRelation(machine)) ||
                               settle(responsibleOf(u"Mach"_s, machine, u"Resps"_s))))
        return true;
    if (!line.isEmpty() && settle(personsWithLineRole(line, role)))
        return true;
    const QString team = Tste::MachineActTeam(machine, modMain::PresentStamp(machine));
    return settle(responsibleOf(u"Team"_s, team, u"Id_Resp"_s)) ||
           settle(responsibleOf(u"Shif"_s, Shif::PresentPeriod(machine).shift, u"Id_Resp"_s));
}
