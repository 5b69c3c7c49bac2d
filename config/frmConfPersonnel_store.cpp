// Saving persons with all that belongs to them: where they work, the fields that they see, their accounts.
#include "comm/VarnekCom.h"
#include "comm/user.h"
#include "config/frmConfPersonnel.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/CSHA256.h"
#include "data/area/PeMa.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/belongings.h"
#include "data/people/PersonnelFields.h"
#include "data/people/logOn.h"
#include "data/people/session.h"
#include "platform/http.h"

using namespace Qt::StringLiterals;

namespace {

// Only what was changed here: others may have changed the rest meanwhile.
template <typename Link>
bool changeLinks(const QString &person, const QString &before, const QString &now, QString *reason,
                 QChar separator = u',') {
    const auto ids = [&](const QString &list) { return list.split(separator, Qt::SkipEmptyParts); };
    return links::change(links::tableOf<Link>(), person, ids(before), ids(now), reason);
}

// A badge logs its owner on.
bool isBadgeFree(const Pers &person, QString *reason) {
    if (person.Code.isEmpty())
        return true;
    const EdbRows others({.table = u"Pers"_s,
                          .fields = u"Id"_s,
                          .where = u"Code="_s + sqlText(person.Code) + u" AND Id<>"_s + sqlText(person.Id),
                          .limit = 1});
    requireAnswer();
    if (others && reason)
        *reason =
            VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"lblCode"_s) + u' ' + person.Code);
    return !others;
}

// Who changes persons at the same time waits: two administrators could remove each other.
QHash<QString, qint64> lockRoles() {
    QHash<QString, qint64> roles;
    const auto rows = edb().query(u"SELECT Id,Roles FROM z9pers FOR UPDATE"_s, {});
    requireAnswer();
    for (int row = 0; rows && row < rows->rowCount(); ++row)
        roles.insert(rows->text(row, 0).toUpper(), rows->text(row, 1).toLongLong());
    return roles;
}

// Those that were given or taken here, among those that the person has now.
qint64 rolesNow(qint64 known, qint64 wanted, qint64 present) {
    const qint64 changed = known ^ wanted;
    return (present & ~changed) | (wanted & changed);
}

bool hasAdministrator() {
    const auto rows =
        edb().query(u"SELECT Id FROM z9pers WHERE (Roles & %1)<>0 AND Pass<>'' AND (Expire='' OR Expire>%2)"_s
                        .arg(qint64(1) << Pers::Administrator)
                        .arg(sqlText(VarnekUtiCommon::GetNowStamp())),
                    {});
    requireAnswer();
    return rows && rows->rowCount() > 0;
}

} // namespace

bool frmConfPersonnel::storeRecords(QString &reason) {
    const Changes changes = this->changes();
    if (!createTicketingUsers(changes.added, reason) || !ConfigurationOf::storeRecords(reason))
        return false;
    spreadPasswords(changes);
    renewSession();
    return true;
}

// Others may have changed roles since the list was read, or deleted somebody, who then comes back as a whole.
bool frmConfPersonnel::store(const Changes &wanted, QString &reason) {
    const QHash<QString, qint64> roles = lockRoles();
    const auto isProtected = [&](const Person &person) {
        return !CurrentPerson().HasRole(Pers::SuperAdministrator) && !isOwn(person) &&
               VarnekUtiCommon::IsBitSet(roles.value(person.Id.toUpper()), Pers::SuperAdministrator);
    };
    Changes changes{.removed = wanted.removed, .added = wanted.added, .changed = {}};
    bool isAllowed = std::ranges::none_of(changes.removed, isProtected);
    for (Change change : wanted.changed) {
        const auto present = roles.constFind(change.now.Id.toUpper());
        if (present == roles.constEnd()) {
            changes.added << change.now;
            continue;
        }
        isAllowed &= !isProtected(change.former) || logsOnAlike(change.former, change.now);
        change.now.Roles = rolesNow(change.former.Roles, change.now.Roles, *present);
        change.former.Roles = *present;
        changes.changed << change;
    }
    for (Person &added : changes.added) {
        const Person *former = added.isRenamed() ? formerOf(added) : nullptr;
        if (former && former->Roles != added.Roles)
            added.Roles = rolesNow(former->Roles, added.Roles, roles.value(former->Id.toUpper()));
    }
    if (!isAllowed) {
        reason = VarnekLan::TranslateText(u"OnlySuperAdmin"_s);
        return false;
    }
    return ConfigurationOf::store(changes, reason) && checkLogins(changes, reason) &&
           updateDirectory(changes, reason);
}

// Everybody has a badge of their own, and an administrator remains.
bool frmConfPersonnel::checkLogins(const Changes &changes, QString &reason) {
    const auto hasFreeBadge = [&](const Person &person) { return isBadgeFree(person, &reason); };
    const bool haveFreeBadges = std::ranges::all_of(changes.added, hasFreeBadge) &&
                                std::ranges::all_of(changes.changed, [&](const Change &change) {
                                    return change.former.Code == change.now.Code || hasFreeBadge(change.now);
                                });
    const auto wasAdministrator = [](const Person &person) { return person.IsAdmin(); };
    const bool concernsAdministrators =
        std::ranges::any_of(changes.removed, wasAdministrator) ||
        std::ranges::any_of(changes.changed, wasAdministrator, &Change::former);
    if (!haveFreeBadges || !concernsAdministrators || hasAdministrator())
        return haveFreeBadges;
    reason = VarnekLan::TranslateText(u"LastAdministrator"_s);
    return false;
}

bool frmConfPersonnel::remove(const Person &gone, QString *reason) {
    return Pers::Delete(gone.Id, reason);
}

