// Computing results, taking them over, and telling whether they are current.
#include "gnss/GnssProjectController.h"
#include "gnss/RecordPointPositions.h"
#include "gnss/conversion/ComputedTargets.h"
#include "gnss/conversion/ParameterConversion.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "gnss/screening/ControlResiduals.h"

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

namespace {

constexpr char StaleFreeResultText[] = "自由网成果已过期，请重新计算";

template <class Result>
Result Stamped(Result result, std::uint64_t revision)
{
    result.revision = revision;
    return result;
}

template <class Result>
Result Refused(const char* message)
{
    Result result;
    result.message = message;
    return result;
}

bool IsFinishedAt(const auto& result, std::uint64_t revision)
{
    return !result.canceled && result.revision == revision;
}

bool IsValidAt(const auto& result, std::uint64_t revision)
{
    return result.valid && IsFinishedAt(result, revision);
}

} // namespace

const AdjustmentResult& GnssProjectController::Result(AdjustmentMode mode) const
{
    return m_results.adjustments->results.at(std::size_t(mode));
}

bool GnssProjectController::HasCurrentResult(AdjustmentMode mode) const
{
    return IsValidAt(Result(mode), m_revision);
}

const AdjustmentResult* GnssProjectController::LastAccepted(Wanted wanted) const
{
    const AdjustmentResult* last = nullptr;
    std::uint64_t lastStamp = 0;
    for (std::size_t mode = 0; mode < ModeCount; ++mode) {
        const AdjustmentResult& result = m_results.adjustments->results[mode];
        const bool isSpatial =
            result.mode != AdjustmentMode::TwoDimensional && result.heightConstrained;
        if (m_results.stamps[mode] > lastStamp && (wanted == Wanted::Any || isSpatial)) {
            last = &result;
            lastStamp = m_results.stamps[mode];
        }
    }
    return last;
}

AdjustmentResult GnssProjectController::LastAcceptedOrEmpty() const
{
    const AdjustmentResult* last = LastAccepted();
    AdjustmentResult result = last ? *last : AdjustmentResult();
    result.rawQuality = m_observationQuality;
    return result;
}

const AdjustmentResult* GnssProjectController::LatestResult() const
{
    const AdjustmentResult* last = LastAccepted(Wanted::Spatial);
    return last && last->positioned && HasCurrentResult(last->mode) ? last : nullptr;
}

std::uint64_t GnssProjectController::LatestResultStamp() const
{
    const AdjustmentResult* latest = LatestResult();
    return latest ? m_results.stamps[std::size_t(latest->mode)] : 0;
}

const AdjustmentResult* GnssProjectController::CurrentConstrainedResult() const
{
    using enum JqDomain::Gnss::AdjustmentMode;
    const auto rank = [this](AdjustmentMode mode) {
        return HasCurrentResult(mode) ? m_results.stamps[std::size_t(mode)] : 0;
    };
    const AdjustmentMode mode = rank(Rigid) > rank(Weighted) ? Rigid : Weighted;
    return HasCurrentResult(mode) ? &Result(mode) : nullptr;
}

const SevenParameterResult& GnssProjectController::SevenParameterResult() const
{
    return m_results.sevenParameters;
}

bool GnssProjectController::HasCurrentSevenParameters() const
{
    return IsValidAt(m_results.sevenParameters, m_revision) &&
           HasCurrentResult(AdjustmentMode::Free);
}

const ControlScreeningResult& GnssProjectController::ScreeningResult() const
{
    return m_results.screening;
}

bool GnssProjectController::HasCurrentScreening() const
{
    return IsValidAt(m_results.screening, m_observationRevision);
}

const ParameterConversionResult& GnssProjectController::PlanarScreeningResult() const
{
    return m_results.planarScreening;
}

const ProjectionPlaneResult* GnssProjectController::CurrentPlaneResult() const
{
    const ProjectionPlaneResult& planes = m_results.planes;
    return IsValidAt(planes, m_revision) && planes.sourceStamp == LatestResultStamp() ? &planes
                                                                                      : nullptr;
}

AdjustmentResult GnssProjectController::RunAdjustment(const ProjectRecord& project,
                                                      AdjustmentMode mode, std::uint64_t revision,
                                                      const CancelCallback& cancel,
                                                      const JqShared::ProgressCallback& progress,
                                                      const SharedQuality& quality)
{
    auto result = GnssAdjustmentService::RunAdjustment(project, mode, cancel, progress, quality);
    if (result.freeResult)
        result.freeResult =
            std::make_shared<const AdjustmentResult>(Stamped(*result.freeResult, revision));
    return Stamped(std::move(result), revision);
}

SevenParameterResult
GnssProjectController::ComputeSevenParameters(const ProjectRecord& project,
                                              const AdjustmentResult& freeResult,
                                              std::uint64_t revision, const CancelCallback& cancel)
{
    if (freeResult.revision != revision)
        return Refused<JqDomain::Gnss::SevenParameterResult>(StaleFreeResultText);
    return Stamped(
        JqAlgorithm::Gnss::ComputeFreeNetworkSevenParameters(project, freeResult, cancel),
        revision);
}

