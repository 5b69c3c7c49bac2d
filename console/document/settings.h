// The options of the settings document, page by page, and what follows from their description.
#pragma once
#include "console/Option.h"

#include <QHash>

namespace console::settings {

struct Group {
    const char *name; // of its frame
    const char *caption;
    std::vector<Row> rows;
    const char *governor = ""; // all of it but this box itself answers while the box is ticked
};

struct Page {
    const char *caption;
    const char *content; // what its entry in the list of pages names
    const char *status;  // in the status bar while it is shown
    std::vector<std::vector<Group>> columns;
};

// The twelve pages of the document, in their order. Two hold more than options.
const std::vector<Page> &pages();
constexpr int activity = 0;
constexpr int monitor = 4;
// The entries of one monitor; they belong to its record, not to the settings.
const std::vector<Row> &monitorFields();
const Row &monitorSwitches();

// The frames of a page, in their columns.
layout::Item columnsOf(const Page &page);

// After a box was ticked: who needs it answers, who doesn't is grey.
void followBoxes(ui::Form *form);
// Shows the stored values, or the standard where there is none; and what the controls hold, to be stored.
using Values = QList<std::pair<QString, QString>>;
void showValues(ui::Form *form, const QHash<QString, QString> &stored);
Values enteredValues(ui::Form *form);

} // namespace console::settings
