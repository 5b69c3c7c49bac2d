// Saving areas with all that belongs to them: what stands in them, who sees them, where they are shown.
#include "app/areaDialogs.h"
#include "config/frmConfLines.h"
#include "core/ui/pictures.h"
#include "data/area/DeLi.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/assignments.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/listCaches.h"
#include "data/order/sche.h"

using namespace Qt::StringLiterals;

namespace {

bool updateMachines(const ConfiguredLine &former, const ConfiguredLine &now, QString *reason) {
    const QList<LiMa> present =
        record::load<LiMa>({.table = u"LiMa"_s, .where = u"Id_Line="_s + sqlText(former.Id)});
    requireAnswer();
    QStringList machines;
    QString representative;
    for (const LiMa &link : present) {
        machines << link.Id_Mach;
        if (link.IsRepresent != 0)
            representative = link.Id_Mach;
    }
    const QStringList wanted = links::withChanges(machines, former.Elements, now.Elements);
    const QString added = Line::AddedElements(machines, wanted.join(u','));
    if (now.Represent != former.Represent)
        representative = now.Represent;
    constexpr bool mayRepresent = true; // that was asked when it was typed
    return LiMa::UpdateByArea(now.Id, wanted.join(u','), representative, mayRepresent, *reason) &&
           (added.isEmpty() || Line::AccessGrantToProcesses(now.Id, added, reason));
}

bool updateAreas(const ConfiguredLine &former, const ConfiguredLine &now, QString *reason) {
    const QStringList present = LiLi::AllChildren(former.Id);
    requireAnswer();
    const QStringList wanted = links::withChanges(present, former.Elements, now.Elements);
    const QString added = Line::AddedElements(present, wanted.join(u','));
    return LiLi::Update(now.Id, wanted.join(u','), false, reason) &&
           (added.isEmpty() || Line::AccessGrantToAreas(now.Id, added, reason));
}

// What is drawn on its picture.
bool takeDrawing(const ConfiguredLine &area, QString *reason) {
    const QList<GrLi> drawn =
        record::load<GrLi>({.table = u"GrLi"_s, .where = u"Id_Line="_s + sqlText(area.storedId)});
    requireAnswer();
    const QString before = area.storedId + u'-';
    return std::ranges::all_of(drawn, [&](GrLi element) {
        const QString formerId = element.Id;
        element.Id_Line = area.Id;
        if (formerId.startsWith(before, Qt::CaseInsensitive))
            element.Id = area.Id + formerId.mid(area.storedId.size());
        return record::sendRemoval<GrLi>(formerId, reason) && record::sendNew(element, reason);
    });
}

// Adds the machines that have left or joined it, each with the area that it has come to.
void noteMoved(const QString &before, const ConfiguredLine &area, QMap<QString, QString> &moved) {
    const QStringList former = links::ids(before), now = links::ids(area.Elements);
    for (const QString &machine : former + now) {
        if (!former.contains(machine))
            moved.insert(machine, area.Id);
        else if (!now.contains(machine) && !moved.contains(machine))
            moved.insert(machine, {});
    }
}

// Areas that no other holds stand at the top of the plant, also those that this person doesn't see. Somebody
// else may have put one of them into another meanwhile.
bool placeAtTop(const QStringList &changed, QString &reason) {
    const QHash<QString, QStringList> areas = LiLi::AllAreas();
    requireAnswer();
    if (std::ranges::any_of(changed, [&](const QString &id) { return LiLi::IsInItself(id, areas); })) {
        reason = VarnekLan::GetMessageText(u"NOSELFCHILD"_s);
        return false;
    }
    QSet<QString> held;
    for (auto area = areas.begin(); area != areas.end(); ++area) {
        for (const QString &id : area.key() == u"*" ? QStringList() : area.value())
            held.insert(id.toUpper());
    }
    QStringList top = columnTexts({.table = u"Line"_s, .fields = u"Id"_s});
    requireAnswer();
    top.removeIf([&](const QString &id) { return held.contains(id.toUpper()); });
    top.sort();
    QStringList present = areas.value(u"*"_s);
    present.sort();
    return top == present || LiLi::Update(u"*"_s, top.join(u','), false, &reason);
}

} // namespace