ProjectionPlaneResult GnssProjectController::ComputePlanes(const ProjectRecord& project,
                                                           const AdjustmentResult& source,
                                                           std::uint64_t revision,
                                                           std::uint64_t sourceStamp, bool segment,
                                                           bool onePointOneDirection,
                                                           const CancelCallback& cancel)
{
    if (source.revision != revision || sourceStamp == 0)
        return Refused<ProjectionPlaneResult>("三维源成果已过期，请重新计算");
    auto planes = JqAlgorithm::Gnss::CalculateProjectionPlanes(project, source, segment,
                                                               onePointOneDirection, cancel);
    planes.sourceStamp = sourceStamp;
    return Stamped(std::move(planes), revision);
}

FreeNetworkConversionResult GnssProjectController::ComputeParameterConversion(
    const ProjectRecord& project, const AdjustmentResult& freeResult, std::uint64_t revision,
    const CancelCallback& cancel)
{
    if (freeResult.revision != revision)
        return Refused<FreeNetworkConversionResult>(StaleFreeResultText);
    return Stamped(JqAlgorithm::Gnss::ConvertFreeNetworkParameters(project, freeResult, cancel),
                   revision);
}

ControlScreeningResult GnssProjectController::ComputeScreening(const ProjectRecord& project,
                                                               std::uint64_t observationRevision,
                                                               const CancelCallback& cancel,
                                                               const SharedQuality& quality)
{
    return Stamped(JqAlgorithm::Gnss::ComputeControlResiduals(project, cancel, quality),
                   observationRevision);
}

ParameterConversionResult
GnssProjectController::ComputePlanarScreening(const ProjectRecord& project, std::uint64_t revision,
                                              const CancelCallback& cancel,
                                              const SharedQuality& quality)
{
    return Stamped(JqAlgorithm::Gnss::CheckControlPointsBeforeAdjustment(project, cancel, quality),
                   revision);
}

bool GnssProjectController::AcceptResult(AdjustmentResult result)
{
    if (!IsValidAt(result, m_revision) || std::size_t(result.mode) >= ModeCount)
        return false;
    if (result.mode != AdjustmentMode::Free && !HasCurrentResult(AdjustmentMode::Free)) {
        const auto& carried = result.freeResult;
        if (!carried || carried->mode != AdjustmentMode::Free || !IsValidAt(*carried, m_revision))
            return false;
        StoreResult(*carried);
    }
    StoreResult(std::move(result));
    ShareFreeNetworkResult();
    m_answers = {};
    if (std::ranges::any_of(m_project.controls, &ControlPoint::HasComputedValues))
        (void)Edit([this](ProjectRecord& project) {
            JqAlgorithm::Gnss::FollowNetwork(Result(AdjustmentMode::Free).points, project);
            KeepRecordPointBaselines(project); // or the result would outdate itself
            return Change{"控制点中由程序算出的坐标随自由网更新", Reach::Nothing, Saving::Later};
        });
    return true;
}

void GnssProjectController::StoreResult(AdjustmentResult result)
{
    auto& results = m_results.adjustments->results;
    if (result.mode == AdjustmentMode::Free) {
        m_results.sevenParameters = {};
        for (AdjustmentResult& other : results) {
            if (IsValidAt(other, m_revision))
                other.freeResult.reset();
        }
    }
    result.freeResult.reset();
    const auto slot = std::size_t(result.mode);
    result.rawQuality = m_observationQuality;
    results[slot] = std::move(result);
    m_results.stamps[slot] = ++m_results.acceptCounter;
}

// A large one isn't copied again for each result that is accepted after it.
void GnssProjectController::ShareFreeNetworkResult()
{
    if (!HasCurrentResult(AdjustmentMode::Free))
        return;
    std::shared_ptr<const AdjustmentResult> shared;
    std::vector<AdjustmentResult*> lacking;
    for (AdjustmentResult& result : m_results.adjustments->results) {
        if (result.mode == AdjustmentMode::Free || !IsValidAt(result, m_revision))
            continue;
        if (result.freeResult && result.freeResult->revision == m_revision)
            shared = result.freeResult;
        else
            lacking.push_back(&result);
    }
    if (!shared && !lacking.empty())
        shared = std::make_shared<const AdjustmentResult>(Result(AdjustmentMode::Free));
    for (AdjustmentResult* result : lacking)
        result->freeResult = shared;
}

bool GnssProjectController::AcceptSevenParameterResult(JqDomain::Gnss::SevenParameterResult result)
{
    if (!IsValidAt(result, m_revision) || !HasCurrentResult(AdjustmentMode::Free))
        return false;
    m_results.sevenParameters = std::move(result);
    return true;
}

bool GnssProjectController::AcceptScreeningResult(ControlScreeningResult result)
{
    if (!IsFinishedAt(result, m_observationRevision))
        return false;
    m_results.screening = std::move(result);
    return true;
}

bool GnssProjectController::AcceptPlanarScreeningResult(ParameterConversionResult result)
{
    if (!IsFinishedAt(result, m_revision))
        return false;
    m_results.planarScreening = std::move(result);
    return true;
}

bool GnssProjectController::AcceptPlaneResult(ProjectionPlaneResult result)
{
    m_lastError.clear();
    if (!IsValidAt(result, m_revision) || result.sourceStamp != LatestResultStamp() ||
        !UpdatePlaneSettings(result.settings).empty())
        return false;
    m_results.planes = Stamped(std::move(result), m_revision);
    return true;
}

} // namespace JqWorkflow
