// Every window of the programs by its name.
#pragma once
#include "platform/ui/Form.h"

#include <functional>
#include <memory>

struct WindowEntry {
    QString name;
    std::function<std::unique_ptr<ui::Form>()> make;
};

// A new window gets its line here, and with it the test of all windows and its pictures.
const QList<WindowEntry> &allWindows();
