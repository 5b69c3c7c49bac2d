// An element that is drawn on the picture of an area (table GrLi). The layout editor writes them.
#pragma once
#include "core/db/Record.h"

struct GrLi {
    QString Id;         // area-machine, area-area or a unique name
    QString Id_Line;    // area whose picture it stands on
    quint8 ObjType = 0; // 0 machine, 1 area, 2 free text; others are drawings
    quint8 GraType = 0; // 0 texts only, 1 line, 2 rectangle, 4 machine tile
    QString Text;       // free text
    QString Coords;     // points, as fractions of the picture
    bool TextMiddleShow = false;

    static constexpr const char *table = "GrLi";
    static constexpr auto columns() {
        return record::columns<GrLi>({{"Id", &GrLi::Id, "id"},
                                      {"Id_Line", &GrLi::Id_Line, "id_line"},
                                      {"ObjType", &GrLi::ObjType, "objtype"},
                                      {"GraType", &GrLi::GraType, "gratype"},
                                      {"Text", &GrLi::Text, "text"},
                                      {"Coords", &GrLi::Coords, "coords"},
                                      {"TextMiddleShow", &GrLi::TextMiddleShow, "textmiddleshow"}});
    }
    static QString Properties();

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);
};
