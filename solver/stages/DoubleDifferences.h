#pragma once

#include "stages/Adjustment.h"
#include "stages/Tuning.h"

#include <span>

// The observations of the float and the fixed solution, and what both do with them.

namespace mostrane {

/// Observables per satellite and epoch: mode L1L2 has two.
constexpr int FrequencyCount(int mode)
{
    return mode == ModeL1L2 ? 2 : 1;
}

/// What a class of ambiguities (AmbRstInfo::status) multiplies the weights by.
constexpr double ClassWeight(int status)
{
    return status == 1   ? tuning::SparedGlonassWeight
           : status == 4 ? tuning::SparedGalileoWeight
                         : 1;
}

/// Below this weight an observation counts as rejected.
inline constexpr double LeastWeight = 1e-15;

/// The sigma of a double difference of weight 1, in metres.
double AprioriSigma(const SolveConfig& config, int mode);

/// From cofactors that begin with X, Y, Z; zero for data without noise.
kerv::dMatrix BaselineCovariance(const kerv::dMatrix& cofactors, const BaselineEstimate& estimate);

/// The sums of one pass over the observations used.
struct PassSums {
    int used = 0;
    std::array<int, 2> glonassUsed{}; // per frequency
    double squares = 0;               // l'l
    double weightedSquares = 0;       // l'Pl
};

/// Zeroes the counts and empties the residuals before a pass.
void ResetObservationCounts(DoubleDifferenceResult& result);

/// The parameters that lead every adjustment: the rover's X, Y, Z and, with GLONASS, per frequency
/// the receivers' phase bias in metres per megahertz between the channels.
struct CommonParameters {
    CommonParameters(const SolveData& data, int mode);

    XYZPosition rover;
    int biasCount;
    std::array<double, 2> biasRate{};

    int Count() const { return 3 + biasCount; }
    kerv::dMatrix Values() const;
    /// Gives up the bias rates for the rest of the run if the pass had no observation for one of
    /// them. Returns whether it did: the pass must then be repeated.
    bool DropUnobservedBiasRates(const PassSums& sums, SolveData& data);
    /// Ties the bias rates to 0, where two receivers of one maker have them. Those of two makers
    /// differ by up to 0.1 m/MHz; a whole cycle between neighbouring channels would be 0.33.
    void AddPriorConstraints(double aprioriSigma, NormalEquations& equations) const;
    /// Adds the first Count() rows; returns how far the rover moved.
    double Apply(const kerv::dMatrix& increment);
};

/// Tells which record of a list covers a satellite at an epoch.
class ArcIndex {
public:
    template <class Records>
    explicit ArcIndex(const Records& records)
    {
        for (int i = 0; i < records.count(); ++i)
            m_arcs.at(records[i].satellite)
                .push_back({records[i].firstEpoch, records[i].lastEpoch, i});
    }

    /// The position of the first such record, or -1.
    int Find(int sat, int epochIndex) const
    {
        for (const Arc& arc : m_arcs[sat]) {
            if (arc.firstEpoch <= epochIndex && epochIndex <= arc.lastEpoch)
                return arc.position;
        }
        return -1;
    }

private:
    struct Arc {
        int firstEpoch, lastEpoch, position;
    };
    std::array<std::vector<Arc>, MaxSatellite + 1> m_arcs;
};

/// One satellite's single difference in one combination.
struct SingleDifference {
    int sat = 0;
    Combination combination;
    SatModel model;
    double reduced = 0; // observed less model, in metres
};

/// A satellite against the reference of its slot.
struct DoubleDifference {
    SingleDifference own;
    const SingleDifference* reference = nullptr;
    int slot = 0;
    int record = 0;       // the position of its ambiguity
    double reduced = 0;   // metres: less all that is known, but still with that ambiguity
    double cycle = 0;     // metres per cycle of the ambiguity; in Lc the narrow lane
    double megahertz = 0; // the partial by the bias rate; 0 outside GLONASS

    XYZPosition PositionPartials() const
    {
        return own.model.lineOfSight - reference->model.lineOfSight;
    }
};

enum class TroposphereSource { SurfaceWeather, Gpt, GptWithGmf };

/// Forms the double differences of one pass. A satellite takes part while one of `records` covers
/// it; in mode Lc it also needs an integer in the newest fixed wide-lane solution.
class DoubleDifferencer {
public:
    DoubleDifferencer(SolveData& data, int mode, TroposphereSource troposphere,
                      const CommonParameters& common, const AmbRstInfoList& records);

    /// Ascending by satellite; valid until the next call.
    std::span<const DoubleDifference> Form(const StaticPeriod& period, int epochIndex,
                                           int frequency);

    const LocalFrame& roverFrame() const { return m_stations.rover().frame; }

private:
    SingleDifference Reduce(const SDSatellite& satellite, const Observable& observable) const;
    AmbIdx FindRecords(int sat, int epochIndex) const;
    void RemoveKnownParts(const AmbIdx& records, int frequency, DoubleDifference& row) const;

    SolveData& m_data;
    int m_mode;
    TroposphereSource m_troposphere;
    std::array<double, 2> m_biasRate;
    StationPair m_stations;
    std::array<Observable, 2> m_observables;
    const AmbRstInfoList& m_wideLanes;
    ArcIndex m_recordIndex, m_wideLaneIndex, m_parameterIndex;
    std::array<SingleDifference, ReferenceSlotCount> m_references; // sat 0: absent
    std::vector<DoubleDifference> m_rows;
};

} // namespace mostrane
