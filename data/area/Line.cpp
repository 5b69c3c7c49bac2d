/*
 * Reads single areas through LineSet and turns them into text: a tab-separated row for lists and a
 * JSON form for export and import. Both forms follow the key order of Properties and add the
 * members that are no columns by hand, so a change of a column has to be checked against all of
 * them.
 */
#include "data/area/Line.h"

#include "data/area/LineSet.h"
#include "data/area/links.h"
#include "data/machine/MachSet.h"
#include "data/recordJson.h"

using namespace Qt::StringLiterals;

// When nothing is found the object keeps its former contents.
bool Line::LoadRecord(const QString &id) {
    return LineSet::LoadById(id, *this);
}

QString Line::GetDescById(const QString &id) {
    const EdbRows rows({.table = u"Line"_s, .fields = u"Desc"_s, .where = u"Id="_s + sqlText(id)});
    return rows ? rows.text("Desc") : QString();
}

// An unknown id gives OfMachines as well, so the result doesn't prove that the area exists.
quint8 Line::GetTypeById(const QString &id) {
    const EdbRows rows({.table = u"Line"_s, .fields = u"eType"_s, .where = u"Id="_s + sqlText(id)});
    return rows ? quint8(rows.integer("eType")) : quint8(OfMachines);
}

QList<Mach> Line::GetMachs() const {
    return eType == OfMachines ? MachSet::LoadByIds(links::ids(Elements), true, true) : QList<Mach>();
}

// --- Forms as text

QString Line::Properties() {
    return u"id,description,type,elements,formula,y0,g0,y1,g1,y2,g2,y3,g3,y4,g4,y5,g5,y6,g6,y7,g7,background,"
           "width,height,wbs,driverip,scheduled,archived,color,label,oee,state,graphic"_s.replace(u',',
                                                                                                  u'\t');
}

QString Line::ToStr() const {
    QStringList texts = record::texts(*this, record::Numbers::Plain);
    // The index comes from the column list, which has no Elements, so the move must precede the
    // insertion. Id, Desc, Alg, ... becomes Id, Desc, eType, Elements, Alg, ... as in Properties.
    texts.move(record::columnNames<Line>().indexOf(u"eType"_s), 2);
    texts.insert(3, Elements);
    return (texts << Represent).join(u'\t');
}

QString Line::ExportToJSON() const {
    JsonBag values;
    record::forEachColumn<Line>(
        [&](const auto &column) { values.setItem(record::exportName(column), this->*column.member); });
    values.setItem(u"elements"_s, Elements);
    values.setItem(u"color"_s, VisColor);
    values.setItem(u"label"_s, VisLabel);
    values.setItem(u"oee"_s, OEE.ExportToJSON());
    values.setItem(u"state"_s, State.ExportToJSON());
    values.setItem(u"graphic"_s, Graphic.EportToJSON());
    JsonBag document;
    // Copying by key gives the document the order of Properties. A new column is exported only
    // once its export name stands there too.
    for (const QString &key : Properties().split(u'\t'))
        document.setItem(key, values.Item(key));
    return document.JSON();
}

void Line::ImportFromJSON(const QString &json) {
    JsonBag document;
    try {
        document.setJSON(json);
    } catch (const RunTimeError &) {
        return;
    }
    record::forEachColumn<Line>([&](const auto &column) {
        record::tryJsonItem(document, record::exportName(column), this->*column.member);
    });
    record::tryJsonItem(document, u"elements"_s, Elements);
    record::tryJsonItem(document, u"color"_s, VisColor);
    record::tryJsonItem(document, u"label"_s, VisLabel);
    record::tryJsonPart(document, u"oee"_s, OEE);
    record::tryJsonPart(document, u"state"_s, State);
    record::tryJsonPart(document, u"graphic"_s, Graphic);
}
