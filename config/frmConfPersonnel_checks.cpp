// What is wrong with an entry, and whom a person can't be deleted or renamed for.
#include "app/forbiddenChars.h"
#include "comm/CommPort.h"
#include "comm/VarnekDev.h"
#include "config/frmConfPersonnel.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/CSHA256.h"
#include "core/ui/gridBars.h"
#include "data/area/links.h"

using namespace Qt::StringLiterals;

namespace {

// Stands in the box for a stored password. Nobody can type it.
constexpr QChar hiddenCharacter = u'\u2022';

bool isEqual(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

} // namespace

bool frmConfPersonnel::mayStore(Person &typed, const Person *former) const {
    takeInCapitals(typed);
    typed.Roles = rolesInList();
    typed.ScheduleFields = scheduleFieldsInList();
    typed.Fields_Production = productFieldsInList();
    if (!typed.HasRole(Pers::HasCentralAccount))
        typed.account.clear();
    return checkId(typed, former) && checkNames(typed) && takePassword(typed, former) && takePlaces(typed) &&
           checkLogin(typed, former) && checkProtection(typed, former);
}

bool frmConfPersonnel::deny(ui::Widget *entry, const QString &message) const {
    showPageOf(entry);
    return refuse(entry, message);
}

bool frmConfPersonnel::mayHold(ui::TextBox *entry, const QString &name) const {
    if (!CommPort::ForbiddenChars(entry->text()))
        return true;
    showPageOf(entry);
    return checkCharacters(entry, name);
}

bool frmConfPersonnel::checkId(const Person &typed, const Person *former) const {
    if (former && typed.Id == former->Id)
        return true;
    if (typed.Id.startsWith(u"EXT_"_s))
        return deny(txtId, u"CodReserved"_s);
    return !former || !isOwn(*former) || deny(txtId, u"PersonLoggedOn"_s);
}

bool frmConfPersonnel::checkNames(const Person &typed) const {
    if (VarnecPDB::PdbGetValue(u"Opti"_s, u"RemoteApps"_s, u"0"_s) != u"0") {
        constexpr int longestOfAdministrators = 9;
        if (typed.IsAdmin() && typed.Id.size() > longestOfAdministrators)
            return deny(txtId, u"UserIdLessThan10Chars"_s);
        for (ui::TextBox *box : {txtName, txtLastName, txtEmail01}) {
            if (box->text().trimmed().isEmpty()) {
                showPageOf(box);
                return refuseMissing(box);
            }
        }
    }
    // Addresses may hold an apostrophe; what parts messages would be stored as a blank.
    for (const auto &[box, name] : {std::pair{txtEmail01, u"lblEmail01"_s},
                                    {txtEmail02, u"lblEmail02"_s},
                                    {txtDecimalSymbol, u"lblDecimalSymbol"_s}}) {
        if (ChangeRecord::hasSeparator(box->text())) {
            showPageOf(box);
            return refuse(box, name, VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u"~ # |"_s);
        }
    }
    return mayHold(txtName, u"lblName"_s) && mayHold(txtLastName, u"lblLastName"_s) &&
           mayHold(txtCode, u"lblCode"_s);
}

// --- The password

QString frmConfPersonnel::shownPassword(const Person &person) {
    constexpr int length = 10;
    return person.Pass.isEmpty() ? QString() : QString(length, hiddenCharacter);
}

std::optional<QString> frmConfPersonnel::typedPassword() const {
    QString text = txtPassword->text();
    if (text == shownPassword(shown()))
        return {};
    const bool isPartOfStored = text.count(hiddenCharacter) == text.size() && !text.isEmpty();
    text.remove(hiddenCharacter);
    return isPartOfStored ? std::nullopt : std::optional(text.trimmed().isEmpty() ? QString() : text);
}

// A new person gets a password of their own, also when another one's entries were taken over.
bool frmConfPersonnel::takePassword(Person &typed, const Person *former) const {
    std::optional<QString> password = typedPassword();
    if (!former && !password)
        password = QString();
    if (password) {
        const bool isForRemoteUse = typed.HasRole(Pers::HasCentralAccount) ||
                                    VarnecPDB::PdbGetValue(u"Opti"_s, u"RemoteApps"_s, u"0"_s) != u"0";
        if (isForRemoteUse && !modCommon::CheckPasswordRules(*password).none())
            return deny(txtPassword, u"PassShouldBeStronger1"_s);
        if (!modGUI_Uti::CheckForbiddenChars(*password)) {
            showPageOf(txtPassword);
            modGUI_Uti::SafeSetFocus(txtPassword);
            return false;
        }
        typed.Pass = password->isEmpty() ? QString() : CSHA256::SHA256(*password);
        if (former && isOwn(*former))
            m_ownPassword = *password;
    }
    if (!typed.Pass.isEmpty())
        return true;
    if (typed.IsAdmin())
        return deny(txtPassword, u"RoleAdminNeedsNewPassword"_s);
    if (VarnekLan::ShowMessage(u"84"_s, typed.Id) != VarnekLan::No)
        return true;
    showPageOf(txtPassword);
    modGUI_Uti::SafeSetFocus(txtPassword);
    return false;
}

// --- Areas and machines

// Who doesn't see the whole plant gives nothing that he can't see, least of all to himself.
bool frmConfPersonnel::showsAll(const IdFilterBox &ids) const {
    if (!ids.hasTypedIds() || CurrentPerson().HasRole(Pers::SuperAdministrator))
        return true;
    const bool areLines = &ids == &m_lines;
    const int kind = areLines ? modGUI_Uti::FilterLines : modGUI_Uti::FilterMachines;
    const QStringList known = links::ids(modGUI_Uti::ResolveIdFilter(kind, {}, {})) +
                              links::ids(areLines ? shown().Lines : shown().Processes);
    const QStringList typed = links::ids((areLines ? txtLines : txtProcesses)->text());
    const auto hidden = std::ranges::find_if_not(
        typed, [&](const QString &id) { return known.contains(id, Qt::CaseInsensitive); });
    if (hidden == typed.end())
        return true;
    VarnekLan::ShowMessage(areLines ? u"NOTAREA"_s : u"NOTMACHINE"_s, *hidden);
    return false;
}

bool frmConfPersonnel::takePlaces(Person &typed) const {
    for (const auto &[ids, box] : {std::pair{&m_lines, txtLines}, {&m_processes, txtProcesses}}) {
        if (ids->check() && showsAll(*ids))
            continue;
        showPageOf(box);
        modGUI_Uti::SafeSetFocus(box);
        return false;
    }
    return ::takePlaces(m_lines, m_processes, typed.Lines, typed.Processes);
}

// --- Rights

// A badge and a central account log their owner on: nobody shares them.
bool frmConfPersonnel::checkLogin(const Person &typed, const Person *former) const {
    if (typed.HasRole(Pers::HasCentralAccount) && typed.account.isEmpty()) {
        modGUI_Uti::SafeSetFocus(txtEmail);
        VarnekLan::ShowMessage(u"NOTEMPTY_WhenRole"_s, VarnekDev::GetRoleText(Pers::HasCentralAccount));
        return false;
    }
    const auto mayUse = [&](ui::TextBox *box, QString Person::*member, const QString &name) {
        const bool isTaken =
            !(typed.*member).isEmpty() && !(former && former->*member == typed.*member) &&
            std::ranges::any_of(list(), [&](const Person &other) {
                return !(former && other.Id == former->Id) && isEqual(other.*member, typed.*member);
            });
        if (!isTaken)
            return true;
        showPageOf(box);
        modGUI_Uti::SafeSetFocus(box);
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(name));
        return false;
    };
    return mayUse(txtCode, &Person::Code, u"lblCode"_s) && mayUse(txtEmail, &Person::account, u"ROLE30"_s);
}