bool frmConfLines::storeRecords(QString &reason) {
    const Changes changes = this->changes();
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    for (const Area &added : changes.added) {
        if (added.isRenamed() && !added.Img.isEmpty())
            modGUI_Uti::CopyImage(u"Line"_s, added.storedId, added.Id, added.Img);
    }
    for (const Area &gone : changes.removed) {
        QString error;
        if (!gone.Img.isEmpty())
            modGUI_Uti::DeleteImage(u"Line"_s, gone.Id, gone.Img, error);
    }
    // They are there at once, also in the person's own lists.
    modGUI_Uti::ReadAreasAgain({});
    modMain::ClearMachineListCache();
    return true;
}

// The central station gives work orders that came in between the new code, and computes the figures anew.
bool frmConfLines::store(const Changes &changes, QString &reason) {
    QStringList changed;
    QMap<QString, QString> moved;
    for (const Change &change : changes.changed) {
        changed << change.now.Id;
        noteMoved(change.former.Elements, change.now, moved);
    }
    QStringList before;
    QStringList after;
    for (const Area &added : changes.added) {
        changed << added.Id;
        noteMoved(added.isRenamed() ? formerOf(added)->Elements : QString(), added, moved);
        if (added.isRenamed()) {
            before << added.storedId;
            after << added.Id;
        }
    }
    const auto takeOrdersAlong = [&] {
        return std::all_of(moved.keyValueBegin(), moved.keyValueEnd(), [&](const auto &machine) {
            return sche::FollowMachine(machine.first, machine.second, &reason);
        });
    };
    return ConfigurationOf::store(changes, reason) && placeAtTop(changed, reason) && takeOrdersAlong() &&
           modMain::OpenWays(changed, &reason) &&
           VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                                  QStringList{u"[A2]"_s, before.join(u','), after.join(u',')}.join(u'|'), {},
                                  &reason);
}

// Whoever works on something in it sees it, too.
bool frmConfLines::insert(const Area &added, QString *reason) {
    if (added.isRenamed())
        return takeOver(added, reason);
    return added.Insert(*reason) && DeLi::AddHere(added.Id, reason) &&
           peli::Create(program().person.Id, added.Id, reason);
}

// What stands in it by now, persons with their roles, terminals, fields and the drawing go on with the new
// code.
bool frmConfLines::takeOver(Area renamed, QString *reason) {
    const Area &former = *formerOf(renamed);
    const QStringList present = former.holdsAreas() ? LiLi::AllChildren(former.Id)
                                                    : links::secondsOf(links::tableOf<LiMa>(), former.Id);
    requireAnswer();
    const bool holdsAlike = former.holdsAreas() == renamed.holdsAreas();
    if (holdsAlike)
        renamed.Elements = links::withChanges(present, former.Elements, renamed.Elements).join(u',');
    // With its members in place only those that are new there bring rights.
    const auto moveMembers = [&] {
        return !holdsAlike || (former.holdsAreas() ? moveLinks(u"LiLi"_s, u"Id_Line1"_s, renamed, reason)
                                                   : moveLinks(u"LiMa"_s, u"Id_Line"_s, renamed, reason));
    };
    return moveLinks(u"PeLi"_s, u"Id_Line"_s, renamed, reason) &&
           moveLinks(u"DeLi"_s, u"Id_Line"_s, renamed, reason) && moveMembers() && renamed.Insert(*reason) &&
           takeDrawing(renamed, reason) && moveFields(renamed, reason);
}

bool frmConfLines::update(const Change &change, QString *reason) {
    const auto &[former, now] = change;
    if (!edb().ExistsRecordById(u"Line"_s, now.Id)) // somebody else has deleted it
        return insert(now, reason);
    if (!record::isSame<Line>(former, now) &&
        !record::sendUpdate<Line>(now.Id, record::changedAssignments<Line>(former, now), reason))
        return false;
    if (former.Elements == now.Elements && former.Represent == now.Represent &&
        former.holdsAreas() == now.holdsAreas())
        return true;
    if (former.holdsAreas() == now.holdsAreas())
        return now.holdsAreas() ? updateAreas(former, now, reason) : updateMachines(former, now, reason);
    if (!(now.holdsAreas() ? LiMa::DeleteByLine(now.Id, reason) : LiLi::Update(now.Id, {}, false, reason)))
        return false;
    Area empty = former; // a machine in it may have the code of an area
    empty.Elements.clear();
    return now.holdsAreas() ? updateAreas(empty, now, reason) : updateMachines(empty, now, reason);
}

bool frmConfLines::remove(const Area &gone, QString *reason) {
    return Line::Delete(gone.Id, *reason);
}
