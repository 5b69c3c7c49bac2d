// The options of the settings document, page by page, and what follows from their description.
#pragma once
#include "console/Option.h"
#include "platform/ui/Form.h"

#include <QDateTime>
#include <QHash>

namespace ui {
class ComboBox;
}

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
constexpr int supervisor = 5;
// The entries of one monitor; they belong to its record, not to the settings.
const std::vector<Row> &monitorFields();
const Row &monitorSwitches();

// The frames of a page, in their columns.
layout::Item columnsOf(const Page &page);

// The control that a description names.
template <typename T = ui::Widget>
T &at(const ui::Form &form, const char *control) {
    const Place place = placeOf(QLatin1StringView(control));
    return *form.find<T>(place.name, place.index);
}

QString textIn(const ui::Form &form, const char *entry);
bool isTicked(const ui::Form &form, const char *box);

// In the order of the pages.
void forEach(const std::function<void(const Option &option, const Group &group)> &visit);

int boxesOf(const Option &option); // seven for the days of a week

// After a box was ticked: who needs it answers, who doesn't is grey, as is what is not ready.
void followBoxes(ui::Form *form, const std::function<bool(const Option &option)> &isReady);

// Where options are kept: in the table Conf, or where the supervisor service has its own.
enum class Store { Table, Supervisor };
using Values = QList<std::pair<QString, QString>>;
// Shows the stored values, or the standard where there is none. The keys of those that can't be shown, which
// have their standard as well.
QStringList showValues(ui::Form *form, const QHash<QString, QString> &stored, Store store = Store::Table);
// One of them anew.
void showValue(ui::Form *form, const QString &key, const QString &value);
// What the controls hold, as it is stored. Throws at a text that has no stored form.
Values enteredValues(ui::Form *form, Store store = Store::Table);

// The entry of that text; a value that the list doesn't know joins it, so that it stays until another one is
// chosen.
void showEntry(ui::ComboBox &list, const QString &text);
// The whole text as a number, halves to the even neighbour. Throws.
int wholeNumber(const QString &text);
QString withSeconds(const QDateTime &date); // also at midnight

} // namespace console::settings
