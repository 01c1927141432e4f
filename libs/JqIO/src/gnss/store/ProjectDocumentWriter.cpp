#include "Errors.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/document/ProcessingDocument.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectFields.h"
#include "text/Utf8.h"

#include <cmath>
#include <set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqDomain::EllipsoidParameters;
using JqDomain::GaussProjectionSettings;
using JqDomain::PlaneFitParameters;
using JqDomain::T47SevenParameters;

namespace {

constexpr int CachesInWorkFolders = 2; // in layout 1 they lay in the container

void CheckProjectionPlanes(const ProjectionPlaneSettings& settings)
{
    Require(std::isfinite(settings.heightDifference) && settings.heightDifference > 0 &&
                settings.consecutivePoints >= 1 &&
                settings.consecutivePoints <= SegmentCountLimit &&
                settings.requestedPlanes <= SegmentCountLimit &&
                settings.planes.size() <= SegmentCountLimit,
            "投影面分段参数无效");
    for (const ProjectionPlaneSegment& plane : settings.planes)
        Require(std::abs(plane.centralMeridian) <= 180 &&
                    std::abs(plane.projectionHeight) <= 100000 &&
                    plane.referencePlane <= SegmentCountLimit,
                "投影面参数无效");
    std::set<std::string> seen;
    for (const std::string& point : settings.pointOrder)
        Require(!point.empty() && seen.insert(point).second, "投影点序含空点号或重复点号");
}

void WriteEllipsoid(const JsonTextWriter& member, const char* key,
                    const EllipsoidParameters& ellipsoid)
{
    member.Object(key, [&](const JsonTextWriter& values) {
        values("name", ellipsoid.name);
        values("semiMajorAxis", ellipsoid.semiMajorAxis);
        values("inverseFlattening", ellipsoid.inverseFlattening);
    });
}

std::array<double, 11> Numbers(const PlaneFitParameters& block)
{
    return {block.CX, block.CY, block.Ra, block.Km, double(block.Type), block.a, block.b,
            block.c,  block.d,  block.e,  block.f};
}

std::array<double, 7> Numbers(const T47SevenParameters& block)
{
    return {block.CX, block.CY, block.CZ, block.RX, block.RY, block.RZ, block.Km};
}

void WritePlane(const JsonTextWriter& member, const ProjectionPlaneSegment& plane)
{
    member("firstPoint", plane.firstPoint);
    member("lastPoint", plane.lastPoint);
    member("basePoint", plane.basePoint);
    member("directionPoint", plane.directionPoint);
    member("centralMeridian", plane.centralMeridian);
    member("projectionHeight", plane.projectionHeight);
    member("referencePlane", plane.referencePlane);
}

void WriteProjectionPlanes(const JsonTextWriter& member, const ProjectionPlaneSettings& settings)
{
    member("multiple", settings.multiple);
    member("externalOrigin", settings.externalOrigin);
    member("heightDifference", settings.heightDifference);
    member("consecutivePoints", settings.consecutivePoints);
    member("requestedPlanes", settings.multiple ? settings.requestedPlanes : 1);
    member.Records("planes", settings.planes, WritePlane);
    member("pointOrder", settings.pointOrder);
}

void WriteProjection(const JsonTextWriter& member, const GaussProjectionSettings& settings)
{
    member("configured", settings.configured);
    member("centralMeridian", settings.centralMeridian);
    member("projectionHeight", settings.projectionHeight);
    member("falseEasting", settings.falseEasting);
    member("falseNorthing", settings.falseNorthing);
    member("hasHeightAnomaly", settings.hasHeightAnomaly);
    member("heightAnomaly", settings.heightAnomaly);
    WriteEllipsoid(member, "ellipsoid", settings.ellipsoid);
    member("zoneWidth", settings.zoneWidth);
    member("averageLatitude", settings.averageLatitude);
    member("scaleFactor", settings.scaleFactor);
    member("includeZone", settings.includeZone);
    member("northPositive", settings.northPositive);
    member("eastPositive", settings.eastPositive);
}

void WriteTransform(const JsonTextWriter& member, const GaussProjectionSettings& settings)
{
    member("modelCode", settings.modelCode);
    member("heightFittingConfigured", settings.heightFittingConfigured);
    member("forward", Numbers(settings.forward));
    member("inverse", Numbers(settings.inverse));
    member("sevenForward", Numbers(settings.sevenForward));
    member("sevenInverse", Numbers(settings.sevenInverse));
}

void WriteUnlessEmpty(const JsonTextWriter& member, const char* key, const std::string& text)
{
    if (!text.empty())
        member(key, text);
}

void WriteBaseline(const JsonTextWriter& member, const Baseline* written)
{
    const Baseline& baseline = *written;
    CheckBaseline(baseline);
    member("covariance", baseline.covariance);
    member("delta", baseline.delta);
    member("enabled", baseline.enabled);
    member("from", baseline.from);
    member("id", baseline.id);
    member("observationEnd", baseline.observationEnd);
    member("observationStart", baseline.observationStart);
    member("source", baseline.source);
    member("sourceLine", baseline.sourceLine);
    member("to", baseline.to);
    if (baseline.survey > 0)
        member("survey", baseline.survey);
    WriteUnlessEmpty(member, "observationMode", baseline.observationMode);
    WriteUnlessEmpty(member, "solutionStatus", baseline.solutionStatus);
    WriteUnlessEmpty(member, "frequencyMode", baseline.frequencyMode);
    if (baseline.hasSegmentConsistency) {
        member("hasSegmentConsistency", true);
        member("segmentConsistencyConflict", baseline.segmentConsistencyConflict);
        member("segmentFixedCount", baseline.segmentFixedCount);
        member("segmentMaximumDifferenceMeters", baseline.segmentMaximumDifferenceMeters);
    }
    if (baseline.hasRatio)
        member("ratio", baseline.ratio);
    if (baseline.hasRms)
        member("rms", baseline.rms);
}

void WriteControl(const JsonTextWriter& member, const ControlPoint& control)
{
    member("id", control.id);
    member("coordinate", control.coordinate);
    member("use", ControlPointUseCode(control.use));
    member("horizontalSigma", control.horizontalSigma);
    member("verticalSigma", control.verticalSigma);
    member("horizontal", control.horizontal);
    member("vertical", control.vertical);
    member("source", control.source);
    member("precisionSource", control.precisionSource);
    member("automaticWeight", control.automaticWeight);
    member("hasTarget", control.hasTarget);
    member("targetHorizontal", control.targetHorizontal);
    member("targetVertical", control.targetVertical);
    if (control.hasGeodeticInput)
        member("geodeticInput", control.geodeticInput);
    if (control.hasTarget)
        member("target", control.target);
    if (!control.hasTargetHeight)
        member("hasTargetHeight", false);
    if (control.hasComputedPosition)
        member("followsNetwork", true);
    if (control.hasComputedPlace)
        member("targetOrigin", 1);
    if (control.hasComputedHeight)
        member("targetHeightOrigin", 1);
    if (const auto& fields = control.originalFields; !fields[0].empty()) {
        const bool fourColumns = fields[4].empty() && fields[5].empty() && fields[6].empty();
        const std::vector<std::string> used(fields.begin(), fields.begin() + (fourColumns ? 4 : 7));
        CheckOriginalFields(used);
        member("originalFields", used);
    }
}

void WriteStation(const JsonTextWriter& member, const ApproximateStation& station)
{
    member("id", station.id);
    member("geodetic", station.geodetic);
    member("source", station.source);
}

/// Older programs read nine texts in each row.
void WriteCommonPoints(const JsonTextWriter& member, const Project& project)
{
    std::vector<std::array<std::string, 9>> rows;
    std::vector<std::string> switches;
    for (const CommonPointRow& row : project.coordinateParameterRows) {
        auto& cells = rows.emplace_back();
        std::ranges::copy(row.texts, cells.begin());
        cells[7] = row.fitsPlane ? "1" : "0";
        cells[8] = row.fitsHeight ? "1" : "0";
        switches.push_back(row.ownSwitches);
    }
    member.Rows("coordinateParameterRows", rows);
    if (rows.empty() && project.commonPointFit == PlaneFitParameters())
        return;
    member("commonPointSwitches", switches);
    member("commonPointFit", Numbers(project.commonPointFit));
}

void WriteNetwork(const JsonTextWriter& member, const Project& project)
{
    member("format", "VeZevoProject");
    member("version", 3);
    member("storageLayout", CachesInWorkFolders);
    member(ChoicesMember, true);
    member("name", project.name);
    member("frame", project.frame);
    member("epoch", project.epoch);
    member("qualityStandard", project.qualityStandard);
    member("qualityGrade", project.qualityGrade);
    member("hasReference", project.hasReference);
    member("referencePoint", project.referencePoint);
    member("referenceCoordinate", project.referenceCoordinate);
    member("residualLimit", project.residualLimit);
    member("configuredNetworkReferenceFactor", project.configuredNetworkReferenceFactor);
    member("baselineCheckFixedError", project.baselineCheckFixedError);
    member("baselineCheckProportionalErrorPpm", project.baselineCheckProportionalErrorPpm);
    member.Object("projection",
                  [&](const auto& values) { WriteProjection(values, project.projection); });
    WriteEllipsoid(member, "sourceEllipsoid", project.sourceEllipsoid);
    member.Object("projectionPlanes", [&](const auto& values) {
        WriteProjectionPlanes(values, project.projectionPlanes);
    });
    member.Object("coordinateTransform",
                  [&](const auto& values) { WriteTransform(values, project.projection); });
    WriteCommonPoints(member, project);
    member.Records("baselines", JqAlgorithm::Gnss::NetworkBaselines(project), WriteBaseline);
    member.Records("controls", project.controls, WriteControl);
    member("history", project.history);
    member.Records("approximateStations", project.approximateStations, WriteStation);
}

std::size_t TypicalSize(const Project& project)
{
    std::size_t photos = 0;
    for (const DroneFlight& flight : project.droneFlights)
        photos += flight.photos.size();
    return 100'000 + 5000 * project.files.size() + 3000 * project.tasks.size() +
           500 * (photos + project.importedBaselines.size());
}

} // namespace

QByteArray ProjectToJson(const Project& project)
{
    CheckGeneralMembers(project);
    CheckProjection(project.projection);
    CheckProjectionPlanes(project.projectionPlanes);
    CheckProcessingRecords(project);
    std::string text;
    text.reserve(TypicalSize(project)); // growing would copy the whole text several times
    text = "{";
    WriteNetwork(JsonTextWriter(text, JsonTextWriter::Refused), project);
    JsonTextWriter(text).Object("processing", [&](const JsonTextWriter& member) {
        WriteProcessingDocument(member, project);
    });
    text += '}';
    return QByteArray(text.data(), qsizetype(text.size()));
}

} // namespace JqIO::Gnss
