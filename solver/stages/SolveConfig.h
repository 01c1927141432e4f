#pragma once

#include "foundation/SolutionRecords.h"
#include "foundation/SolverNumbers.h"
#include "foundation/Troposphere.h"

namespace mostrane {

/// The settings of a solution, in metres, seconds and radians.
struct SolveConfig {
    double elevationMask = 15 * RadiansPerDegree;
    double interval = 30;
    int minPeriodEpochs = 10; // also the shortest arc that gets an ambiguity
    int modeRequest = ModeNone;
    double singleFreqMaxBaseline = 10000;   // the automatic mode takes L1 below this length
    double singleFreqArMaxBaseline = 30000; // L1 and L2 end with the float solution from here on
    int usePreciseEphemeris = 0;
    /// GPS, GLONASS, BDS, Galileo, QZSS; only 1 means used.
    std::array<int, 5> useSystem = {5, 5, 5, 5, 5};
    double outlierFactor = 3.5; // in sigmas: where robust weights reach 0, and a jump is a slip
    double slipCeiling = 0.25;  // cycles
    double ratioThreshold = 1.8;
    double phaseNoise = 0.01; // cycles
    double periodLength = 7200;
    int tropoModel = TropoSaastamoinen;
    double pressure = 1013.25; // hPa
    double temperature = 15;   // °C
    double humidity = 50;      // %
    int galileoFreq1 = 1;      // 1 E1, 2 E5a, 3 E5b, 4 E5, 5 E6
    int galileoFreq2 = 2;
    int bdsFreq1 = 1; // 1 B1I, 2 B2I, 3 B3I
    int bdsFreq2 = 2;
    int twoStationZenithDelay = 1;

    /// Only then do the BDS-3 view and the second BDS group take part.
    bool UsesOnlyBds() const
    {
        const auto& [gps, glonass, bds, galileo, qzss] = useSystem;
        return gps != 1 && glonass != 1 && galileo != 1 && qzss != 1;
    }
};

} // namespace mostrane
