// What belongs to a person besides the record: where they work, what they see and answer for, their
// dashboards. Records of what happened keep the person's identifier for ever.
#pragma once
#include <QString>

namespace belongings {

// Nobody inherits it by getting the same identifier later.
bool remove(const QString &person, QString *error = nullptr);
// To the same person's new identifier.
bool move(const QString &former, const QString &now, QString *error = nullptr);

} // namespace belongings
