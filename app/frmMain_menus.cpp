// What the menu of an area or a machine does: the structure of the plant, who works where, and invitations.
#include "app/areaDialogs.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "comm/VarnekDev.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/PeMa.h"
#include "data/area/assignments.h"
#include "data/area/peli.h"
#include "data/listCaches.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordChanges.h"
#include "data/usersOf.h"
#include "platform/http.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// Carries out the commands of the menu on an area or a machine; m_menuTarget names it and
// m_menuTargetIsArea tells which of the two it is. A command asks its questions first, ends
// without a change when somebody leaves one, then records and renews what is shown. While
// m_skipActivation is set for a dialog, checkStatus holds back its own questions, too. Devices and
// persons share saveAssignment, and invitePerson gathers the fields that sendInvitation turns into
// a link and a message.
constexpr int longestText = 341;
// assignRolesTo pairs names, answers and bits by their index in this array, so a further role
// needs only an entry here.
constexpr int offeredRoles[] = {Pers::SchedulesAreas, Pers::Administrator};

QString text(const char *key) {
    return VarnekLan::TranslateText(QString::fromLatin1(key));
}

void tell(const QString &error) {
    VarnekLan::ShowMessage(u"79"_s, error);
}

QString fullName(const Pers &person) {
    return person.Name + u' ' + person.LastName;
}

// Nothing when somebody leaves.
std::optional<QString> ask(const EntryQuestion &question) {
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(question);
    return answer.cancelled ? std::nullopt : std::optional(answer.text);
}

// Nothing means that the dialog was left; an empty list is an answer, namely that none is chosen.
// Callers must not treat the two alike.
std::optional<QStringList> askSeveral(const QString &prompt, const QString &title, const QStringList &choices,
                                      const QStringList &chosen) {
    const EntryAnswer answer = the<frmEnterNumber>().InputForm({.prompt = prompt,
                                                                .title = title,
                                                                .type = VarnekUtiCommon::MultipleChoiceValue,
                                                                .values = choices,
                                                                .chosen = chosen});
    return answer.cancelled ? std::nullopt : std::optional(answer.values);
}

} // namespace

QString frmMain::targetName() const {
    // Without a description the result ends in a hyphen, which invitePerson looks for.
    const QString description = VarnecPDB::LookupFieldValue(m_menuTargetIsArea ? u"Line"_s : u"Mach"_s,
                                                            u"Id="_s + m_menuTarget, u"Desc"_s);
    return m_menuTarget + u'-' + description;
}

// --- Areas

void frmMain::createArea() {
    const ScopedValue asking(m_skipActivation, true);
    // At the top the target is the company's id, which is no area; an empty parent is handed over
    // instead.
    const bool isTop = m_menuTarget == program().company.CurrentCompanyId;
    if (modGUI_Uti::CreateArea(isTop ? QString() : m_menuTarget))
        readAgain();
}

void frmMain::renameArea() {
    const ScopedValue asking(m_skipActivation, true);
    const QString prompt = text("lblDescription");
    // The title is the prompt without its last character.
    const auto name = ask({.prompt = prompt,
                           .title = prompt.chopped(1),
                           .mandatory = true,
                           .maxLength = longestText,
                           .proposal = Line::GetDescById(m_menuTarget)});
    if (!name || name->isEmpty())
        return;
    const ui::WaitCursor wait(this);
    Line area;
    // Loaded only after the answer, so an area that was deleted while the dialog stood open is
    // reported and not written.
    if (!area.LoadRecord(m_menuTarget))
        return modGUI_Uti::TellAreaMissing(m_menuTarget);
    area.Desc = *name;
    QString error;
    if (!area.Update(&error))
        return tell(error);
    // Another area is shown on the level itself, which has to be read again. For the area one
    // stands in, its new name in the path is enough.
    if (m_menuTarget != m_walk.areaId())
        return readAgain();
    m_walk.renameLast(*name);
    ShowBreadcrumbs();
}

