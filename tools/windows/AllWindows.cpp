#include "tools/windows/AllWindows.h"
#include "app/programLife.h"
#include "core/lang/VarnekLan.h"
#include "data/fields/newFieldValues.h"

static QList<WindowEntry> &entries() {
    static QList<WindowEntry> all;
    return all;
}

Windows::Windows(std::initializer_list<WindowEntry> added) {
    entries() += QList<WindowEntry>(added);
}

QList<WindowEntry> allWindows() {
    QList<WindowEntry> sorted = entries();
    std::sort(sorted.begin(), sorted.end(),
              [](const WindowEntry &a, const WindowEntry &b) { return a.name < b.name; });
    return sorted;
}

void connectWindows() {
    modMain::connectParts();
    VarnekLan::messageBox = {};
    modFieldsGen::keypad = {};
}
