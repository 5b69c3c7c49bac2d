// What an area shows now (table LinS): the colour role of each indicator and a video. The central station
// writes it; programs create and delete the row.
#pragma once
#include "data/machine/SignalRoles.h"

struct Lins : SignalRoles {
    QString Id_Line;
    QString Video; // file name
    QString Since; // stamp from which the video's position counts

    static constexpr const char *table = "LinS";
    static constexpr auto columns() {
        return record::joined<Lins>(
            record::columns<Lins>(
                {{"Id_Line", &Lins::Id_Line, "Id"}, {"Video", &Lins::Video}, {"Since", &Lins::Since}}),
            SignalRoles::columns());
    }
    static QString Properties();

    bool LoadById(const QString &line);
    static bool Create(const QString &line, QString *error = nullptr);

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);
};
