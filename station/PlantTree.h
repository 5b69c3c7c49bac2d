// The plant as the main window shows it to one person at one terminal: areas, machines, colours and labels.
#pragma once
#include "comm/JsonBag.h"

namespace PlantTree {

struct Request {
    QString person;
    QString device;
    QString area;   // empty: the topmost ones
    int period = 0; // 0 the present state, 1 the current shift, then the configured periods
    int type = 0;   // of indicator
    bool recursive = false;
};
// Six arrays: four parallel ones for the tree, then the areas and the machines that occur in it, each once.
JsonBagPtr data(const Request &request);

} // namespace PlantTree
