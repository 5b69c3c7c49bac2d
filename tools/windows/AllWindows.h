// Every window of the programs by its name: for pictures (tools/shot) and for the test that walks them all.
//
// Each window has a source file beside this one, which adds its entries:
//     static const Windows windows{window<frmCalendar>("frmCalendar", [](frmCalendar &form) { ... })};
#pragma once
#include "platform/ui/Form.h"

#include <functional>
#include <memory>

struct WindowEntry {
    QString name; // of the window; ".what" behind it tells another state of it
    std::function<std::unique_ptr<ui::Form>()> make;
    std::function<void(ui::Form &)> showAgain; // the same state, in a window that make() gave
};

// By name.
QList<WindowEntry> allWindows();
// Windows show their ways to each other, as in the program. Nobody answers their questions.
void connectWindows();

// Adds entries when the program starts.
struct Windows {
    Windows(std::initializer_list<WindowEntry> entries);
};

// A window that is loaded and then brought into the state that the picture shows.
template <typename Form>
WindowEntry window(const char *name, const std::function<void(Form &)> &prepare) {
    return {QString::fromLatin1(name),
            [prepare] {
                auto form = std::make_unique<Form>();
                form->load();
                prepare(*form);
                return form;
            },
            [prepare](ui::Form &form) { prepare(static_cast<Form &>(form)); }};
}