void frmMain::moveArea() {
    const ScopedValue asking(m_skipActivation, true);
    // No moves only what the area contains, Cancel ends the command, and the remaining answer
    // moves the area itself.
    const int answer = VarnekLan::ShowMessage(u"AreaMoveOptions"_s);
    if (answer == VarnekLan::Cancel)
        return;
    openAreaChoice({.area = m_menuTarget,
                    .onlyContents = answer == VarnekLan::No,
                    .assigned = LiLi::LoadParent(m_menuTarget)});
}

// Rebuilds the path after a move, but only if the moved area is the one being shown and has a
// level above it. The new path ends at place, which need not be the area itself.
void frmMain::FollowArea(const QString &area, const QString &place) {
    if (area != m_walk.areaId() || !m_walk.isBelowTop())
        return;
    // The last crumb but one is the level above; the check of isBelowTop must come before this
    // index.
    const QString above = m_walk.crumbs()[m_walk.crumbs().size() - 2].id;
    if (place == area && LiLi::LoadParent(area).contains(above)) // it stands in another one, too
        return;
    QStringList ids; // from the place up; an area may stand in itself
    // Climbs by the first parent only and ends at an id without a record or one met before;
    // without that second test a circle of areas would never end. For C in B in A the list grows
    // from C to B, C and then A, B, C.
    for (QString id = place; Line().LoadRecord(id) && !ids.contains(id); id = LiLi::LoadParent(id).value(0))
        ids.prepend(id);
    // Only the first crumb stays; the areas are then entered from the top down, as somebody
    // walking there would do.
    m_walk.cutBehind(0);
    for (const QString &id : std::as_const(ids))
        m_walk.enter(id, Line::GetDescById(id));
    m_treeKey = u'|' + place;
    ShowBreadcrumbs();
}

void frmMain::archiveArea() {
    Line area;
    if (!area.LoadRecord(m_menuTarget))
        return;
    // Turns 0 into 1 and 1 into 0, so the same command archives an area and brings it back.
    area.Archived = 1 - area.Archived;
    QString error;
    if (area.Update(&error))
        readAgain();
    else
        tell(error);
}

void frmMain::deleteArea() {
    const ui::WaitCursor wait(this);
    QString error;
    try {
        // An area still in use is refused with the list of its users, before anybody is asked to
        // confirm.
        if (const QString users = usersOf::area(m_menuTarget); !users.isEmpty()) {
            VarnekLan::ShowMessage(u"DELREFERENCE"_s, text("TheLine"), users);
            return;
        }
    } catch (const RunTimeError &failure) {
        // If the users cannot be determined, nothing is deleted, as the area may still be in use.
        return tell(failure.description());
    }
    if (VarnekLan::ShowMessage(u"AreaActionConfirm1"_s, QString(), targetName()) != VarnekLan::Yes)
        return;
    // With the crumbs top, A, B and B deleted, the path is cut at index 3 - 2 = 1, which is A.
    if (!Line::Delete(m_menuTarget, error))
        tell(error);
    // New areas must not be created below one that is gone.
    else if (m_menuTarget == m_walk.areaId())
        CutBreadcrumbs(int(m_walk.crumbs().size()) - 2);
    // Reads after a refusal as well, so the level shows what is really recorded.
    readAgain();
}

void frmMain::assignProcess() {
    const ScopedValue asking(m_skipActivation, true);
    // The choice runs in opposite directions: for a machine its areas are chosen, for an area a
    // process.
    if (!m_menuTargetIsArea)
        openAreaChoice({.machine = m_menuTarget, .assigned = LiMa::MachineGetLines(m_menuTarget)});
    else if (modGUI_Uti::ChooseProcessForArea(m_menuTarget))
        readAgain();
}

// --- The machine's own time

