/*
 * Loads the elements of one area's picture and carries them as JSON, in a bag with an item named
 * after the area.
 */
#include "data/area/GrLiSet.h"

#include "comm/JsonBag.h"

using namespace Qt::StringLiterals;

bool GrLiSet::LoadByIdLine(const QString &line) {
    Id_Line = line;
    GrLi = record::load<::GrLi>({.table = u"GrLi"_s, .where = u"Id_Line="_s + sqlText(line)});
    return !GrLi.isEmpty();
}

QString GrLiSet::EportToJSON() const {
    QStringList elements;
    for (const ::GrLi &element : GrLi)
        elements << element.ExportToJSON();
    JsonBag document;
    document.setItem(Id_Line, u'[' + elements.join(u',') + u']');
    return document.JSON();
}

void GrLiSet::ImportFromJSON(const QString &json) {
    JsonBag document;
    document.setJSON(json);
    // JsonBag counts its items from 1, the list below from 0. With several named items the last
    // one wins.
    for (int item = 1; item <= document.Count(); ++item) {
        Id_Line = document.Name(item).toString();
        if (Id_Line.isEmpty())
            continue;
        JsonBag array;
        array.setJSON(document.Item(item).toString());
        // Filled apart, so that an element that throws leaves the old list in place; Id_Line has
        // changed by then.
        QList<::GrLi> elements(array.Count());
        for (int element = 0; element < array.Count(); ++element)
            elements[element].ImportFromJSON(array.ItemJSON(element + 1));
        GrLi = elements;
    }
}
