// Stored OEE figures for six periods: 0 the current shift, 1 to 5 the configured periods. The central station
// computes them, for machines (Oees) and for areas (OeeL).
#pragma once
#include "core/db/Record.h"

struct OeeFigures {
    QString Id; // machine or area
    // Time base; 0: no data
    float OEE0TT = 0;
    float OEE1TT = 0;
    float OEE2TT = 0;
    float OEE3TT = 0;
    float OEE4TT = 0;
    float OEE5TT = 0;
    // Availability, 1 is 100 %
    float OEE0A = 0;
    float OEE1A = 0;
    float OEE2A = 0;
    float OEE3A = 0;
    float OEE4A = 0;
    float OEE5A = 0;
    // Operative availability
    float OEE0O = 0;
    float OEE1O = 0;
    float OEE2O = 0;
    float OEE3O = 0;
    float OEE4O = 0;
    float OEE5O = 0;
    // Performance
    float OEE0P = 0;
    float OEE1P = 0;
    float OEE2P = 0;
    float OEE3P = 0;
    float OEE4P = 0;
    float OEE5P = 0;
    // Quality
    float OEE0Q = 0;
    float OEE1Q = 0;
    float OEE2Q = 0;
    float OEE3Q = 0;
    float OEE4Q = 0;
    float OEE5Q = 0;
    QString OEELastUpdate;

    static constexpr auto columns() {
        return record::columns<OeeFigures>(
            {{"Id", &OeeFigures::Id},         {"OEE0TT", &OeeFigures::OEE0TT},
             {"OEE1TT", &OeeFigures::OEE1TT}, {"OEE2TT", &OeeFigures::OEE2TT},
             {"OEE3TT", &OeeFigures::OEE3TT}, {"OEE4TT", &OeeFigures::OEE4TT},
             {"OEE5TT", &OeeFigures::OEE5TT}, {"OEE0A", &OeeFigures::OEE0A},
             {"OEE1A", &OeeFigures::OEE1A},   {"OEE2A", &OeeFigures::OEE2A},
             {"OEE3A", &OeeFigures::OEE3A},   {"OEE4A", &OeeFigures::OEE4A},
             {"OEE5A", &OeeFigures::OEE5A},   {"OEE0O", &OeeFigures::OEE0O},
             {"OEE1O", &OeeFigures::OEE1O},   {"OEE2O", &OeeFigures::OEE2O},
             {"OEE3O", &OeeFigures::OEE3O},   {"OEE4O", &OeeFigures::OEE4O},
             {"OEE5O", &OeeFigures::OEE5O},   {"OEE0P", &OeeFigures::OEE0P},
             {"OEE1P", &OeeFigures::OEE1P},   {"OEE2P", &OeeFigures::OEE2P},
             {"OEE3P", &OeeFigures::OEE3P},   {"OEE4P", &OeeFigures::OEE4P},
             {"OEE5P", &OeeFigures::OEE5P},   {"OEE0Q", &OeeFigures::OEE0Q},
             {"OEE1Q", &OeeFigures::OEE1Q},   {"OEE2Q", &OeeFigures::OEE2Q},
             {"OEE3Q", &OeeFigures::OEE3Q},   {"OEE4Q", &OeeFigures::OEE4Q},
             {"OEE5Q", &OeeFigures::OEE5Q},   {"OEELastUpdate", &OeeFigures::OEELastUpdate}});
    }

    struct Factors {
        float A = 0;
        float O = 0;
        float P = 0;
        float Q = 0;
    };
    Factors GetOEEByPeriod(int period) const;

    enum Figure { OEE, OperativeOEE, OperativeAvailability, Availability, Performance, Quality };
    // 1 is 100 %. An unknown figure is 0; the time base stays as it was for an unknown period.
    float GetOEE(int period, int figure, float &timeBase) const;
    // In percent; the time base stays as it was for an unknown figure, too.
    float GetPercent(int period, int figure, float &timeBase) const;

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);
};
