#include "gnss/NetworkFileImport.h"

#include "Errors.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/import/ImportedBaselines.h"
#include "text/NumberText.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

namespace {

void MergeText(std::string& own, const std::string& imported, const char* conflict)
{
    Require(own.empty() || imported.empty() || own == imported, conflict);
    if (own.empty())
        own = imported;
}

void MergeDatum(Project& project, const Project& imported)
{
    MergeText(project.frame, imported.frame, "导入文件的坐标框架与当前工程不一致");
    MergeText(project.epoch, imported.epoch, "导入文件的历元与当前工程不一致");
    if (!imported.hasReference)
        return;
    Require(!project.hasReference || (project.referencePoint == imported.referencePoint &&
                                      project.referenceCoordinate == imported.referenceCoordinate),
            "导入文件的近似基准与当前工程不一致");
    project.hasReference = true;
    project.referencePoint = imported.referencePoint;
    project.referenceCoordinate = imported.referenceCoordinate;
}

/// A network CSV, unlike a table of latitudes and longitudes, says how it uses each point.
void TakeConstraint(ControlPoint& corrected, const ControlPoint& listed)
{
    if (listed.hasGeodeticInput)
        return;
    corrected.use = listed.use;
    corrected.horizontal = listed.horizontal;
    corrected.vertical = listed.vertical;
    corrected.horizontalSigma = listed.horizontalSigma;
    corrected.verticalSigma = listed.verticalSigma;
    corrected.automaticWeight = listed.automaticWeight;
    corrected.precisionSource = listed.precisionSource;
}

/// `stored` with what a file lists for it. What that doesn't have stays. So do known values beside
/// results of an adjustment, and a position that follows this network, not an earlier one.
ControlPoint Corrected(const Project& project, const ControlPoint& stored,
                       const ControlPoint& listed)
{
    ControlPoint corrected = stored;
    if (!listed.hasComputedPosition) {
        corrected.coordinate = listed.coordinate;
        corrected.hasComputedPosition = false;
    }
    if (corrected.coordinate != stored.coordinate)
        FollowCoordinate(project, corrected);
    if (listed.hasTarget && !(listed.hasComputedPlace && stored.HasKnownPlace())) {
        std::copy_n(listed.target.begin(), 2, corrected.target.begin());
        corrected.hasComputedPlace = false;
    }
    if (listed.hasTarget && listed.hasTargetHeight &&
        !(listed.hasComputedHeight && stored.HasKnownHeight())) {
        corrected.SetTargetHeight(listed.target[2]);
        corrected.hasComputedHeight = false;
    }
    if (listed.hasTarget && !std::exchange(corrected.hasTarget, true)) {
        corrected.hasTargetHeight = listed.hasTargetHeight;
        corrected.targetHorizontal = true;
    }
    TakeConstraint(corrected, listed);
    if (corrected != stored) {
        corrected.source = listed.source;
        corrected.originalFields = listed.originalFields;
    }
    return corrected;
}

void TakeControls(Project& project, std::vector<ControlPoint> listed)
{
    const std::vector<ControlPoint> before = project.controls;
    const JqAlgorithm::Gnss::NameIndex known(before, &ControlPoint::id);
    const bool takesHeights = std::ranges::any_of(before, &ControlPoint::FitsHeight);
    for (ControlPoint& point : listed) {
        if (point.hasGeodeticInput)
            point.coordinate = GnssAdjustmentService::ConvertGeodetic(point.geodeticInput, false,
                                                                      project.sourceEllipsoid);
        const ControlPoint* stored = known.Find(point.id);
        ControlPoint& taken = stored ? project.controls[stored - before.data()]
                                     : project.controls.emplace_back(std::move(point));
        if (stored)
            taken = Corrected(project, *stored, point);
        else
            taken.hasComputedPlace = taken.hasComputedHeight = false; // so the user has it
        if (takesHeights && !(stored && stored->HasKnownHeight()))
            taken.targetVertical = taken.HasKnownHeight();
    }
}

/// By how much a file changes what was given for a point. Empty where it changes nothing: what
/// follows the network gives way unasked.
std::optional<std::string> DescribeCorrection(const ControlPoint& before, const ControlPoint& after)
{
    const auto constraint = [](const ControlPoint& point) {
        return std::tie(point.use, point.horizontal, point.vertical, point.horizontalSigma,
                        point.verticalSigma);
    };
    constexpr double Rounding = 0.001; // metres: people type what lists have to the millimetre
    using JqAlgorithm::Gnss::operator-;
    const auto [north, east, height] = after.target - before.target;
    const double distance = std::max(
        {before.HasKnownPosition() ? JqAlgorithm::Gnss::Length(after.coordinate - before.coordinate)
                                   : 0,
         before.HasKnownPlace() ? std::hypot(north, east) : 0,
         before.HasKnownHeight() ? std::abs(height) : 0});
    if (distance > Rounding)
        return "（相差 " + JqShared::FormatFixedNumber(distance, 3) + " m）";
    return constraint(before) != constraint(after) ? std::optional<std::string>("") : std::nullopt;
}

/// A station that the project knows keeps its position there. Two approximate positions of one
/// point may differ by some metres, but never by this much: then it is another point of that name.
void AppendStations(Project& project, const std::vector<ApproximateStation>& imported)
{
    constexpr double otherPoint = 1000;
    using JqAlgorithm::Gnss::operator-;
    using JqAlgorithm::Gnss::ToGeocentric;
    const std::vector<ApproximateStation> before = project.approximateStations;
    const JqAlgorithm::Gnss::NameIndex known(before, &ApproximateStation::id);
    for (const ApproximateStation& station : imported) {
        const ApproximateStation* same = known.Find(station.id);
        if (!same) {
            project.approximateStations.push_back(station);
            continue;
        }
        const double distance =
            JqAlgorithm::Gnss::Length(ToGeocentric(station.geodetic, project.sourceEllipsoid) -
                                      ToGeocentric(same->geodetic, project.sourceEllipsoid));
        Require(distance < otherPoint, "导入文件与当前工程的同名站点位置不一致：" + station.id +
                                           " 相差 " +
                                           JqShared::FormatFixedNumber(distance / 1000, 1) + " km");
    }
}

} // namespace

