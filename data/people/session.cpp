#include "data/people/session.h"

#include "comm/VarnekCom.h"
#include "comm/VarnekDev.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/CSHA256.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/SystemInfo.h"
#include "core/system/sides.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

const QString passwordOption = u"Pas_Last"_s;

// Empty where the system doesn't tell who runs the program: such an account belongs to nobody.
QString accountDigest() {
    const QString account = systemInfo().GetCurrentUserSid();
    return account.isEmpty() ? QString() : CSHA256::SHA256(account);
}

void keepPassword(const QString &password) {
    VarnecPDB::PdbSetValue(u"Opti"_s, passwordOption,
                           password.isEmpty() ? QString()
                                              : modCommon::EncryptText(password, program().person.Id));
}

void holdIdentity(const QString &digest) {
    Pers person = CurrentPerson();
    person.SSO = digest;
    SetCurrentPerson(person);
}

ChangeRecord withdrawal(const QString &digest) {
    return ChangeRecord::update(u"Pers"_s).set(u"SSO"_s, QString()).where(u"SSO"_s, digest);
}

// Who came with a badge has typed no password that the server could check; the terminal has checked the
// badge.
QString sessionWithoutPassword(const QString &person, QString &error) {
    QString session = VarnekUti::GetSessionHash(person);
    if (!session.isEmpty() || sides::isReader()) // which can't write one
        return session;
    session = VarnekUti::NewSessionHash();
    const bool isStored =
        edb().execute(u"INSERT INTO z9sess (Hash,Id_Pers) VALUES (?,?)"_s, {session, person}, &error) > 0;
    return isStored ? session : QString();
}

bool sendChanges(const QList<ChangeRecord> &changes, bool quiet) {
    const bool sent = runInTransaction([&] {
        return std::all_of(changes.begin(), changes.end(), [](const ChangeRecord &change) {
            return VarnekCom::SendChange(u"Upd Pers "_s + program().person.Id, change);
        });
    });
    if (sent)
        return true;
    if (!quiet)
        record::tellRefused(VarnekLan::TranslateText(u"Personnel"_s).toLower());
    return false;
}

} // namespace

QStringList UserLineIds() {
    QStringList ids;
    for (const QString &area : CurrentPerson().LineSet)
        ids << area.section(u'\t', 0, 0);
    return ids;
}

bool IsPasswordKnown() {
    const QString &password = program().person.SessionPassword;
    return !password.isEmpty() && CSHA256::SHA256(password) == CurrentPerson().Pass;
}

bool OpenUserApiSession(QString &error) {
    const PersonState &person = program().person;
    const QString session =
        IsPasswordKnown()
            ? VarnekDev::OpenApiSession(person.Id, person.SessionPassword, program().device.CurrentDeviceId,
                                        program().company.CurrentCompanyId, error)
            : sessionWithoutPassword(person.Id, error);
    program().person.SessionHash = session.trimmed();
    if (sides::isReader())
        sides::tellWindows([before = person] {
            if (program().person.Id != before.Id)
                return;
            program().person.SessionHash = before.SessionHash;
            QString ignored;
            if (before.SessionHash.isEmpty() && !IsPasswordKnown())
                OpenUserApiSession(ignored);
        });
    return !person.SessionHash.isEmpty();
}

bool RenewApiSession(QString &error) {
    QString closing; // the old session may be gone already
    if (!program().person.SessionHash.isEmpty())
        VarnekDev::CloseApiSession(program().person.SessionHash, program().company.CurrentCompanyId, closing);
    return OpenUserApiSession(error);
}

bool EnsureApiSession(QString &error) {
    error.clear();
    program().person.SessionHash = VarnekUti::GetSessionHash(program().person.Id);
    return !program().person.SessionHash.isEmpty() || OpenUserApiSession(error);
}

bool IsPersonSSO() {
    const QString &bound = CurrentPerson().SSO;
    return !bound.isEmpty() && bound == accountDigest();
}

void UpdatePersonSSO(bool quiet) {
    const QString digest = accountDigest();
    if (digest.isEmpty())
        return;
    // Also when the binding exists: the password may be new.
    keepPassword(program().person.SessionPassword);
    const QString &person = program().person.Id;
    // Whoever was bound before would be logged on in this person's place.
    const bool othersAreBound =
        bool(EdbRows({.table = u"Pers"_s,
                      .fields = u"Id"_s,
                      .where = u"SSO="_s + sqlText(digest) + u" AND Id<>"_s + sqlText(person)}));
    if (CurrentPerson().SSO == digest && !othersAreBound)
        return;
    QString error;
    if (!program().company.CurrentAPIHostClient.isEmpty() && program().person.SessionHash.isEmpty() &&
        !OpenUserApiSession(error) && !quiet)
        VarnekLan::ShowMessage(u"79"_s, error);
    QList<ChangeRecord> changes{ChangeRecord::update(u"Pers"_s).set(u"SSO"_s, digest).where(u"Id"_s, person)};
    if (othersAreBound)
        changes.prepend(withdrawal(digest));
    if (sendChanges(changes, quiet))
        holdIdentity(digest);
}

void DetachPersonSSO(bool quiet) {
    keepPassword({});
    const QString digest = accountDigest();
    if (digest.isEmpty())
        return;
    if (sendChanges({withdrawal(digest)}, quiet))
        holdIdentity({});
}

// Only of whom the account logs on: nobody else's is needed at the next start.
void RefreshRememberedPassword() {
    if (program().options->AllowSSO != 0 && IsPersonSSO())
        keepPassword(program().person.SessionPassword);
}

QString rememberedPassword(const QString &person) {
    const QString kept = VarnecPDB::PdbGetValue(u"Opti"_s, passwordOption);
    return kept.isEmpty() ? QString() : modCommon::DecryptText(kept, person);
}

} // namespace modGUI_Uti
