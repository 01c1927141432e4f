// The project's settings, and what the coordinate dialog needs to edit them.
#include "ErrorText.h"
#include "gnss/GnssProjectController.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/baselines/TaskParticipation.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/flights/DronePhotoPositions.h"
#include "gnss/quality/QualityStandards.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/quality/ResultGrading.h"

#include <cmath>

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

namespace {

// The settings in groups, by what depends on them. Each serves to compare and to copy.

auto DatumOf(auto& project)
{
    return std::tie(project.sourceEllipsoid, project.frame, project.epoch, project.hasReference,
                    project.referencePoint, project.referenceCoordinate, project.residualLimit,
                    project.configuredNetworkReferenceFactor);
}

auto LimitsOf(auto& project)
{
    return std::tie(project.baselineCheckFixedError, project.baselineCheckProportionalErrorPpm);
}

auto GradeOf(auto& project)
{
    return std::tie(project.qualityStandard, project.qualityGrade);
}

auto NamingOf(auto& project)
{
    return std::tie(project.name, project.coordinateParameterRows, project.commonPointFit);
}

/// True when the group was different.
bool Take(auto group, const auto& edited)
{
    const bool differs = group != edited;
    group = edited;
    return differs;
}

struct ChangedGroups {
    bool datum = false;
    bool limits = false;
    bool projection = false;
    bool grade = false;
    bool naming = false;

    bool Any() const { return datum || limits || projection || grade || naming; }

    const char* LogText() const
    {
        if (datum || limits || projection)
            return "修改工程基准或计算设置";
        return grade ? "切换规范/等级，更新质量检核" : "修改工程名称";
    }
};

ChangedGroups TakeSettings(Project& project, const Project& edited)
{
    const bool movesControls = project.sourceEllipsoid != edited.sourceEllipsoid;
    if (movesControls) {
        for (ControlPoint& control : project.controls) {
            if (control.hasGeodeticInput)
                control.coordinate = GnssAdjustmentService::ConvertGeodetic(
                    control.geodeticInput, false, edited.sourceEllipsoid);
        }
    }
    return {.datum = Take(DatumOf(project), DatumOf(edited)),
            .limits = Take(LimitsOf(project), LimitsOf(edited)),
            .projection = Take(std::tie(project.projection), std::tie(edited.projection)),
            .grade = Take(GradeOf(project), GradeOf(edited)),
            .naming = Take(NamingOf(project), NamingOf(edited))};
}

void ValidateSettings(const Project& edited)
{
    RequireNoError(GnssAdjustmentService::ValidateProjection(edited.projection));
    RequireNoError(JqDomain::ValidateEllipsoid(edited.sourceEllipsoid));
    const double factor = edited.configuredNetworkReferenceFactor;
    Require(std::isfinite(factor) && factor > 0, "设置网参考因子必须为正数");
    for (const double limit :
         {edited.baselineCheckFixedError, edited.baselineCheckProportionalErrorPpm})
        Require(std::isfinite(limit) && limit >= 0, "基线检核固定误差和比例误差必须为有限非负数");

    const auto& standards = JqAlgorithm::Gnss::QualityStandardCatalogue();
    const auto standard =
        std::ranges::find(standards, edited.qualityStandard, &QualityStandardChoice::code);
    Require(standard != standards.end(), "质量规范无效，请重新选择");
    Require(std::ranges::count(standard->grades, edited.qualityGrade, &QualityGradeChoice::code),
            "质量等级与所选规范不匹配，请重新选择");
}

/// Judges the results and the tasks' notes by the project's new standard and grade.
void Regrade(Project& project, std::vector<AdjustmentResult>& results,
             const SharedQuality& observed, const SharedQuality& processed)
{
    try {
        const auto quality = JqAlgorithm::Gnss::CheckRawObservations(project, observed);
        for (AdjustmentResult& result : results) {
            result.rawQuality = quality;
            result.qualityChecks = JqAlgorithm::Gnss::RecheckAdjustmentResult(project, result);
        }
        JqAlgorithm::Gnss::UpdateTaskQualityIssues(project, processed);
    } catch (...) {
        ThrowRuntimeError("规范检核更新失败：" + JqShared::CurrentErrorText());
    }
}

} // namespace

std::string GnssProjectController::UpdateSettings(const ProjectRecord& edited)
{
    return Try([&] { ApplySettings(edited); });
}

void GnssProjectController::ApplySettings(const ProjectRecord& edited)
{
    ValidateSettings(edited);
    ProjectRecord next = m_project;
    const ChangedGroups changed = TakeSettings(next, edited);
    if (!changed.Any())
        return;
    const Reach reach = changed.datum        ? Reach::Inputs
                        : changed.limits     ? Reach::Adjustments
                        : changed.projection ? Reach::Targets
                                             : Reach::Settings;

    std::vector<AdjustmentResult> kept;
    for (const AdjustmentResult& result : m_results.adjustments->results) {
        if (result.valid && StaysCurrent(result.mode, reach))
            kept.push_back(result);
    }
    if (changed.grade)
        Regrade(next, kept, m_observationQuality, m_processingQuality);
    if (changed.projection) {
        for (AdjustmentResult& result : kept)
            JqAlgorithm::Gnss::AttachPlaneCoordinates(next, result);
    }
    if (changed.projection || next.sourceEllipsoid != m_project.sourceEllipsoid)
        RequireNoError(JqService::Gnss::RefreshDronePhotosAfterSettingsChange(m_project, next));

    CommitChange(std::move(next), {changed.LogText(), reach, Saving::Later});
    for (AdjustmentResult& result : kept) {
        if (!HasCurrentResult(result.mode))
            continue;
        result.revision = m_revision;
        result.rawQuality = m_observationQuality;
        m_results.adjustments->results[std::size_t(result.mode)] = std::move(result);
    }
    ShareFreeNetworkResult();
}

std::string GnssProjectController::UpdatePlaneSettings(const ProjectionPlaneSettings& settings)
{
    return Edit([&](ProjectRecord& project) {
        project.projectionPlanes = settings;
        return Change{"更新投影面分段设置", Reach::Planes, Saving::Later};
    });
}

Triple GnssProjectController::ConvertGeodetic(const Triple& point, bool toGeodetic) const
{
    return GnssAdjustmentService::ConvertGeodetic(point, toGeodetic, m_project.sourceEllipsoid);
}

CommonPointTable GnssProjectController::ProjectControlPoints() const
{
    return JqAlgorithm::Gnss::CommonPointsFromControlPoints(m_project);
}

} // namespace JqWorkflow
