/*
 * Runs the dialogs that create an area, assign machines to it and pick an area with one of its
 * machines. Each asks through frmEnterNumber first and checks the answers; the two that change
 * data then write inside runInTransaction and call ReadAreasAgain once that has succeeded. Lists
 * go to the user as texts and come back as places in Choices, so the ids are never cut out of a
 * text. A cancelled question ends the dialog without a message and without a change.
 */
#include "app/areaDialogs.h"

#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/display.h"
#include "core/ui/grids.h"
#include "data/area/DeLi.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/LineSet.h"
#include "data/area/assignments.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/area/plantTree.h"
#include "data/listCaches.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/machine/MachSet.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "data/usersOf.h"

using namespace Qt::StringLiterals;
using VarnekLan::TranslateText;

namespace modGUI_Uti {
namespace {

// Choices that people read as "id-description". The ids are kept beside them: they may hold a "-" themselves.
struct Choices {
    // The three lists run in parallel: one index means the same entry in each. Descriptions and
    // additions may be shorter, since value(i) gives an empty text beyond their end.
    QStringList ids;
    QStringList descriptions;
    QStringList additions; // behind the descriptions, where there are any

    QStringList texts() const {
        QStringList list;
        for (qsizetype i = 0; i < ids.size(); ++i)
            list << ids[i] + u'-' + descriptions.value(i) + additions.value(i);
        return list;
    }
    QStringList textsOf(const QStringList &chosen) const {
        const QStringList all = texts();
        QStringList list;
        // Ids that are not offered are dropped, so a preselection may name entries that the user
        // cannot see.
        for (const QString &id : chosen) {
            if (const qsizetype at = ids.indexOf(id); at >= 0)
                list << all[at];
        }
        return list;
    }
};

// Places in the choices; nothing when the user leaves.
std::optional<QList<qsizetype>> choose(const Choices &choices, const QString &prompt, const QString &title,
                                       const QStringList &chosen, bool several) {
    const QStringList texts = choices.texts();
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = prompt,
         .title = title,
         .type = several ? VarnekUtiCommon::MultipleChoiceValue : VarnekUtiCommon::ChoiceValue,
         .values = texts,
         .chosen = choices.textsOf(chosen)});
    // Cancelling gives nullopt, while confirming without a choice gives an empty list. Callers
    // treat the two differently.
    if (answer.cancelled)
        return std::nullopt;
    QList<qsizetype> places;
    // The whole text is looked up instead of being split: "A-1" with "Press" reads "A-1-Press",
    // and a cut at the first "-" would give "A". Of two equal texts the first place is taken.
    for (const QString &text : answer.values) {
        if (const qsizetype at = texts.indexOf(text); at >= 0)
            places << at;
    }
    return places;
}

// --- New areas

std::optional<QString> askText(const QString &key, int longest, const QString &proposal) {
    const EntryAnswer answer = the<frmEnterNumber>().InputForm({.prompt = TranslateText(key),
                                                                .title = TranslateText(u"Areas"_s),
                                                                .type = VarnekUtiCommon::FreeTextValue,
                                                                .maxLength = longest,
                                                                .proposal = proposal});
    // An answer of blanks becomes an empty text, which is not the same as nullopt; mayBeId refuses
    // it for ids.
    return answer.cancelled ? std::nullopt : std::optional(answer.text.trimmed());
}

bool mayDescribe(const QString &text) {
    const bool isForbidden = CommPort::ForbiddenChars(text);
    if (isForbidden)
        VarnekLan::ShowMessage(u"22"_s, TranslateText(u"lblDescKeyb"_s).toLower(),
                               TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String());
    return !isForbidden;
}

bool mayBeId(const QString &id) {
    // Each check tells the user its own reason. The database is asked last, only for an id that is
    // well formed.
    if (id.isEmpty()) {
        VarnekLan::ShowMessage(u"22"_s, TranslateText(u"AreaNewId"_s).toLower());
        return false;
    }
    if (modCommon::HasInvalidNameChars(id)) {
        VarnekLan::ShowMessage(u"22"_s, TranslateText(u"AreaNewId"_s).toLower(),
                               TranslateText(u"CharactersForCertainIds"_s));
        return false;
    }
    if (!edb().ExistsRecordById(u"Line"_s, id))
        return true;
    VarnekLan::ShowMessage(u"REPE"_s, TranslateText(u"Areas"_s) + u' ');
    return false;
}

