// What the station has to say to a person: it stands in the register, and pops up.
#pragma once
#include <QString>

namespace personMessages {

struct About {
    QString machine;
    QString link; // table code and id of a record
    QString when; // stamp of what has happened
};
// The text is "translated key: details".
void write(const QString &person, const QString &key, const QString &details, const About &about);

} // namespace personMessages
