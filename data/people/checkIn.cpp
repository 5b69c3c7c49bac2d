/*
 * Works out who is to be on a machine after somebody clocks in or out, asking the user where a
 * rule demands it, and hands the result back as a decision. CheckIfIn_GUI asks for consent and
 * calls MakeUserInOut_GUI, which builds the wanted list, passes it to MngOperNames_GUI and finally
 * settles the team if somebody was added. In between, decide checks the operator limit, then the
 * other machines, and only then compares the lists. A RunTimeError on that way is traced, shown
 * and treated as a refusal. The caller holds limitConfirmed, so that consent can last over several
 * stages.
 */
#include "data/people/checkIn.h"

#include "comm/trace.h"
#include "core/common/Pieces.h"
#include "core/db/requireAnswer.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/people/rights.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;
using modMain::Roster;

namespace modGUI_Uti {
namespace {

void trace(const QString &text) {
    VarnekCom::SendTrace(u"MngOperNames_GUI"_s, text);
}

// Each question about presence in this code starts from such a sheet, so the limit, the other
// machines and the comparison all look at the same side, planned or actual.
Tspe sheetOf(const InOutQuestion &question) {
    Tspe sheet;
    sheet.Plan = question.plan;
    return sheet;
}

QString momentOf(const InOutQuestion &question) {
    return question.stamp.isEmpty() ? modMain::PresentStamp(question.machine) : question.stamp;
}

// --- Too many persons

struct OperatorLimit {
    float persons = 0; // 0: none
    QString name;
};

// The limit depends on what the machine makes and how its time is used at that moment. Where
// either is unknown, the fixed codes PRODUCT and 0 stand in, and they also appear in the name
// shown to the user, as in M1-0-PRODUCT.
OperatorLimit limitOf(const QString &machine, const QString &now) {
    QString product = modMain::GetMachineActiveProduction(machine, now).Id_Prod;
    QString timeUsage = modMain::GetMachineTimeUsageAt(machine, now, modMain::AnyTimeUsage);
    if (product.isEmpty())
        product = u"PRODUCT"_s;
    if (timeUsage.isEmpty())
        timeUsage = u"0"_s;
    // Who tends five machines counts as a fifth at each, and may still be there.
    const float persons = modMain::GetProductOpers(machine, timeUsage, product, now);
    // A fifth of a person, 0.2, is raised to 1, so one operator always fits under a limit. Zero or
    // less becomes 0, which means no limit.
    return {persons > 0 ? std::max(persons, 1.0F) : 0, machine + u'-' + timeUsage + u'-' + product};
}

// Takes others out of the list until it fits: first those who are there already.
void makeRoom(Roster &wanted, const QStringList &present, const QString &person, float limit) {
    // The person who is clocking in is no candidate for leaving.
    QStringList leaving = wanted.persons;
    leaving.removeAll(person);
    // Stable, so that within those present and within the others the order of the list decides who
    // goes first.
    std::stable_partition(leaving.begin(), leaving.end(),
                          [&](const QString &id) { return present.contains(id); });
    // With limit 2, A and B present and C joining, A goes and B and C remain. The loop also ends
    // when no candidate is left.
    while (float(wanted.persons.size()) > limit && !leaving.isEmpty()) {
        const qsizetype at = wanted.persons.indexOf(leaving.takeFirst());
        // Persons and shares belong together by index, so both lists lose the same position.
        wanted.persons.removeAt(at);
        wanted.shares.removeAt(at);
    }
}

// May shorten wanted and may set confirmed, both of which the caller goes on using. Without a
// limit, or with a list that fits, nobody is asked.
bool mayBeIn(const InOutQuestion &question, const QString &now, const OperatorLimit &limit, Roster &wanted,
             bool &confirmed) {
    if (limit.persons == 0 || float(wanted.persons.size()) <= limit.persons)
        return true;
    // Who leaves may always do so, even if too many stay.
    Roster present;
    sheetOf(question).ProcessActPersonsWithInOutPct(question.machine, now, present.persons, present.shares);
    requireAnswer();
    // Nobody in the list is new here, so the change can only keep or reduce the crew.
    if (std::all_of(wanted.persons.begin(), wanted.persons.end(),
                    [&](const QString &id) { return present.persons.contains(id); }))
        return true;
    const bool mayExceed = CurrentPerson().HasRole(Pers::ExceedsOperatorLimit);
    const bool mayReplace = CurrentPerson().HasRole(Pers::ReplacesOperators);
    // The message follows the stronger right: whoever may exceed the limit gets that question even
    // when also allowed to replace others.
    const QString key = mayExceed ? u"NoMoreOperCont"_s : mayReplace ? u"NoMoreOperRem"_s : u"NoMoreOper"_s;
    // An earlier consent counts only for somebody with one of the two roles. Without a role the
    // message appears each time, and the answer to it changes nothing.
    if (!confirmed || !(mayExceed || mayReplace)) {
        const int answer =
            VarnekLan::ShowMessage(key, limit.name, VarnekUtiCommon::FieldToText(limit.persons),
                                   present.persons.isEmpty() ? u"-"_s : present.persons.join(u", "_s));
        if (!(mayExceed || mayReplace) || answer != VarnekLan::Yes) {
            trace(key);
            return false;
        }
        // Consent is remembered for the machines of a line only; without a line, the next stage
        // asks again.
        confirmed = !question.line.isEmpty();
    }
    // With only the right to replace, the list is cut down to the limit. With the right to exceed
    // it, the list stays as long as it is.
    if (!mayExceed)
        makeRoom(wanted, present.persons, question.person, limit.persons);
    return true;
}

// --- Persons who are on other machines

// By person: the machines where the person is now, besides this one and those of its area. Nobody who is on
// this machine is asked about others.
QHash<QString, QStringList> othersOf(const InOutQuestion &question, const QStringList &persons,
                                     const QString &now) {
    const auto linked =
        persons.size() == 1 ? PeMa::MachinesByPerson(persons.first()) : PeMa::MachinesByPerson();
    QStringList machines;
    for (const QString &person : persons)
        machines << linked.value(person);
    // The order made here is also the order in which the machines are named in the question to the
    // user.
    machines.sort();
    machines.removeDuplicates();
    const auto present = sheetOf(question).PersonsOfMachines(now, machines);
    requireAnswer();
    // Comes after presence has been read, because the loop below still looks up question.machine,
    // which may itself belong to the line.
    if (!question.line.isEmpty())
        RemoveLineMachines(question.line, machines);
    QHash<QString, QStringList> others;
    for (const QString &person : persons) {
        if (present.value(question.machine).contains(person))
            continue;
        for (const QString &machine : std::as_const(machines)) {
            // A machine counts only when the person is linked to it, is there now and isn't
            // leaving it anyway as part of the same operation.
            if (machine != question.machine && linked.value(person).contains(machine) &&
                present.value(machine).contains(person) && !question.left.contains(machine))
                others[person] << machine;
        }
    }
    return others;
}

// The user's own case has a message of its own, which takes no name. Any answer but Yes is a
// refusal and is traced under the message key.
bool mayLeave(const QString &person, const QStringList &machines) {
    const bool isMe = person == program().person.Id;
    const QString key = isMe ? u"AlrMachWorkRMe"_s : u"AlrMachWorkR"_s;
    const QString list = MachineListText(machines);
    const int answer = isMe ? VarnekLan::ShowMessage(key, list) : VarnekLan::ShowMessage(key, person, list);
    if (answer != VarnekLan::Yes)
        trace(key);
    return answer == VarnekLan::Yes;
}

// True means that nobody objects: no question was due, or each one was answered with Yes.
bool leaveOthers(const InOutQuestion &question, const QString &now, const Roster &wanted) {
    if (question.silent)
        return true;
    QStringList asked = wanted.persons;
    // With a person given, only that one is asked about. If the person is leaving and so not in
    // the wanted list, nothing remains to be asked.
    if (!question.person.isEmpty())
        asked.removeIf([&](const QString &person) { return person != question.person; });
    const auto others = asked.isEmpty() ? QHash<QString, QStringList>() : othersOf(question, asked, now);
    if (others.isEmpty())
        return true;
    const auto records = record::loadByIds<Pers>(others.keys());
    // Goes through the asked list, not the hash, so the questions come in the order of the list.
    // The first refusal ends the whole operation.
    for (const QString &person : std::as_const(asked)) {
        const QStringList machines = others.value(person);
        if (machines.isEmpty() || records.value(person.toUpper()).HasRole(Pers::WorksOnSeveralMachines))
            continue;
        if (!mayLeave(person, machines))
            return false;
    }
    return true;
}

// --- The decision

void showProgress(const InOutQuestion &question, qsizetype done, qsizetype changes) {
    // Each stage is taken to have as many changes as this one. With 4 changes at stage 2 of 3, all
    // done, the bar stands at 8 of 12. No changes means no total, and the bar is left alone.
    const qsizetype total = changes * question.stages;
    if (messageWindow().showProgress && total > 0)
        messageWindow().showProgress(double(changes * (question.stage - 1) + done) / double(total));
}

bool decide(const InOutQuestion &question, const Roster &active, InOutDecision &decision,
            bool &limitConfirmed) {
    // Taken once, so that the limit and the presence checks below speak of the same moment.
    const QString now = momentOf(question);
    // A copy, since the limit check may take persons out while the question stays as it was put.
    Roster wanted = question.wanted;
    trace(u"Persons: "_s + wanted.persons.join(u','));
    const OperatorLimit limit = limitOf(question.machine, now);
    // Left at its default for somebody who may exceed the limit.
    if (!CurrentPerson().HasRole(Pers::ExceedsOperatorLimit))
        decision.most = limit.persons;
    // The limit comes first: whoever is dropped to make room needn't be asked about other
    // machines.
    if (!mayBeIn(question, now, limit, wanted, limitConfirmed) || !leaveOthers(question, now, wanted))
        return false;

    Roster present;
    // Read even when the caller supplied a list, because anyAdded below is judged by who is really
    // in the records.
    sheetOf(question).ProcessActPersonsWithInOutPct(question.machine, now, present.persons, present.shares);
    requireAnswer();
    // The caller's list is the base only when it has somebody in it and keep is set.
    decision.base = active.persons.isEmpty() || !question.keep ? present : active;
    decision.wanted = wanted;
    Pieces::CompareStrListsWithPct(decision.base->persons, decision.base->shares, wanted.persons,
                                   wanted.shares, decision.added.persons, decision.added.shares,
                                   decision.removed);
    const qsizetype changes = decision.removed.size() + decision.added.persons.size();
    for (qsizetype i = 0; i < decision.added.persons.size(); ++i) {
        const qsizetype at = present.persons.indexOf(decision.added.persons[i]);
        // Somebody counts as added when not present, or present with another share, for instance
        // 0.5 instead of 1. An entry in added that equals the present state can occur when the
        // base is the caller's list, and it doesn't count.
        decision.anyAdded |= at < 0 || present.shares[at] != decision.added.shares[i];
    }
    trace(u"Out: %1. In: %2"_s.arg(decision.removed.join(u','), decision.added.persons.join(u',')));
    showProgress(question, changes, changes);
    return true;
}

} // namespace

bool MngOperNames_GUI(const InOutQuestion &question, const Roster &active, InOutDecision &decision,
                      bool &limitConfirmed) {
    // Clears what an earlier call left in the same object, such as anyAdded or a chosen team,
    // which would otherwise spare the user the team question.
    decision = {};
    decision.machine = question.machine;
    // This is the user of the program, while mover below is the person whom the question is about;
    // they can differ.
    decision.person = program().person.Id;
    decision.plan = question.plan;
    decision.mover = question.person;
    decision.line = question.line;
    if (messageWindow().showNoticeWithBar)
        messageWindow().showNoticeWithBar(VarnekLan::GetMessageText(u"SavingChanges"_s));
    bool isDecided = false;
    try {
        isDecided = decide(question, active, decision, limitConfirmed);
    } catch (const RunTimeError &failure) {
        const QString reason = QString::fromUtf8(failure.what());
        VarnekCom::SendTrace(u"MngOperNames_GUI"_s, reason, VarnekCom::TraceError);
        VarnekLan::ShowMessage(u"79"_s, reason);
    }
    // Between the stages of an operation the notice stays open. It closes after the last one or as
    // soon as one is refused.
    if (messageWindow().hide && (!isDecided || question.stage >= question.stages))
        messageWindow().hide();
    return isDecided;
}

bool MakeUserInOut_GUI(const InOutQuestion &question, InOutDecision &decision, bool &limitConfirmed) {
    InOutQuestion complete = question;
    Roster active;
    // Fills two lists: who is active now, and who is wanted once the person has joined or left.
    modMain::ProcessActivePersons(question.machine, question.add, modMain::PresentStamp(question.machine),
                                  question.person, question.share, active, complete.wanted);
    if (!wasAnswered()) { // else those who are there would leave
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
    if (!MngOperNames_GUI(complete, active, decision, limitConfirmed))
        return false;
    // The team matters only when somebody was added. Leaving that question without an answer
    // refuses the whole clock-in.
    return !decision.anyAdded || ChooseTeam(modMain::GetTeamIdsOf(question.person), decision.team);
}

std::optional<modMain::PersonsInOut> CheckIfIn_GUI(const QString &machine, const QString &person, float share,
                                                   const QString &line) {
    if (VarnekLan::ShowMessage(u"ForceInOut"_s) != VarnekLan::Yes) {
        VarnekCom::SendTrace(u"CheckIfIn_GUI"_s, u"User response was NO"_s);
        return std::nullopt;
    }
    InOutDecision decision;
    bool limitConfirmed = false;
    if (!MakeUserInOut_GUI({.machine = machine, .person = person, .share = share, .line = line}, decision,
                           limitConfirmed))
        return std::nullopt;
    // Only the PersonsInOut part goes back; anyAdded has served its purpose in the team question.
    return decision;
}

void RemoveLineMachines(const QString &line, QStringList &machines) {
    const QStringList ofLine = LiMa::LoadByLine(line);
    machines.removeIf([&](const QString &machine) { return ofLine.contains(machine); });
}

QString MachineListText(const QStringList &machines) {
    const auto records = record::loadByIds<Mach>(machines);
    QStringList texts;
    for (const QString &machine : machines) {
        // The records are found under the identifier in capitals, while the text shows it as the
        // record spells it.
        if (const auto found = records.find(machine.toUpper()); found != records.end())
            texts << found->Id + u'-' + found->Desc;
    }
    return texts.join(u',');
}

bool ChooseTeam(const QString &teams, QString &team) {
    // Without a comma there is one team or none, and it replaces whatever was set before, also
    // with an empty text.
    if (!teams.contains(u',')) {
        team = teams;
        return true;
    }
    if (!team.isEmpty())
        return true;
    const QStringList ids = teams.split(u',');
    QStringList choices;
    for (const QString &id : ids)
        choices << id + u'-' + VarnecPDB::LookupFieldValue(u"Team"_s, u"Id="_s + id, u"Desc"_s);
    // Without a keypad there is no answer, so the choice counts as refused.
    const auto answer = modFieldsGen::keypad
                            ? modFieldsGen::keypad({.prompt = VarnekLan::TranslateText(u"lblTeam"_s),
                                                    .title = VarnekLan::TranslateText(u"SelectTeam"_s),
                                                    .type = VarnekUtiCommon::ChoiceValue,
                                                    .choices = choices})
                            : std::nullopt;
    // Choices and ids run in parallel, so the position of "3-Night" leads back to id 3. A text
    // that isn't among the choices gives an empty team.
    if (answer)
        team = ids.value(choices.indexOf(answer->value(0)));
    return answer.has_value();
}

} // namespace modGUI_Uti