// Whoever creates it has the same roles there as in the parent.
bool insertArea(const Line &area, const QString &parent, qint64 roles, QString &error) {
    const QString &me = program().person.Id;
    // Read before the new link exists, so the list holds the parent's children without the new
    // area. Line::AlgAndeTypeUpdateByLines gets it as the earlier state.
    const QStringList brothers = LiLi::AllChildren(parent);
    return runInTransaction(
        [&] {
            // The chain stops at the first step that fails, and its false goes to
            // runInTransaction. The last step is left out for "*", because the top is no area
            // whose type could be computed.
            return LiLi::Create(parent, area.Id) && peli::Create(me, area.Id, &error) &&
                   peli::UpdateRoles(me, area.Id, 0, roles) && DeLi::AddHere(area.Id, &error) &&
                   area.Insert(error) && (parent == u"*" || Line::AlgAndeTypeUpdateByLines(parent, brothers));
        },
        &error);
}

// --- Machines of an area

// All of the plant for administrators; their own for those of the area.
Choices machinesToAssign(const QString &area) {
    // Stays empty when the person has no right to assign here; ChooseProcessForArea then reports
    // that there is no access.
    Choices machines;
    // Neither is an area: it would hide them from everybody.
    if (area == QLatin1String(NoArea) || area == program().company.CurrentCompanyId)
        return machines;
    peli link;
    if (CurrentPerson().HasRole(Pers::Administrator)) {
        // Each row is the id and the description with a tab between them.
        for (const QString &row : Mach::LoadIdDesc(false)) {
            machines.ids << row.section(u'\t', 0, 0);
            machines.descriptions << row.section(u'\t', 1, 1);
        }
    } else if (link.LoadLineRolesForPersId(program().person.Id, area) &&
               VarnekUtiCommon::IsBitSet(link.Roles, Pers::Administrator)) {
        Mach::GetIdDesc(machines.ids, machines.descriptions);
    }
    return machines;
}

bool assignMachines(const QString &area, const modMain::Choice &machines, QString &error) {
    return runInTransaction(
        [&] {
            if (!usersOf::areThere(u"Line"_s, {area}, error))
                return false;
            // Read again within the transaction, because links may have changed while the dialog
            // was open. A machine that is linked by now is taken out of `added`, in whatever case
            // its id is written, so that no second link is created.
            const QStringList present = LiMa::LoadByLine(area);
            requireAnswer();
            QStringList added = machines.added();
            added.removeIf([&](const QString &id) { return present.contains(id, Qt::CaseInsensitive); });
            constexpr bool isRepresentative = false;
            // Links are removed before new ones are created, and access is granted only after
            // that. sche::FollowMachine then runs for the added and the removed machines alike,
            // since both have changed their area. The first false skips everything behind it.
            if (!links::remove(links::tableOf<LiMa>(), {area}, machines.removed(), &error) ||
                !std::ranges::all_of(
                    added,
                    [&](const QString &id) { return LiMa::Create(area, id, isRepresentative, error); }) ||
                !Line::AccessGrantToProcesses(area, added.join(u','), &error) ||
                !std::ranges::all_of(added + machines.removed(), [&](const QString &id) {
                    return sche::FollowMachine(id, area, &error);
                }))
                return false;
            // Gets the machines as they were before the changes above, as `present` was read ahead
            // of them.
            Line::AlgAndeTypeUpdateByProcesses(area, present); // false: there is nothing to compute
            return true;
        },
        &error);
}

// --- An area and a machine

bool chooseArea(const AreaQuestion &question, AreaAndProcess &chosen) {
    Choices areas;
    const QStringList visible = LineSet::LoadIds(CurrentPerson().HasRole(Pers::SuperAdministrator));
    for (const Line &line : LineSet::LoadByIds(visible, false, false)) {
        // Machines are picked from the area afterwards, so areas that consist of other areas are
        // not offered.
        if (line.eType != Line::OfMachines)
            continue;
        areas.ids << line.Id;
        areas.descriptions << line.Desc;
    }
    const QString text = TranslateText(u"SelectArea"_s);
    const auto places = choose(areas, text, text, {question.area}, false);
    if (places && !places->isEmpty()) {
        chosen.area = areas.ids[places->first()];
        chosen.areaDescription = areas.descriptions[places->first()];
    }
    // Confirming without a choice keeps the area that came with the question. It fails only if the
    // user cancelled or there is still no area.
    return places && !chosen.area.isEmpty();
}

// " -(Current order: A-10 [Working])" for each machine that has one.
QStringList currentOrders(const MachSet::Assignment &machines) {
    QStringList texts;
    for (qsizetype i = 0; i < machines.ids.size(); ++i) {
        const QString orderId = machines.orders.value(i);
        sche order;
        const bool isKnown = !orderId.isEmpty() && order.GetRecordByProcessAndOrder(machines.ids[i], orderId);
        // A machine without a known order still gets an empty text; leaving it out would shift the
        // following orders to the wrong machines.
        texts << (isKnown ? u"-(%1: %2 [%3])"_s.arg(TranslateText(u"ActualPN"_s), orderId,
                                                    Scst::StatusText(order.Status))
                          : QString());
    }
    return texts;
}

} // namespace

