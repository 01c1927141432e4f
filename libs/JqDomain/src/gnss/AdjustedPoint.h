#pragma once

#include "gnss/GnssValues.h"

#include <string>

namespace JqDomain::Gnss {

/// One point of an adjusted network.
struct AdjustedPoint {
    std::string name;
    Triple xyz{};
    Triple local{};    // east, north, up from the datum point's approximate position
    Triple geodetic{}; // latitude, longitude, height; only in a positioned result

    Covariance cofactor{};
    double horizontalCofactor = 0; // √(q_ee + q_nn)
    double verticalCofactor = 0;   // √q_uu
    bool horizontalHeld = false;
    bool verticalHeld = false;

    bool precisionValid = false; // the values below, scaled by sigma0, exist
    Covariance covariance{};
    double sigmaEast = 0;
    double sigmaNorth = 0;
    double sigmaUp = 0;
    double sigmaHorizontal = 0;
    double sigmaVertical = 0;
    double sigmaTotal = 0;

    bool hasPlane = false;
    bool hasHeight = false; // plane[2] is a usable normal height
    Triple plane{};         // north, east, height on the target plane
};

} // namespace JqDomain::Gnss
