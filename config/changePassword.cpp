/*
 * Replaces the password of the person who is logged on, first in the database and then, for those
 * with a central account, in the directory. changePassword() takes the steps in order: prove the
 * old one, ask for the new one, store its digest, renew what the session holds, tell the
 * directory. A step that fails ends the rest, so a refusal by the directory comes when the
 * database already has the new digest.
 */
#include "config/changePassword.h"
#include "app/forbiddenChars.h"
#include "app/questions.h"
#include "comm/user.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/CSHA256.h"
#include "core/system/ProgramState.h"
#include "core/ui/forms.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// As it is stored now. Nothing, and the user knows why, when nobody can tell.
std::optional<bool> checkDigest(const QString &digest) {
    const auto rows = edb().query(u"SELECT Pass FROM z9pers WHERE Id=?"_s, {program().person.Id});
    if (rows)
        return rows->rowCount() > 0 && rows->text(0, 0) == digest;
    VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return {};
}

// Also web pages and other companies ask for it, then it must be strong.
bool mayBePassword(const QString &password) {
    // A missing option reads as 0, and every value but 0 asks for a strong password.
    const bool isForRemoteUse = VarnecPDB::PdbGetValue(u"Opti"_s, u"RemoteApps"_s, u"0"_s) != u"0" ||
                                CurrentPerson().HasRole(Pers::HasCentralAccount);
    if (!isForRemoteUse || modCommon::CheckPasswordRules(password).none())
        return true;
    VarnekLan::ShowMessage(u"PassShouldBeStronger1"_s);
    return false;
}

std::optional<QString> askNewPassword() {
    const auto password = questions::askPassword(u"NewPass1"_s);
    // An empty text gets a message, while no value at all ends without one.
    if (password && password->isEmpty()) {
        VarnekLan::ShowMessage(u"NOTEMPTY"_s);
        return {};
    }
    // Checked before the repetition, so nobody types twice what would be refused anyway.
    if (!password || !modGUI_Uti::CheckForbiddenChars(*password) || !mayBePassword(*password))
        return {};
    const auto repeated = questions::askPassword(u"NewPass2"_s);
    if (!repeated)
        return {};
    if (*repeated != *password) {
        VarnekLan::ShowMessage(u"NewPass4"_s);
        return {};
    }
    return password;
}

bool store(const QString &password, const QString &digest) {
    const Pers &person = CurrentPerson();
    const bool isStored = runInTransaction([&] {
        // The central password is told only once the digest is updated, and only for an
        // administrator. A false from either makes the whole step fail.
        return Pers::UpdatePassOnLine(person.Id, digest) &&
               (!person.IsAdmin() || person.TellCentralPassword(password));
    });
    if (!isStored)
        record::tellRefused(VarnekLan::TranslateText(u"Personnel"_s).toLower());
    return isStored;
}

// The same login may exist for other companies.
bool storeInDirectory(const QString &digest, const QString &former) {
    const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
    const QString &company = program().company.CurrentCompanyId;
    const QString &person = program().person.Id;
    const QString login = user::GetId_User(server.host, server.port, company, person);
    QString error;
    // Also without a login: then this tells whether the directory could be asked at all.
    if (user::UpdatePassOnlyOnline(server.host, server.port, person, login, digest, company, error, former))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"Users"_s).toLower());
    return false;
}

} // namespace

void changePassword() {
    QString former;
    const auto isCurrent = [&](const QString &typed) {
        // Keeps the digest of the last attempt. Once the proof is given, that is the digest of the
        // old password, which the directory gets as the former one.
        former = CSHA256::SHA256(typed);
        return checkDigest(former);
    };
    if (questions::provePassword(u"PasswordActual"_s, isCurrent) != questions::Proof::Given)
        return;
    const auto password = askNewPassword();
    if (!password)
        return;
    const ui::WaitCursor wait(nullptr);
    const QString digest = CSHA256::SHA256(*password);
    if (!store(*password, digest))
        return;
    // Only after store() has succeeded, or the session would go on with a password that the
    // database doesn't have.
    program().person.SessionPassword = *password;
    modGUI_Uti::RefreshRememberedPassword();
    // Without a central account the directory is skipped and success is told at once.
    if (!CurrentPerson().HasRole(Pers::HasCentralAccount) || storeInDirectory(digest, former))
        VarnekLan::ShowMessage(u"NewPass3"_s);
}
