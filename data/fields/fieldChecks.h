// What the value of a user-defined field must be like, and how it is stored and shown.
#pragma once
#include "data/fields/FieldSet.h"

namespace modFields {

// Does a number meet one of the conditions of its value list? Always, if there are none. They are handed out.
bool CheckValueConditions(const QString &variable, const QString &valueList, const QString &value,
                          QStringList &conditions);

bool isDateType(int type);
// Dates become stamps, or empty where they are none; links lose the characters that changes can't carry.
QString storedText(const QString &typed, int type);
// What a result of an inspection is stored as: its numbers have a point, whoever enters them.
QString resultText(const QString &text, int type);
// A text from before the type was changed stays as it is.
QString shownText(const Field &field, const QString &stored);

// What a mandatory field is mandatory for: the state of a self-inspection, or its final check.
struct Stage {
    int status = 0; // 1 to 3
    bool isFinalCheck = false;
};
bool isMandatoryAt(const Field &field, const Stage &stage);
bool isLeftEmpty(const Field &field); // locked fields are nobody's to fill

} // namespace modFields
