/*
 * Builds the tree of areas and machines, either from a server's JSON answer or from the database.
 * RequestAreaTree sends the question, ParseAreaTree fills the tree from the answer, and
 * DetectAreaChanges then clears the cached lists of areas whose members have changed. ReadAreaTree
 * fills the same structure from the entries of VisiblePlant for a given person and device.
 * ProcessesOfArea picks the machines of one area out of a finished tree.
 */
#include "data/area/plantTree.h"

#include "comm/JsonBag.h"
#include "comm/RestClient.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/system/sides.h"
#include "data/area/LineSet.h"
#include "data/area/VisiblePlant.h"
#include "data/listCaches.h"
#include "data/machine/MachSet.h"
#include "data/people/session.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

// Texts are encoded, since an & in an id would otherwise begin a new parameter.
QString queryOf(const AreaTreeQuestion &question) {
    using http::encoded;
    return u"version=2&company="_s + encoded(program().company.CurrentCompanyId) + u"&session="_s +
           encoded(program().person.SessionHash) + u"&device="_s + encoded(program().device.CurrentDeviceId) +
           u"&area="_s + encoded(question.area) + u"&period="_s + QString::number(question.period) +
           u"&type="_s + QString::number(question.type) + u"&recursive="_s +
           QString::number(int(question.recursive));
}

JsonBagPtr listIn(const JsonBag &data, const char *key) {
    const JsonBagPtr list = data.Item(key).toDocument();
    if (!list)
        throw RunTimeError(JsonBag::NotADocument, QString::fromLatin1(key) + u" is no list"_s);
    return list;
}

template <typename Record>
QHash<QString, Record> recordsIn(const JsonBag &data, const char *key) {
    const JsonBagPtr list = listIn(data, key);
    QHash<QString, Record> records;
    for (int position = 1; position <= list->Count(); ++position) {
        Record next;
        next.ImportFromJSON(list->ItemJSON(position));
        // In the hash a second record with this id would silently replace the first, so the whole
        // answer is refused instead.
        if (records.contains(next.Id))
            throw RunTimeError(457, next.Id + u" stands there twice"_s);
        records.insert(next.Id, next);
    }
    return records;
}

QList<AreaTree::Child> childrenIn(const JsonBag &data) {
    // The four lists run in parallel: position 3 in each belongs to the third child. The length of
    // childids sets how many are read.
    const JsonBagPtr parents = listIn(data, "parentids"), ids = listIn(data, "childids"),
                     descriptions = listIn(data, "childdescs"), types = listIn(data, "childtypes");
    QList<AreaTree::Child> children;
    for (int position = 1; position <= ids->Count(); ++position)
        children.append({parents->Item(position).toString(), ids->Item(position).toString(),
                         descriptions->Item(position).toString(), quint8(types->Item(position).toInt())});
    return children;
}

QList<Line> readAreas(const QStringList &ids, const AreaTreeQuestion &question) {
    if (ids.isEmpty())
        return {};
    QHash<QString, QList<GrLi>> drawings;
    // One query fetches the drawings of all areas, which are then handed out by id; an area
    // without any gets an empty list.
    for (const GrLi &element :
         record::load<GrLi>({.table = u"GrLi"_s, .where = u"Id_Line IN ("_s + sqlTextList(ids) + u')'}))
        drawings[element.Id_Line] << element;
    QList<Line> areas = LineSet::LoadByIds(ids, true, true);
    for (Line &area : areas)
        area.Graphic = {area.Id, drawings.value(area.Id)};
    Line::ColorLines(areas, question.period, question.type);
    return areas;
}

QList<Mach> readMachines(const QStringList &ids, const AreaTreeQuestion &question) {
    if (ids.isEmpty())
        return {};
    QList<Mach> machines = MachSet::LoadByIds(ids, true, true);
    // The current state has a colour of its own, whatever figure is asked for.
    Mach::ColorMachines(machines, question.period, question.period == 0 ? 0 : question.type);
    return machines;
}

