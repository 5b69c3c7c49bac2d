#include "station/PlantTree.h"

#include "core/system/ProgramState.h"
#include "data/area/LineSet.h"
#include "data/machine/Devi.h"
#include "data/machine/MachSet.h"
#include "data/people/Pers.h"
#include "station/VisiblePlant.h"

using namespace Qt::StringLiterals;

namespace {

// Language and colours depend on who looks at which terminal.
class ViewOf {
public:
    ViewOf(const QString &person, const QString &device) {
        Pers viewer;
        viewer.LoadById(person);
        SetCurrentPerson(viewer);
        Devi terminal;
        record::loadById(device, terminal);
        program().device.Theme = terminal.Theme;
    }
    ~ViewOf() {
        SetCurrentPerson({});
        program().device.Theme = 0;
    }
    ViewOf(const ViewOf &) = delete;
    ViewOf &operator=(const ViewOf &) = delete;
};

QList<Line> readAreas(const QStringList &ids, const PlantTree::Request &request) {
    QHash<QString, QList<GrLi>> drawings;
    for (const GrLi &element :
         record::load<GrLi>({.table = u"GrLi"_s, .where = u"Id_Line IN ("_s + sqlTextList(ids) + u')'}))
        drawings[element.Id_Line] << element;
    QList<Line> areas = LineSet::LoadByIds(ids, true, true);
    for (Line &area : areas)
        area.Graphic = {area.Id, drawings.value(area.Id)};
    Line::ColorLines(areas, request.period, request.type);
    return areas;
}

QList<Mach> readMachines(const QStringList &ids, const PlantTree::Request &request) {
    QList<Mach> machines = MachSet::LoadByIds(ids, true, true);
    // The current state has a colour of its own, whatever figure is asked for.
    Mach::ColorMachines(machines, request.period, request.period == 0 ? 0 : request.type);
    return machines;
}

} // namespace

JsonBagPtr PlantTree::data(const Request &request) {
    const ViewOf view(request.person, request.device);
    const VisiblePlant plant(request);
    QStringList areaIds;
    if (plant.maySee(request.area))
        areaIds << request.area;
    QStringList machineIds;
    for (const VisiblePlant::Entry &entry : plant.entries())
        (entry.type == VisiblePlant::Area ? areaIds : machineIds) << entry.id;

    auto document = std::make_shared<JsonBag>();
    const JsonBagPtr parents = document->AddNewArray("parentids");
    const JsonBagPtr ids = document->AddNewArray("childids");
    const JsonBagPtr descriptions = document->AddNewArray("childdescs");
    const JsonBagPtr types = document->AddNewArray("childtypes");
    const JsonBagPtr areas = document->AddNewArray("areas");
    const JsonBagPtr machines = document->AddNewArray("processes");
    QHash<QString, QString> texts;
    for (const Line &area : readAreas(areaIds, request)) {
        areas->setItemJSON(nullptr, area.ExportToJSON());
        texts[area.Id] = area.Desc;
    }
    for (const Mach &machine : readMachines(machineIds, request)) {
        machines->setItemJSON(nullptr, machine.ExportToJSON());
        texts[machine.Id] = machine.Desc;
    }
    for (const VisiblePlant::Entry &entry : plant.entries()) {
        parents->setItem(nullptr, entry.parent);
        ids->setItem(nullptr, entry.id);
        descriptions->setItem(nullptr, texts.value(entry.id));
        types->setItem(nullptr, int(entry.type));
    }
    return document;
}