// Who isn't a super administrator can't become one: neither by the role nor by logging on as one of them.
bool frmConfPersonnel::checkProtection(const Person &typed, const Person *former) const {
    if (CurrentPerson().HasRole(Pers::SuperAdministrator))
        return true;
    const bool was = former && former->HasRole(Pers::SuperAdministrator);
    if (was != typed.HasRole(Pers::SuperAdministrator))
        return deny(lstRole, u"OnlySuperAdmin"_s);
    return !was || isOwn(*former) || logsOnAlike(*former, typed) || deny(txtPassword, u"OnlySuperAdmin"_s);
}

bool frmConfPersonnel::logsOnAlike(const Person &one, const Person &other) {
    return one.Id == other.Id && one.Pass == other.Pass && one.Code == other.Code &&
           one.Expire == other.Expire && one.account == other.account;
}

// --- What still needs the person

void frmConfPersonnel::deleteRecord() {
    const Person &person = *chosen();
    if (isOwn(person))
        VarnekLan::ShowMessage(u"PersonLoggedOn"_s);
    else if (person.HasRole(Pers::SuperAdministrator) && !CurrentPerson().HasRole(Pers::SuperAdministrator))
        VarnekLan::ShowMessage(u"OnlySuperAdmin"_s);
    else
        ConfigurationOf::deleteRecord();
}

QString frmConfPersonnel::usersOf(const Person &person) const {
    QStringList users{usersOf::person(person.Id), usersOf::planOf(person.Id)};
    users.removeAll(QString());
    return users.join(u", "_s);
}

QString frmConfPersonnel::usersOfId(const Person &person) const {
    return usersOf::person(person.Id);
}
