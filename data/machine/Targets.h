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

    static constexpr auto columns() {
        return std::tuple{Column{"Y0", &Targets::Y0}, Column{"G0", &Targets::G0}, Column{"Y1", &Targets::y1},
                          Column{"G1", &Targets::G1}, Column{"Y2", &Targets::y2}, Column{"G2", &Targets::G2},
                          Column{"Y3", &Targets::Y3}, Column{"G3", &Targets::G3}, Column{"Y4", &Targets::Y4},
                          Column{"G4", &Targets::G4}, Column{"Y5", &Targets::Y5}, Column{"G5", &Targets::G5},
                          Column{"Y6", &Targets::Y6}, Column{"G6", &Targets::G6}, Column{"Y7", &Targets::Y7},
                          Column{"G7", &Targets::G7}};
    }
};