JqDomain::TableNotes TakeNetworkFile(Project& project, const std::string& path, bool controlPoints)
{
    ProjectReadResult imported = GnssAdjustmentService::ImportTable(path, controlPoints);
    Require(imported.success, imported.message);
    MergeDatum(project, imported.project);
    if (controlPoints) {
        TakeControls(project, std::move(imported.project.controls));
    } else {
        JqAlgorithm::Gnss::TakeImportedBaselines(project, imported.project.importedBaselines);
        AppendStations(project, imported.project.approximateStations);
    }
    return imported.notes;
}

std::vector<std::string> RecordsCorrectedBy(const std::string& path, const Project& project,
                                            bool controlPoints)
{
    std::vector<std::string> names;
    Project corrected = project;
    if (!JqShared::Attempt(nullptr, [&] { TakeNetworkFile(corrected, path, controlPoints); }))
        return names;
    for (std::size_t i = 0; i < project.controls.size(); ++i) {
        const ControlPoint& before = project.controls[i];
        if (const auto correction = DescribeCorrection(before, corrected.controls[i]))
            names.push_back(before.id + *correction);
    }
    const auto solution = [](const Baseline& baseline) {
        return std::tie(baseline.delta, baseline.covariance, baseline.observationStart,
                        baseline.observationEnd);
    };
    for (std::size_t i = 0; i < project.importedBaselines.size(); ++i) {
        const Baseline& before = project.importedBaselines[i];
        if (solution(before) != solution(corrected.importedBaselines[i]))
            names.push_back(before.id);
    }
    return names;
}

} // namespace JqWorkflow