void ReadAreasAgain(const QString &line) {
    Devi::DevicesUpdate();
    VarnekUti::ChangeSessionPerson(program().person.Id, {});
    // "*" is the top and not an area, so there is no list of its own to clear.
    if (line != u"*")
        modMain::ClearAreaListCache(line);
}

void TellAreaMissing(const QString &area) {
    // A missing answer from the database also looks like a missing area. Only when TellUnanswered
    // returns false is the area reported as not found.
    if (!VarnekUti::TellUnanswered({}))
        VarnekLan::ShowMessage(u"NOTAREA"_s, area);
}

bool CreateArea(QString parent) {
    // From here on "*" is the only way to write the top; insertArea and ReadAreasAgain compare
    // with it.
    if (parent.isEmpty() || parent == program().company.shownName())
        parent = u"*"_s;
    const auto id = askText(u"AreaNewId"_s, 20, VarnekUti::GetNextFreeId(u"Line"_s, u"Id"_s, {}));
    if (!id)
        return false;
    const auto description = askText(u"lblDescription"_s, 341, {});
    // The id is checked in upper case, just as it is stored below; checking what was typed could
    // overlook an area that has the id in capitals.
    if (!description || !mayDescribe(*description) || !mayBeId(id->toUpper()))
        return false;
    if (parent != u"*" && !Line().LoadRecord(parent)) {
        TellAreaMissing(parent);
        return false;
    }
    peli own;
    // The roles of the creator in the parent, which insertArea copies to the new area.
    own.LoadLineRolesForPersId(program().person.Id, parent);
    Line area;
    area.Id = id->toUpper();
    area.Desc = *description;
    QString error;
    if (!insertArea(area, parent, own.Roles, error)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return false;
    }
    ReadAreasAgain(parent);
    return true;
}

bool ChooseProcessForArea(const QString &area) {
    const Choices machines = machinesToAssign(area);
    if (machines.ids.isEmpty()) {
        VarnekLan::ShowMessage(u"ProcessNoAccess"_s);
        return false;
    }
    // Serves twice: as the ticks shown at first and as the earlier state with which the choice is
    // compared. Both must come from the same reading, or a machine that the user never touched
    // could count as added or removed.
    const QStringList present = LiMa::LoadByLine(area);
    const auto places = choose(
        machines, VarnekLan::GetMessageText(u"AssignAreaToProcess"_s, area + u'-' + Line::GetDescById(area)),
        TranslateText(u"AssignProcess"_s), present, true);
    if (!places)
        return false;
    QStringList chosen;
    for (const qsizetype place : *places)
        chosen << machines.ids[place];
    QString error;
    if (!assignMachines(area, {.offered = machines.ids, .before = present, .chosen = chosen}, error)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return false;
    }
    ReadAreasAgain(area);
    return true;
}

std::optional<AreaAndProcess> ChooseAreaAndProcess(const AreaQuestion &question) {
    // The process of the question is only a preselection and is not copied. It stays empty unless
    // the user picks a machine.
    AreaAndProcess chosen{.area = question.area, .areaDescription = question.areaDescription};
    if (question.askArea && !chooseArea(question, chosen))
        return std::nullopt;
    const MachSet::Assignment machines = MachSet::LoadForAssignment(chosen.area, question.withOrders);
    // An area without machines is a valid answer, as is confirming without a machine below.
    // Callers must expect an empty process; nullopt stands for cancelling alone.
    if (machines.ids.isEmpty())
        return chosen;
    const Choices choices{machines.ids, machines.descriptions,
                          question.withOrders ? currentOrders(machines) : QStringList()};
    const auto places = choose(choices, question.prompt, question.title, {question.process}, false);
    if (!places)
        return std::nullopt;
    if (places->isEmpty())
        return chosen;
    // The place is valid for these lists because the choices were built from them in the same
    // order.
    chosen.process = machines.ids[places->first()];
    chosen.processDescription = machines.descriptions[places->first()];
    return chosen;
}

QString FormModuleCode(const QString &form) {
    static const QHash<QString, QString> codes = {
        {u"frmTimeCons"_s, u"TsCo"_s}, {u"frmTimeSheet"_s, u"TSTU"_s},    {u"frmTimeProduct"_s, u"TSPR"_s},
        {u"frmAutoCont"_s, u"Ctrl"_s}, {u"frmViewSchedule"_s, u"Sche"_s}, {u"frmLocateSPC"_s, u"SPCD"_s},
        {u"frmLog"_s, u"Regi"_s},      {u"frmMessage"_s, u"Regi"_s}};
    // A form that is not listed gives an empty text.
    return codes.value(form);
}

} // namespace modGUI_Uti