void frmMain::enterOperationTime() {
    constexpr int minute = 60;
    const Pers &person = CurrentPerson();
    Mach machine;
    // Allowed for administrators and for the person whose own process is this machine. The record
    // is read afresh, because its present times decide below what is changed.
    if ((!person.IsAdmin() && person.Id_Proc != m_menuTarget) || !machine.GetRecord(m_menuTarget))
        return;
    // 125 seconds are offered as 2 minutes. Leaving the 2 keeps 125; entering 3 records 180.
    const QString proposal = QString::number(ui::rounded(machine.OperationTime / minute));
    const auto answer = ask({.prompt = text("OperationTimeMin"),
                             .title = text("OperationTimeTT"),
                             .type = VarnekUtiCommon::DigitsValue,
                             .mandatory = true,
                             .maxLength = 5,
                             .proposal = proposal});
    // Whole minutes are offered; who leaves them as they are keeps the seconds.
    if (!answer || answer->isEmpty() || *answer == proposal)
        return;
    const int seconds = answer->toInt() * minute;
    ChangeRecord change = ChangeRecord::update(u"Mach"_s).set(u"OperationTime"_s, seconds);
    // The longest cycle follows unless it was already below the former time. With a time of 125
    // changed to 180, a cycle of 200 becomes 180 as well, while one of 100 stays.
    if (machine.MaxCycleT >= machine.OperationTime)
        change.set(u"MaxCycleT"_s, seconds);
    if (!machine.Update(change))
        record::tellRefused(u"Mach"_s);
}

// --- Who works there

void frmMain::assignDevices() {
    const ScopedValue asking(m_skipActivation, true);
    const QStringList all = program().device.DeviceIdList;
    // Read before the dialog: these are ticked in it, and they go along to the saving as the state
    // before the choice.
    const QStringList present =
        m_menuTargetIsArea ? DeLi::LoadByLine(m_menuTarget) : DeMa::GetDevices(m_menuTarget);
    const auto chosen = askSeveral(
        VarnekLan::GetMessageText(m_menuTargetIsArea ? u"AssignDevicesToArea"_s : u"AssignDevicesToProcess"_s,
                                  targetName()),
        text("MachTrace2"), all, present);
    // Only leaving ends it here; confirming with nothing ticked goes on and is saved.
    if (!chosen)
        return;
    const ui::WaitCursor wait(this);
    saveAssignment(modMain::AssignedTo::Devices, {.offered = all, .before = present, .chosen = *chosen});
}

void frmMain::assignPersons() {
    const ScopedValue asking(m_skipActivation, true);
    // Only persons with this role are offered, for areas and machines alike.
    const QStringList offered = CurrentPerson().LoadId_ByRole(Pers::IdentifiesAtTerminals);
    const QStringList present =
        m_menuTargetIsArea ? peli::LoadIdPersByLine(m_menuTarget) : PeMa::LoadByProc(m_menuTarget);
    const auto chosen = askSeveral(
        VarnekLan::GetMessageText(
            m_menuTargetIsArea ? u"AuthorizePersonnelArea"_s : u"AuthorizePersonnelProcess"_s, targetName()),
        text("AuthorizePersonnel"), offered, present);
    if (!chosen)
        return;
    const ui::WaitCursor wait(this);
    saveAssignment(modMain::AssignedTo::Persons, {.offered = offered, .before = present, .chosen = *chosen});
}

void frmMain::saveAssignment(modMain::AssignedTo kind, const modMain::Choice &holders) {
    // Both functions take the same arguments, so the kind of target alone decides which one saves.
    const auto save = m_menuTargetIsArea ? &modMain::SaveDeviceLines : &modMain::SaveMachineAssignments;
    if (!save(kind, holders, m_menuTarget, nullptr))
        record::tellRefused(text(kind == modMain::AssignedTo::Devices ? "MachTrace2" : "AuthorizePersonnel"));
    modGUI_Uti::ReadAreasAgain({}); // who is logged on may be among them, and this terminal
    // The areas and this cache are renewed even after a refusal, since neither may go on showing
    // what was only intended.
    modMain::ClearMachineListCache();
}

