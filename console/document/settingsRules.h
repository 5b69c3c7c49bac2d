// What must hold before the settings of a document are stored.
#pragma once
#include "console/document/settings.h"

#include <optional>

namespace console::settings {

// How a person is told: the message in front of the page with the entry, with the sign of a stop, or before
// that page is shown.
enum class Telling { Warning, Stop, BeforePage };

struct Fault {
    Place entry;
    QString message;
    Telling telling = Telling::Warning;
};

// The first rule that doesn't hold. Rules may correct their entry: upper case, the two digits of an hour.
// What is not ready is not checked.
std::optional<Fault> firstFault(ui::Form *form, const std::function<bool(const QString &control)> &isReady);

} // namespace console::settings
