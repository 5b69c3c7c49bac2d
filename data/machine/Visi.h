// The camera of a monitored signal (table Visi), and what is watched in its pictures (table Viar).
#pragma once
#include "core/db/Record.h"

#include <optional>

// An area of the picture. Its edges are fractions of the width and, from the top, of the height.
struct Viar {
    qint32 Id_Moni = 0;
    QString Id; // the stamp when it was made and three letters: they are evaluated in this order
    quint8 ObjType = 0;
    double x1 = 0;
    double y1 = 0;
    double x2 = 0;
    double y2 = 0;
    quint8 LowGreat = 0;
    double Threshold = 0;
    quint8 AndOr = 0;

    static constexpr const char *table = "Viar";
    static constexpr auto columns() {
        return record::columns<Viar>({{"Id_Moni", &Viar::Id_Moni},
                                      {"Id", &Viar::Id},
                                      {"ObjType", &Viar::ObjType},
                                      {"x1", &Viar::x1},
                                      {"y1", &Viar::y1},
                                      {"x2", &Viar::x2},
                                      {"y2", &Viar::y2},
                                      {"LowGreat", &Viar::LowGreat},
                                      {"Threshold", &Viar::Threshold},
                                      {"AndOr", &Viar::AndOr}});
    }

    // Throws when the database doesn't answer.
    static QList<Viar> LoadByMoni(int monitor);
};

struct Visi {
    qint32 Id_Moni = 0;
    QString DriverIP; // place in the list of the computer's cameras, or address of one in the network
    qint16 CapWidth = 160;
    qint16 CapHeight = 120;
    qint16 CapRate = 160; // milliseconds from picture to picture
    qint16 ProWidth = 160;
    qint16 ProHeight = 120;

    static constexpr const char *table = "Visi";
    static constexpr auto columns() {
        return record::columns<Visi>({{"Id_Moni", &Visi::Id_Moni},
                                      {"DriverIP", &Visi::DriverIP},
                                      {"CapWidth", &Visi::CapWidth},
                                      {"CapHeight", &Visi::CapHeight},
                                      {"CapRate", &Visi::CapRate},
                                      {"ProWidth", &Visi::ProWidth},
                                      {"ProHeight", &Visi::ProHeight}});
    }

    // Nothing: the monitor has none yet. Throws when the database doesn't answer.
    static std::optional<Visi> LoadByMoni(int monitor);
};

// A camera and its areas, as one console has read them.
struct StoredCamera {
    std::optional<Visi> camera;
    QList<Viar> areas;

    static StoredCamera Load(int monitor); // throws when the database doesn't answer
    // All of it or nothing. Nothing, too, when another console has stored something since this was read: then
    // this is what that one has stored. These rows are the console's alone, so nobody is told.
    bool Replace(const Visi &camera, const QList<Viar> &areas, QString &error);
};