void frmMain::assignRoles() {
    const ScopedValue asking(m_skipActivation, true);
    // Roles are held in an area. For a machine that is the area one stands in, and the right to
    // assign is tested there as well.
    const QString area = m_menuTargetIsArea ? m_menuTarget : m_walk.areaId();
    if (!modMain::UserHasLineRole(Pers::Administrator, area))
        return;
    QStringList persons = m_menuTargetIsArea ? peli::LoadIdPersByLine(area)
                                             : CurrentPerson().CheckUserProcessRelation(m_menuTarget);
    // A single person needs no choosing, and the question about the roles comes at once. With
    // nobody the loop below does nothing.
    if (persons.size() > 1) {
        persons.removeIf([](const QString &id) {
            // Starts at 0, so somebody whose roles are not found has the bit unset and drops out.
            qint64 roles = 0;
            Pers::LoadRolesById(id, roles);
            return !VarnekUtiCommon::IsBitSet(roles, Pers::IdentifiesAtTerminals);
        });
        const auto chosen = askSeveral(text("SelectTheResources"), text("AuthorizePersonnel"), persons, {});
        if (!chosen)
            return;
        persons = *chosen;
    }
    for (const QString &person : std::as_const(persons)) {
        // Leaving one dialog ends the round; what was recorded for the persons before stays.
        if (!assignRolesTo(person, area))
            return;
    }
}

// False when somebody leaves.
bool frmMain::assignRolesTo(const QString &id, const QString &area) {
    peli link;
    Pers person;
    // Somebody without a link to the area, or without a record, is passed over; true lets the
    // round go on.
    if (!link.LoadLineRolesForPersId(id, area) || !person.LoadById(id))
        return true;
    QStringList names, held;
    for (const int role : offeredRoles) {
        names << VarnekDev::GetRoleText(role);
        if (VarnekUtiCommon::IsBitSet(link.Roles, role))
            held << names.last();
    }
    const auto chosen = askSeveral(
        VarnekLan::GetMessageText(u"AssignRolesToResources"_s, person.Id + u'-' + fullName(person)),
        text("AssignRoles"), names, held);
    if (!chosen)
        return false;
    qint64 roles = link.Roles;
    for (size_t i = 0; i < std::size(offeredRoles); ++i) {
        const qint64 bit = qint64(1) << offeredRoles[i];
        // Only the bits of the offered roles change. If roles 2 and 5 were offered and somebody
        // held 2 and 3, choosing only 5 would leave 3 and 5: role 3 was not asked about and is
        // kept.
        roles = chosen->contains(names[qsizetype(i)]) ? roles | bit : roles & ~bit;
    }
    // The former value goes along with the new one. An unchanged choice writes nothing, and a
    // refusal is told without ending the round.
    if (roles != link.Roles && !peli::UpdateRoles(id, area, link.Roles, roles))
        record::tellRefused(text("AssignRoles"));
    return true;
}

// --- Inviting somebody to register

