#include "data/people/logOn.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LineSet.h"
#include "data/area/peli.h"
#include "data/listCaches.h"
#include "data/machine/Devi.h"
#include "data/machine/Tius.h"
#include "data/machine/machineProducts.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace VarnekUti {

SessionWindows sessionWindows;

namespace {

void call(const std::function<void()> &window) {
    if (window)
        window();
}

// Whether it can be sent or not, the person comes or goes.
void noteInRegister(const QString &what) {
    Regi message;
    message.Level = Regi::LogOn;
    message.DateTime = VarnekUtiCommon::GetNowStamp();
    message.Subject = program().person.Id + what + program().device.CurrentDeviceId;
    message.Insert();
}

// Lists that were made for one person's rights, and all else that was read: the next person may work for
// another company.
void forgetLists() {
    modMain::ClearMachineListCache();
    modMain::ClearAreaListCache();
    peli::ForgetOwnRoles();
    Tius::TUClearCache();
    modGUI_Uti::ClearMachineProductsCache();
    VarnecPDB::ForgetAllLookups();
}

void makeCurrent(Pers person) {
    forgetLists();
    SetCurrentPerson(person);
    // What areas consist of depends on who looks at them.
    person.LineSet =
        LineSet::Load(person.HasRole(Pers::SuperAdministrator) ? QString() : person.Id, false, false);
    SetCurrentPerson(person);
}

void logOff(const SessionOptions &options) {
    noteInRegister(u" exits from "_s);
    // With the password and the web session, which the next person must not get.
    program().person = {};
    SetCurrentPerson({});
    forgetLists();
    if (options.quitAfterLogOff)
        call(sessionWindows.quit);
}

bool logOn(const QString &id, const QString &password, const SessionOptions &options) {
    Pers person;
    if (!person.LoadById(id))
        return false;
    Devi::DevicesUpdate(); // the lists are also made for what this terminal shows
    makeCurrent(person);
    program().person.SessionPassword = password;
    if (options.updateSingleSignOn)
        call(sessionWindows.updateSingleSignOn);
    else if (options.withdrawSingleSignOn)
        call(sessionWindows.withdrawSingleSignOn);
    noteInRegister(u" logs on "_s);
    call(sessionWindows.loggedOn);
    return true;
}

// After a change of persons and their rights. Who is gone, or whose time is over, goes on with nothing.
void readAgain(const QString &password) {
    Pers person;
    const bool isThere = person.LoadById(program().person.Id);
    if (isThere ? !person.IsActive() : wasAnswered())
        return logOff({.quitAfterLogOff = true});
    if (isThere)
        makeCurrent(person);
    else
        program().person.Tooltips = false;
    if (!password.isEmpty())
        program().person.SessionPassword = password;
    call(sessionWindows.changed);
}

} // namespace

bool ChangeSessionPerson(const QString &person, const QString &password, const SessionOptions &options) {
    const QString current = program().person.Id;
    if (current.isEmpty())
        return person.isEmpty() || logOn(person, password, options);
    if (person == current)
        readAgain(password);
    else
        logOff(options);
    return true;
}

QString GetSessionHash(const QString &person) {
    const EdbRows rows(
        {.table = u"Sess"_s,
         .fields = u"Hash"_s,
         .where = u"Id_Pers="_s + sqlText(person) + u" AND NOT "_s + keyBegins(accountSession, u"Hash"_s)});
    return rows ? rows.text("Hash") : QString();
}

QString NewSessionHash() {
    quint32 words[8];
    QRandomGenerator::system()->fillRange(words);
    return QString::fromLatin1(
        QByteArray::fromRawData(reinterpret_cast<const char *>(words), sizeof words).toHex());
}

} // namespace VarnekUti