bool frmConfPersonnel::insert(const Person &added, QString *reason) {
    if (!added.isRenamed())
        return added.Insert(added.Lines, added.Processes, {}, false, reason) &&
               changeLinks<PersonnelFieldsProducts>(added.Id, {}, added.Fields_Production, reason, u'|');
    return record::sendNew<Pers>(added, reason) &&
           belongings::move(belongings::Of::Person, added.storedId, added.Id, reason) &&
           updateLinks({*formerOf(added), added}, reason);
}

bool frmConfPersonnel::updateLinks(const Change &change, QString *reason) const {
    const Person &former = change.former;
    const Person &now = change.now;
    return changeLinks<peli>(now.Id, former.Lines, now.Lines, reason) &&
           changeLinks<PeMa>(now.Id, former.Processes, now.Processes, reason) &&
           changeLinks<PersonnelFieldsProducts>(now.Id, former.Fields_Production, now.Fields_Production,
                                                reason, u'|');
}

bool frmConfPersonnel::update(const Change &change, QString *reason) {
    const Person &now = change.now;
    const bool hasSameColumns = record::isSame<Pers>(change.former, now);
    if (!hasSameColumns &&
        !record::sendUpdate<Pers>(now.Id, record::changedAssignments<Pers>(change.former, now), reason))
        return false;
    // The central station keeps accounts of administrators only.
    return updateLinks(change, reason) &&
           (now.IsAdmin() || VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                                                    u"[A3]|"_s + now.Id, {}, reason));
}

// --- Accounts elsewhere

// The ticketing service, where the plant has one. Nothing is stored yet.
bool frmConfPersonnel::createTicketingUsers(const QList<Person> &added, QString &reason) {
    const QString service = VarnecPDB::PdbGetValue(u"Opti"_s, u"TicketingUrl"_s);
    for (const Person &person : added) {
        const QString account = person.Id + u'/' + person.account;
        const bool isRenamed = !person.storedId.isEmpty();
        if (service.isEmpty() || person.account.isEmpty() || isRenamed || m_ticketing.contains(account))
            continue;
        const QString name =
            person.Name.isEmpty() ? person.Id : QString(person.Name + u' ' + person.LastName).trimmed();
        const http::Reply reply = http::Client().send(
            {.method = "POST",
             .address = service + u"/userCreate.php?user="_s + http::encoded(person.Id) + u"&name="_s +
                        http::encoded(name) + u"&email="_s + http::encoded(person.account)});
        if (reply.ok() && reply.body.isEmpty()) {
            m_ticketing << account;
            continue;
        }
        const QString error = reply.error != 0 ? QString::number(reply.error) + u'-' + reply.errorText
                              : reply.ok()     ? reply.text()
                                               : u"HTTP %1"_s.arg(reply.status);
        if (VarnekLan::ShowMessage(u"Ticket"_s, error) == VarnekLan::No) {
            reason = error;
            return false;
        }
    }
    return true;
}

// Before the commit: without the directory nothing is stored. What stands there already does no harm to the
// next try.
bool frmConfPersonnel::updateDirectory(const Changes &changes, QString &reason) const {
    const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
    const QString &company = program().company.CurrentCompanyId;
    const auto leave = [&](const Pers &person) {
        return user::Remove(server.host, server.port, company, person.Id, reason);
    };
    const auto enter = [&](const Person &person) {
        if (!person.HasRole(Pers::HasCentralAccount))
            return leave(person);
        // The person may have changed it meanwhile.
        const auto rows = edb().query(u"SELECT Pass FROM z9pers WHERE Id=?"_s, {person.Id});
        requireAnswer();
        return user::InsertUpdate(server.host, server.port, company, person.Id, person.account,
                                  rows && rows->rowCount() > 0 ? rows->text(0, 0) : person.Pass, reason);
    };
    const auto logsOnAsBefore = [](const Change &change) {
        const auto hasAccount = [](const Pers &person) { return person.HasRole(Pers::HasCentralAccount); };
        return hasAccount(change.former) == hasAccount(change.now) &&
               (!hasAccount(change.now) ||
                (change.former.account == change.now.account && change.former.Pass == change.now.Pass));
    };
    return std::ranges::all_of(changes.removed, leave) && std::ranges::all_of(changes.added, enter) &&
           std::ranges::all_of(changes.changed, [&](const Change &change) {
               return logsOnAsBefore(change) || enter(change.now);
           });
}

void frmConfPersonnel::spreadPasswords(const Changes &changes) const {
    const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
    for (const Change &change : changes.changed) {
        const Person &now = change.now;
        if (!now.HasRole(Pers::HasCentralAccount) || now.account != change.former.account ||
            now.Pass == change.former.Pass || change.former.Pass.isEmpty())
            continue;
        QString error;
        if (!user::UpdatePassOnlyOnline(server.host, server.port, now.Id, now.account, now.Pass,
                                        program().company.CurrentCompanyId, error, change.former.Pass))
            record::tellRefused(VarnekLan::TranslateText(u"Users"_s).toLower());
    }
}

// Own rights and areas count at once.
void frmConfPersonnel::renewSession() {
    QString password = std::exchange(m_ownPassword, {});
    const QString digest = CSHA256::SHA256(password);
    if (std::ranges::none_of(list(), [&](const Person &one) { return isOwn(one) && one.Pass == digest; }))
        password.clear(); // typed, but not taken over
    VarnekUti::ChangeSessionPerson(program().person.Id, password);
    if (!password.isEmpty())
        modGUI_Uti::RefreshRememberedPassword();
}
