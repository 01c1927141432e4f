#include "stages/ExportedRecords.h"

#include "foundation/GNSSTime.h"
#include "stages/CallerArrays.h"
#include "stages/ModeStates.h"

#include <cstring>
#include <memory>
#include <utility>

namespace mostrane {
namespace {

void Copy(const XYZPosition& position, double (&xyz)[3])
{
    for (int axis = 0; axis < 3; ++axis)
        xyz[axis] = position[axis];
}

void Copy(const kerv::dMatrix& matrix, double (&elements)[9])
{
    for (int i = 0; i < 9; ++i)
        elements[i] = matrix(i / 3, i % 3);
}

void FillRow(const AmbRstInfo& info, AmbiguityRow_t& row)
{
    std::memset(&row, 0, sizeof row); // the padding too
    const WeekSecond start = info.startTime.ToWeekSecond(), end = info.endTime.ToWeekSecond();
    row.system = static_cast<std::uint8_t>(SatSys(info.satellite, &row.prn));
    row.mode = info.mode;
    row.firstEpoch = info.firstEpoch;
    row.lastEpoch = info.lastEpoch;
    row.startWeek = start.week;
    row.startSecond = start.second;
    row.endWeek = end.week;
    row.endSecond = end.second;
    std::ranges::copy(info.rms, row.rms);
    std::ranges::copy(info.mean, row.mean);
    std::ranges::copy(info.stdDev, row.stdDev);
    std::ranges::copy(info.used, row.used);
    std::ranges::copy(info.rejected, row.rejected);
    row.meanElevation = info.meanElevation;
}

double RmsScore(double rms)
{
    return rms < 0.01 ? 40 : (0.03 - rms) / 0.01 * 10;
}

double FixedShareScore(double share)
{
    return share >= 0.9 ? 20 : share >= 0.8 ? 15 : 10;
}

double RejectionScore(double share)
{
    if (share <= 0.02)
        return std::min(20.0, (0.02 - share) / 0.01 * 10 + 10);
    return std::max(0.0, (0.05 - share) / 0.03 * 10);
}

/// Callers know the BDS-3 view by its BDS PRN.
void Identify(int sat, SatelliteId_t& id)
{
    const int known = SatSys(sat) == SystemBds3 ? SatNo(SystemBds, BdsPrn(sat)) : sat;
    id.system = static_cast<std::uint8_t>(SatSys(known, &id.prn));
}

/// The index of a satellite and of its BDS-3 view; 0 for what doesn't exist.
std::array<int, 2> ViewsOf(const SatelliteId_t& id)
{
    const int sat = SatNo(id.system, id.prn);
    return {sat, SatSys(sat) == SystemBds ? SatNo(SystemBds3, id.prn - LastBds2Prn) : 0};
}

PeriodRefsat ReferenceRules(const ReferenceWindow_t& window)
{
    PeriodRefsat rules;
    rules.start = EpochFromTimeStamp(window.start);
    rules.end = EpochFromTimeStamp(window.end);
    for (int slot = 0; slot < SlotBds3; ++slot) {
        if (const auto [system, prn] = window.references[slot]; system == 1 << slot)
            rules.refSat[slot] = SatNo(system, prn);
    }
    rules.refSat[SlotBds3] = SatNo(SystemBds3, window.bds3Reference);
    for (const auto [system, prn] : Records(window.barred, window.barredCount))
        rules.Bar(SatNo(system, prn));
    return rules;
}

/// Owns the samples until all memory of a result has been obtained.
class PendingResiduals {
public:
    explicit PendingResiduals(const ResidualList& residuals) : m_residuals(residuals)
    {
        for (int i = 0; i < std::min(residuals.count(), ResidualSet_t::MaxSatellites); ++i) {
            const tResValueList& series = residuals.at(i).residuals[0];
            auto& samples =
                m_samples.emplace_back(std::make_unique<ResidualSample_t[]>(series.count()));
            std::ranges::transform(series, samples.get(), [](const tResVal& sample) {
                return ResidualSample_t{TimeStampFromEpoch(sample.Time()), double(sample.value)};
            });
        }
    }

