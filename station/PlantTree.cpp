/*
 * Reads the area tree for one viewer and turns it into a JSON document of arrays. A scoped object
 * first makes that person and the theme of that terminal the current ones of the whole program,
 * and clears both when the call ends. The request therefore works on shared state: a second one
 * must not start in between.
 */
#include "station/PlantTree.h"

#include "core/system/ProgramState.h"
#include "data/area/plantTree.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"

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
    // Runs also when the reading throws. It sets nobody and theme 0, not what was there before, so
    // a view inside another would leave the outer one without its person.
    ~ViewOf() {
        SetCurrentPerson({});
        program().device.Theme = 0;
    }
    ViewOf(const ViewOf &) = delete;
    ViewOf &operator=(const ViewOf &) = delete;
};

} // namespace

JsonBagPtr PlantTree::data(const Request &request) {
    // Needs its name: a temporary would end with this statement, before the tree is read.
    const ViewOf view(request.person, request.device);
    const modGUI_Uti::AreaTree plant = modGUI_Uti::ReadAreaTree({.area = request.area,
                                                                 .period = request.period,
                                                                 .type = request.type,
                                                                 .recursive = request.recursive},
                                                                request.person, request.device);
    auto document = std::make_shared<JsonBag>();
    const JsonBagPtr parents = document->AddNewArray("parentids");
    const JsonBagPtr ids = document->AddNewArray("childids");
    const JsonBagPtr descriptions = document->AddNewArray("childdescs");
    const JsonBagPtr types = document->AddNewArray("childtypes");
    const JsonBagPtr areas = document->AddNewArray("areas");
    const JsonBagPtr machines = document->AddNewArray("processes");
    for (const Line &area : plant.areas)
        areas->setItemJSON(nullptr, area.ExportToJSON());
    for (const Mach &machine : plant.machines)
        machines->setItemJSON(nullptr, machine.ExportToJSON());
    // Each pass adds to all four arrays, so that one index means the same child in each.
    for (const auto &child : plant.children) {
        parents->setItem(nullptr, child.parentPath);
        ids->setItem(nullptr, child.id);
        descriptions->setItem(nullptr, child.description);
        types->setItem(nullptr, int(child.type));
    }
    return document;
}