void frmMain::invitePerson() {
    const ScopedValue asking(m_skipActivation, true);
    const Pers &person = CurrentPerson();
    const auto mail = ask({.prompt = text("PersonInviteEmail"),
                           .title = text("VAL_TYPE023"),
                           .type = VarnekUtiCommon::EMailValue,
                           .mandatory = true,
                           .maxLength = longestText});
    if (!mail || mail->isEmpty())
        return;
    // Nobody invites himself: both own addresses are compared without regard to capitals.
    for (const QString &own : {person.Email01, person.Email02}) {
        if (mail->compare(own, Qt::CaseInsensitive) == 0) {
            VarnekLan::ShowMessage(u"SameEMail"_s);
            return;
        }
    }
    const auto name = ask({.prompt = text("PersonInviteName"),
                           .title = text("lblName").chopped(1),
                           .mandatory = true,
                           .maxLength = 100});
    if (!name || name->isEmpty())
        return;
    QString pattern;
    // Yes asks for a process as pattern, No goes on without one, and Cancel gives up the
    // invitation.
    const int wantsPattern = VarnekLan::ShowMessage(u"PersonInviteRequestProcess"_s);
    if (wantsPattern == VarnekLan::Cancel)
        return;
    if (wantsPattern == VarnekLan::Yes) {
        const bool isTop = m_menuTarget == program().company.CurrentCompanyId;
        const auto chosen = modGUI_Uti::ChooseAreaAndProcess({.area = isTop ? QString() : m_menuTarget,
                                                              .askArea = false,
                                                              .prompt = text("TemplateProcess"),
                                                              .title = text("TemplateProcess")});
        if (!chosen)
            return;
        pattern = chosen->process;
        // The choice can be confirmed without a process; as a pattern was asked for, the
        // invitation then ends instead of going out without it.
        if (pattern.isEmpty()) {
            VarnekLan::ShowMessage(u"NeedProcessAsTemplate"_s);
            return;
        }
    }
    const auto subject =
        ask({.prompt = text("SubjectOfMessage"),
             .title = text("SubjectOfMessage"),
             .mandatory = true,
             .maxLength = longestText,
             .proposal = VarnekLan::GetMessageText(u"PersonInviteEmailSubject"_s, fullName(person))});
    if (!subject || subject->isEmpty())
        return;
    // A target without a description would read as L1- in the text; then its id alone is used.
    const QString area = targetName().endsWith(u'-') ? m_menuTarget : targetName();
    const auto body =
        ask({.prompt = text("BodyOfMessage"),
             .title = text("BodyOfMessage"),
             .maxLength = longestText,
             .proposal = VarnekLan::GetMessageText(u"PersonInviteEmailBody"_s, fullName(person), area),
             .multiLine = true});
    // Unlike the subject, the text may be empty; only leaving the dialog keeps the invitation
    // back.
    if (body)
        sendInvitation({*mail, *name, pattern, *subject, *body});
}

// Mail address, name, pattern, subject and text.
void frmMain::sendInvitation(QStringList fields) {
    using http::encoded;
    // Built from the fields as they were entered, before separators are replaced, so that the
    // address in the link stays exact. Each value is encoded by itself, which keeps an ampersand
    // in it from starting another parameter.
    QString link = program().company.WebServerUrl + u"/tarskZ9/confirm.php?mail="_s + encoded(fields[0]) +
                   u"&referer="_s + encoded(program().person.Id) + u"&lang="_s +
                   encoded(program().person.Lang) + u"&hash="_s +
                   encoded(modCommon::EncryptText(fields[0], {})) + u"&area="_s + encoded(m_menuTarget) +
                   u"&company="_s + encoded(program().company.CurrentCompanyId);
    if (!fields[2].isEmpty())
        link += u"&template="_s + encoded(fields[2]);
    // A separator would shift what follows.
    static const QRegularExpression separators(u"[|~#\\]\\t]"_s);
    // The list came by value, so the caller's texts stay as they are. A subject such as A|B
    // becomes A B and remains one field.
    for (QString &field : fields)
        field.replace(separators, u" "_s);
    // Joined to the text only after the replacement, which would otherwise change the link, too.
    fields.last() += u"\r\n\r\n"_s + link;
    const QString now = VarnekUtiCommon::GetNowStamp();
    bool warned = false;
    // The user gets one message at most: if the sending has already warned, the general one is
    // left out.
    if (!VarnekCom::SendToCentralOrWarn(now, u"[PI]|"_s + fields.join(u'|'), {}, warned) && !warned)
        VarnekLan::ShowMessage(u"NotSendMessage"_s);
}
