// Published factors of control charts, by the number of values in a sample.
#pragma once

namespace modSPCCommon {

// The control limits of the range chart are these times the mean range.
float FactorD3(int sampleSize); // 0 up to 6 values: there is no lower limit
float FactorD4(int sampleSize);

} // namespace modSPCCommon
