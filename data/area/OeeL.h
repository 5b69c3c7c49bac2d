// Stored OEE figures of an area (table OEEL).
#pragma once
#include "data/machine/OeeFigures.h"

struct OeeL : OeeFigures {
    static constexpr const char *table = "OEEL";

    bool GetRecord(const QString &line);
    // The same as GetOEE in percent, from the table. Without a row everything stays as it was.
    static double GetOEE2(const QString &line, int period, int figure, float &timeBase, QString &lastUpdate);

    static bool Create(const QString &line, QString *error = nullptr);
};
