// What was entered for a user-defined field. Definitions change while somebody answers: the answer knows its
// field, whatever place that has by now.
#pragma once
#include <QStringList>

struct FieldAnswer {
    QString field;    // its definition
    QString variable; // finds the field that has taken its place
    QStringList values;

    bool operator==(const FieldAnswer &) const = default;
};
using FieldAnswers = QList<FieldAnswer>;
