// What the figures of machines and areas are measured by.
#pragma once
#include "core/db/Record.h"

// Yellow and green limits in percent: availability, performance, quality, operative availability, number of
// failures, MTBF, MTTR, OCE. Base of the records that have them.
struct Targets {
    float Y0 = 0;
    float G0 = 0;
    float y1 = 0;
    float G1 = 0;
    float y2 = 0;
    float G2 = 0;
    float Y3 = 0;
    float G3 = 0;
    float Y4 = 0;
    float G4 = 0;
    float Y5 = 0;
    float G5 = 0;
    float Y6 = 0;
    float G6 = 0;
    float Y7 = 0;
    float G7 = 0;

    // What some of them make together.
    struct Together {
        double OEE;
        double operativeOEE;
        double OPCE;
    };
    Together yellow() const { return together(Y0, y1, y2, Y3, Y7); }
    Together green() const { return together(G0, G1, G2, G3, G7); }

    static constexpr auto columns() {
        return record::columns<Targets>({{"Y0", &Targets::Y0},
                                         {"G0", &Targets::G0},
                                         {"Y1", &Targets::y1},
                                         {"G1", &Targets::G1},
                                         {"Y2", &Targets::y2},
                                         {"G2", &Targets::G2},
                                         {"Y3", &Targets::Y3},
                                         {"G3", &Targets::G3},
                                         {"Y4", &Targets::Y4},
                                         {"G4", &Targets::G4},
                                         {"Y5", &Targets::Y5},
                                         {"G5", &Targets::G5},
                                         {"Y6", &Targets::Y6},
                                         {"G6", &Targets::G6},
                                         {"Y7", &Targets::Y7},
                                         {"G7", &Targets::G7}});
    }

private:
    static Together together(double availability, double performance, double quality, double operative,
                             double oce) {
        const double made = performance * quality / 10000;
        return {availability * made, operative * made, oce * operative * made / 100};
    }
};
