#pragma once

#include "stages/StaticSolve.h"

// Between the records of the two exported interfaces and the solver's own.

namespace mostrane {

/// The settings that SolConfig_t and StaticConfig_t share by name. Mask, interval and system
/// switches are first normalised in the caller's record.
template <class Config>
SolveConfig SharedSettings(Config& record)
{
    if (!(record.elevationMask >= 1e-12 && record.elevationMask < 90))
        record.elevationMask = 15;
    if (!(record.interval >= 1e-12))
        record.interval = 30;
    for (std::int32_t& use : record.useSystem)
        use = use != 0;
    return {.elevationMask = record.elevationMask * RadiansPerDegree,
            .interval = record.interval,
            .minPeriodEpochs = record.minPeriodEpochs,
            .modeRequest = record.modeRequest,
            .singleFreqMaxBaseline = record.singleFreqMaxBaseline,
            .singleFreqArMaxBaseline = record.singleFreqArMaxBaseline,
            .usePreciseEphemeris = record.usePreciseEphemeris,
            .useSystem = std::to_array(record.useSystem),
            .outlierFactor = record.outlierFactor,
            .slipCeiling = record.slipCeiling,
            .ratioThreshold = record.ratioThreshold,
            .phaseNoise = record.phaseNoise,
            .periodLength = record.periodLength,
            .tropoModel = record.tropoModel,
            .pressure = record.pressure,
            .temperature = record.temperature,
            .humidity = record.humidity,
            .twoStationZenithDelay = record.twoStationZenithDelay};
}

/// The fixed solution of the run that just returned `code`; null unless that is the "fixed
/// succeeded" code of the run's mode.
const SolveResultFixed* FinalSolution(const StaticSolve& solver, int code);

/// Quality score and ratio become 0; the DOP values are left alone.
void ExportSolution(const SolveResult& solution, const XYZPosition& base, SolResult_t& record);
/// The same with ratio and DOP values.
void ExportFixedSolution(const SolveResultFixed& solution, const XYZPosition& base,
                         SolResult_t& record);

/// Behind the rows already counted, as far as there is room.
void AppendRows(const AmbRstInfoList& ambiguities, Static_Message_t& message);

/// 0 to 100, from the ratio, the residuals and the shares of fixed ambiguities and of rejected
/// observations.
double QualityScore(double ratio, const Static_Message_t& message);

/// All but the shared settings of the class interface: exclusions and reference satellites.
void ApplySatelliteRules(const StaticConfig_t& config, SolveSetup& setup);

/// Fills the record of the class interface; it is untouched when memory runs out.
void ExportRun(const StaticSolve& solver, int code, StaticResult_t& result);
void FreeExportedRun(StaticResult_t& result);

} // namespace mostrane
