// What an area shows now (table LinS): the colour role of each indicator and a video. The central station
// writes it; programs create and delete the row.
#pragma once
#include "core/db/Record.h"

struct Lins {
    QString Id_Line;
    QString Video; // file name
    QString Since; // stamp from which the video's position counts
    // Colour roles; 0: no signal.
    quint8 Sch_Col = 0;
    quint8 Pro_Col = 0;
    quint8 Ti0_Col = 0;
    quint8 Ti1_Col = 0;
    quint8 Ti2_Col = 0;
    quint8 Co0_Col = 0;
    quint8 Co1_Col = 0;
    quint8 Co2_Col = 0;
    quint8 Aut_Col = 0;
    quint8 SPC0_Col = 0;
    quint8 SPC1_Col = 0;

    static constexpr const char *table = "LinS";
    static constexpr auto columns() {
        return std::tuple{Column{"Id_Line", &Lins::Id_Line, "Id"}, Column{"Video", &Lins::Video},
                          Column{"Since", &Lins::Since},           Column{"Sch_Col", &Lins::Sch_Col},
                          Column{"Pro_Col", &Lins::Pro_Col},       Column{"Ti0_Col", &Lins::Ti0_Col},
                          Column{"Ti1_Col", &Lins::Ti1_Col},       Column{"Ti2_Col", &Lins::Ti2_Col},
                          Column{"Co0_Col", &Lins::Co0_Col},       Column{"Co1_Col", &Lins::Co1_Col},
                          Column{"Co2_Col", &Lins::Co2_Col},       Column{"Aut_Col", &Lins::Aut_Col},
                          Column{"SPC0_Col", &Lins::SPC0_Col},     Column{"SPC1_Col", &Lins::SPC1_Col}};
    }
    static QString Properties();

    bool LoadById(const QString &line);
    static bool Create(const QString &line, QString *error = nullptr);

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);
};
