#pragma once
#include <QString>

// A typed id as it is stored. Letter by letter: ß has no capital, and would become two others.
inline QString inCapitals(QString text) {
    for (QChar &letter : text)
        letter = letter.toUpper();
    return text;
}
