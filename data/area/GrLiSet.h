// All that is drawn on the picture of an area.
#pragma once
#include "data/area/GrLi.h"

struct GrLiSet {
    QString Id_Line;
    QList<::GrLi> GrLi;

    bool LoadByIdLine(const QString &line); // false when nothing is drawn

    // An object with one item: the area's id, and the elements as a text that holds a JSON array.
    QString EportToJSON() const;
    // An item without a name changes nothing but the id. An error throws; the elements then stay as they
    // were.
    void ImportFromJSON(const QString &json);
};
