// Yellow and green limits of the indicators that colour a machine: availability, performance, quality,
// operative availability and OCE, in percent.
#pragma once

struct Targets {
    float Y0 = 0;
    float G0 = 0;
    float Y1 = 0;
    float G1 = 0;
    float Y2 = 0;
    float G2 = 0;
    float Y3 = 0;
    float G3 = 0;
    float Y7 = 0;
    float G7 = 0;
};

// Those of a machine, or of a product on a machine.
template <typename Record>
Targets targetsOf(const Record &record) {
    return {record.Y0, record.G0, record.y1, record.G1, record.y2,
            record.G2, record.Y3, record.G3, record.Y7, record.G7};
}
