// What a person typed where a number belongs.
#pragma once
#include <QString>

// The longest beginning that is a number with a point; blanks don't count. 0 when there is none.
double leadingNumber(const QString &text);
