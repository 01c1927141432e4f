#pragma once

#include "foundation/Positions.h"

#include <array>

namespace mostrane {

/// The broadcast ionosphere coefficients, in seconds per power of semicircles. The defaults serve
/// until a caller installs its own.
struct KlobucharParameters {
    std::array<double, 4> alpha = {5.5879e-9, 1.4901e-8, -5.9605e-8, -1.1921e-7};
    std::array<double, 4> beta = {77824, 32768, -65536, -262140};
};

/// The coefficients of the whole process; any thread may call these.
void SetKlobucharParameters(const KlobucharParameters& parameters);
KlobucharParameters CurrentKlobucharParameters();

/// The delay on L1 in metres by IS-GPS-200; 0 at or below the horizon and below -1000 m.
double KlobucharDelay(const KlobucharParameters& parameters, const BLHPosition& receiver,
                      double secondOfWeek, const AzEl& direction);

} // namespace mostrane
