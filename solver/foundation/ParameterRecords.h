#pragma once

#include "foundation/RecordList.h"

#include <array>
#include <tuple>

// The unknowns of a solution beside the rover position. Epoch ranges include both ends.

namespace mostrane {

/// The ambiguity of one satellite against its reference, over an arc without a cut.
struct AmbiguityPara {
    int status = 0; // the class: 0 ordinary, 1 down-weighted GLONASS, 4 down-weighted Galileo
    int satellite = 0;
    int firstEpoch = -1;
    int lastEpoch = -1;
    /// GLONASS only: the reference satellite's own single-difference ambiguity per frequency, which
    /// does not cancel because the wavelengths differ. Whole cycles.
    std::array<double, 2> referenceAmbiguity{};

    bool operator<(const AmbiguityPara& other) const
    {
        return std::tie(firstEpoch, lastEpoch, satellite) <
               std::tie(other.firstEpoch, other.lastEpoch, other.satellite);
    }
};

class AmbiguityParaList : public RecordList<AmbiguityPara, "AmbiguityList"> {
public:
    void Sort() { std::sort(begin(), end()); }
};

/// A span of epochs with its own troposphere estimates, in metres.
struct SdZwdPara {
    int firstEpoch = -1;
    int lastEpoch = -1;
    double roverDelay = 0; // below 60 km only the difference of these two means anything
    double baseDelay = 0;
    double differencedDelay = 0; // estimated in their place: rover minus base
    double northGradient = 0;
    double eastGradient = 0;
};
using SdZwdParaList = RecordList<SdZwdPara, "SdZwdParaList">;

/// Where the records that cover one satellite at one epoch stand.
struct AmbIdx {
    int satellite = 0;
    int resultIndex = 0;    // in the ambiguities of the solution being built
    int wideLaneIndex = 0;  // in those of the wide-lane solution; -1 unless the mode is Lc
    int parameterIndex = 0; // in the AmbiguityParaList; -1 when there is none
};

} // namespace mostrane