    void HandOver(int mode, ResidualSet_t& set)
    {
        set.mode = mode;
        set.satelliteCount = int(m_samples.size());
        for (int i = 0; i < set.satelliteCount; ++i) {
            ResidualSeries_t& series = set.satellites[i];
            Identify(m_residuals.at(i).satellite, series.satellite);
            series.sampleCount = m_residuals.at(i).residuals[0].count();
            series.samples = m_samples[i].release();
        }
    }

private:
    const ResidualList& m_residuals;
    std::vector<std::unique_ptr<ResidualSample_t[]>> m_samples;
};

std::unique_ptr<PeriodRecord_t[]> PeriodRecords(const StaticPeriodList& periods)
{
    if (periods.empty())
        return {};
    auto records = std::make_unique<PeriodRecord_t[]>(periods.count());
    for (int i = 0; i < periods.count(); ++i) {
        const auto& references = periods[i].refSat;
        records[i].start = TimeStampFromEpoch(periods[i].start);
        records[i].end = TimeStampFromEpoch(periods[i].end);
        for (int slot = 0; slot < SlotBds3; ++slot)
            Identify(references[slot], records[i].references[slot]);
        records[i].bds3ReferencePrn =
            BdsPrn(references[references[SlotBds3] > 0 ? SlotBds3 : SlotBdsSecondGroup]);
    }
    return records;
}

void FreeSamples(ResidualSet_t& set)
{
    for (int i = 0; i < std::min(set.satelliteCount, ResidualSet_t::MaxSatellites); ++i)
        delete[] std::exchange(set.satellites[i].samples, nullptr);
    set.mode = set.satelliteCount = 0;
}

} // namespace

const SolveResultFixed* FinalSolution(const StaticSolve& solver, int code)
{
    const int mode = solver.results.mode;
    const bool fixed = mode != ModeNone && code == StatesOf(mode).fixedSucceeded;
    return fixed ? &solver.results.GetFixedResult(mode) : nullptr;
}

void ExportSolution(const SolveResult& solution, const XYZPosition& base, SolResult_t& record)
{
    Copy(base + solution.baseline, record.roverPosition);
    Copy(base, record.basePosition);
    record.qualityScore = record.ratio = 0;
    record.mode = solution.mode;
    Copy(solution.baseline, record.baseline);
    record.length = solution.length;
    record.horizontalDistance = solution.horizontalDistance;
    record.heightDifference = solution.heightDifference;
    record.degreesOfFreedom = solution.degreesOfFreedom;
    record.varianceRatio = solution.varianceRatio;
    Copy(solution.ecefCovariance, record.ecefCovariance);
    Copy(solution.neuCovariance, record.neuCovariance);
    record.positionSigma = solution.positionSigma;
    record.lengthSigma = solution.lengthSigma;
    record.relativePrecision = solution.relativePrecision;
    record.rms = solution.rms;
    record.sigma0 = solution.sigma0;
}

void ExportFixedSolution(const SolveResultFixed& solution, const XYZPosition& base,
                         SolResult_t& record)
{
    ExportSolution(solution, base, record);
    std::ranges::copy(solution.minDop, record.minDop);
    std::ranges::copy(solution.maxDop, record.maxDop);
    record.ratio = solution.TrustedRatio();
}

void AppendRows(const AmbRstInfoList& ambiguities, Static_Message_t& message)
{
    message.rowCount = std::clamp(message.rowCount, 0, Static_Message_t::MaxRows);
    for (const AmbRstInfo& info : ambiguities) {
        if (message.rowCount < Static_Message_t::MaxRows)
            FillRow(info, message.rows[message.rowCount++]);
    }
}

double QualityScore(double ratio, const Static_Message_t& message)
{
    double used = 0, rejected = 0, rmsSum = 0, rowsWithResiduals = 0;
    for (const AmbiguityRow_t& row : Filled(message.rows, message.rowCount)) {
        if (row.rms[0] <= NoResidual - 1) {
            used += row.used[0];
            rejected += row.rejected[0];
            rmsSum += row.rms[0];
            ++rowsWithResiduals;
        }
    }
    const auto share = [](double part, double whole) { return whole > 0 ? part / whole : 0; };
    const double meanRms = share(rmsSum, rowsWithResiduals);
    if (!(ratio >= 2 && meanRms <= 0.03))
        return 0;
    return std::min(20.0, (ratio - 2) / 10 * 20) + RmsScore(meanRms) +
           FixedShareScore(share(message.rowCount, message.ambiguityCount)) +
           RejectionScore(share(rejected, used));
}

void ApplySatelliteRules(const StaticConfig_t& config, SolveSetup& setup)
{
    setup.excludedSatellites.clear();
    for (const SatelliteId_t& excluded : Filled(config.excluded, config.excludedCount)) {
        for (const int sat : ViewsOf(excluded))
            setup.excludedSatellites.push_back(sat);
    }

    setup.satelliteWindows.clear();
    for (const auto& [start, end, satellite] : Records(config.windows, config.windowCount)) {
        for (const int sat : ViewsOf(satellite))
            setup.satelliteWindows.push_back(
                {sat, {EpochFromTimeStamp(start), EpochFromTimeStamp(end)}});
    }

    for (int slot = 0; slot < SlotBds3; ++slot)
        setup.globalReferences[slot] = ViewsOf(config.globalRefs[slot])[0];
    setup.globalReferences[SlotBds3] =
        config.globalBds3Ref <= 63 ? ViewsOf({SystemBds, config.globalBds3Ref})[1] : 0;

    setup.periodReferences.clear();
    for (const ReferenceWindow_t& window : Records(config.periodRefs, config.periodRefCount))
        setup.periodReferences.push_back(ReferenceRules(window));
}

void ExportRun(const StaticSolve& solver, int code, StaticResult_t& result)
{
    const SolveResultFixed none;
    const SolveResultFixed* const final = FinalSolution(solver, code);
    const SolveResultFixed& fixed = final ? *final : none;
    const SolveResultFloat& floating = solver.results.floatResults.back();
    PendingResiduals floatResiduals(floating.residuals), fixedResiduals(fixed.residuals);
    auto periods = PeriodRecords(solver.periods);

    ExportSolution(solver.results.tdResult, solver.basePosition, result.tripleDifference.solution);
    result.tripleDifference.usageRatio = solver.results.tdResult.usageRatio;
    ExportSolution(floating, solver.basePosition, result.floatSolution.solution);
    result.floatSolution.usageRatio = floating.usageRatio;
    floatResiduals.HandOver(fixed.mode, result.floatResiduals);
    if (fixed.ratio > 0.9999) {
        ExportFixedSolution(fixed, solver.basePosition, result.fixedSolution.solution);
        result.fixedSolution.usageRatio = fixed.usageRatio;
        fixedResiduals.HandOver(fixed.mode, result.fixedResiduals);
    }
    result.periodCount = solver.periods.count();
    result.periods = periods.release();
}

void FreeExportedRun(StaticResult_t& result)
{
    FreeSamples(result.fixedResiduals);
    FreeSamples(result.floatResiduals);
    delete[] std::exchange(result.periods, nullptr);
    result.periodCount = 0;
}

} // namespace mostrane