// What the program keeps of an area is read anew when the area holds something else now.
void DetectAreaChanges(const AreaTreeQuestion &question, const AreaTree &tree) {
    static sides::Own<QHash<QString, QStringList>> known; // members by area; the topmost ones by the empty id
    QHash<QString, QStringList> received;
    for (const Line &area : tree.areas)
        received.insert(area.Id, area.Elements.split(u',', Qt::SkipEmptyParts));
    // Only a question without an area asks from the top. For other questions the members kept
    // under the empty id stay as they were.
    if (question.area.isEmpty()) {
        for (const AreaTree::Child &child : tree.children) {
            if (child.parentPath.isEmpty())
                received[QString()] << child.id;
        }
    }
    for (auto [area, members] : received.asKeyValueRange()) {
        // Sorting keeps a mere change of order from counting: B, A after A, B clears nothing, but
        // A, C does. The exchange stores the new members and returns the former ones; an area met
        // for the first time counts as empty before.
        members.sort();
        if (std::exchange((*known)[area], members) != members) {
            modMain::ClearAreaListCache(area); // all of them for the topmost ones
            modMain::ClearMachineListCache(area);
        }
    }
}

} // namespace

bool ParseAreaTree(const QString &data, AreaTree &tree, QString &error) {
    try {
        JsonBag document;
        document.setJSON(data);
        tree.children += childrenIn(document);
        tree.areas = recordsIn<Line>(document, "areas");
        tree.machines = recordsIn<Mach>(document, "processes");
        return true;
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        return false;
    }
}

bool RequestAreaTree(const AreaTreeQuestion &question, AreaTree &tree, QString &error) {
    static sides::Own<bool> asking;
    error.clear();
    // A question that comes while another is under way is turned down with an empty error text.
    // busy sets the flag back however the function is left.
    if (*asking)
        return false;
    const ScopedValue busy(*asking, true);
    RestClient client;
    client.setAPIHost(program().company.CurrentAPIHostClient);
    const auto ask = [&] {
        // Each attempt starts with an empty tree, because ParseAreaTree appends to children and
        // those of a failed first attempt would remain. The query is also built anew, with the
        // session hash of that moment.
        tree = {};
        const auto data = RestClient::dataOf(client.GetRequest(u"tree"_s, queryOf(question)), error);
        return data && ParseAreaTree(*data, tree, error);
    };
    // A server that refuses may only have forgotten the session; one that is silent would be so again.
    const bool done = ask() || (client.answered() && RenewApiSession(error) && ask());
    if (done)
        DetectAreaChanges(question, tree);
    // What is known is kept per side, so the windows have to compare for themselves. They get
    // copies, as the call may run after this function has returned.
    if (done && sides::isReader())
        sides::tellWindows([question, tree] { DetectAreaChanges(question, tree); });
    return done;
}

AreaTree ReadAreaTree(const AreaTreeQuestion &question, const QString &person, const QString &device) {
    const VisiblePlant plant(question.area, question.recursive, person, device);
    QStringList areaIds, machineIds;
    // The area asked for is no entry of its own below, so it is added here if it may be seen.
    if (plant.maySee(question.area))
        areaIds << question.area;
    for (const VisiblePlant::Entry &entry : plant.entries())
        (entry.type == VisiblePlant::Area ? areaIds : machineIds) << entry.id;
    AreaTree tree;
    for (const Line &area : readAreas(areaIds, question))
        tree.areas.insert(area.Id, area);
    for (const Mach &machine : readMachines(machineIds, question))
        tree.machines.insert(machine.Id, machine);
    // Comes after both loads, because the descriptions are taken from the loaded records. An entry
    // whose record wasn't found still becomes a child, with the Desc of a default record.
    for (const VisiblePlant::Entry &entry : plant.entries()) {
        const bool isArea = entry.type == VisiblePlant::Area;
        tree.children.append({entry.parent, entry.id,
                              isArea ? tree.areas.value(entry.id).Desc : tree.machines.value(entry.id).Desc,
                              quint8(entry.type)});
    }
    return tree;
}

QList<Mach> ProcessesOfArea(const QString &area, const AreaTree &tree) {
    QList<Mach> machines;
    for (const AreaTree::Child &child : tree.children) {
        // The last part of the path is the area directly above: "P1|L4" gives L4, so machines in
        // areas further down are left out. A child without a record in the tree is passed over.
        if (child.type == 1 && child.parentPath.section(u'|', -1) == area && tree.machines.contains(child.id))
            machines.append(tree.machines.value(child.id));
    }
    return machines;
}

} // namespace modGUI_Uti
