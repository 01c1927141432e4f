#include "Errors.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ProcessingDocument.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectFields.h"
#include "text/Utf8.h"

#include <cmath>
#include <set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqDomain::GaussProjectionSettings;

namespace {

QJsonArray TextsToJson(std::span<const std::string> texts)
{
    return StringListToJson({texts.begin(), texts.end()});
}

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

QJsonObject PlaneToJson(const ProjectionPlaneSegment& plane)
{
    return {{"firstPoint", ToQString(plane.firstPoint)},
            {"lastPoint", ToQString(plane.lastPoint)},
            {"basePoint", ToQString(plane.basePoint)},
            {"directionPoint", ToQString(plane.directionPoint)},
            {"centralMeridian", plane.centralMeridian},
            {"projectionHeight", plane.projectionHeight},
            {"referencePlane", qint64(plane.referencePlane)}};
}

QJsonObject ProjectionPlanesToJson(const ProjectionPlaneSettings& settings)
{
    return {{"multiple", settings.multiple},
            {"externalOrigin", settings.externalOrigin},
            {"heightDifference", settings.heightDifference},
            {"consecutivePoints", qint64(settings.consecutivePoints)},
            {"requestedPlanes", qint64(settings.multiple ? settings.requestedPlanes : 1)},
            {"planes", RecordsToJson(settings.planes, PlaneToJson)},
            {"pointOrder", StringListToJson(settings.pointOrder)}};
}

QJsonObject ProjectionToJson(const GaussProjectionSettings& settings)
{
    return {{"configured", settings.configured},
            {"centralMeridian", settings.centralMeridian},
            {"projectionHeight", settings.projectionHeight},
            {"falseEasting", settings.falseEasting},
            {"falseNorthing", settings.falseNorthing},
            {"hasHeightAnomaly", settings.hasHeightAnomaly},
            {"heightAnomaly", settings.heightAnomaly},
            {"ellipsoid", EllipsoidToJson(settings.ellipsoid)},
            {"zoneWidth", settings.zoneWidth},
            {"averageLatitude", settings.averageLatitude},
            {"scaleFactor", settings.scaleFactor},
            {"includeZone", settings.includeZone},
            {"northPositive", settings.northPositive},
            {"eastPositive", settings.eastPositive}};
}

QJsonObject TransformToJson(const GaussProjectionSettings& settings)
{
    return {{"modelCode", settings.modelCode},
            {"heightFittingConfigured", settings.heightFittingConfigured},
            {"forward", FourParameterBlockToJson(settings.forward)},
            {"inverse", FourParameterBlockToJson(settings.inverse)},
            {"sevenForward", SevenParameterBlockToJson(settings.sevenForward)},
            {"sevenInverse", SevenParameterBlockToJson(settings.sevenInverse)}};
}

void WriteUnlessEmpty(QJsonObject& object, const char* key, const std::string& text)
{
    if (!text.empty())
        object.insert(QLatin1String(key), ToQString(text));
}

QJsonObject BaselineToJson(const Baseline& baseline)
{
    QJsonObject object{{"covariance", NumbersToJson(baseline.covariance)},
                       {"delta", TripleToJson(baseline.delta)},
                       {"enabled", baseline.enabled},
                       {"from", ToQString(baseline.from)},
                       {"id", ToQString(baseline.id)},
                       {"observationEnd", ToQString(baseline.observationEnd)},
                       {"observationStart", ToQString(baseline.observationStart)},
                       {"source", ToQString(baseline.source)},
                       {"sourceLine", qint64(baseline.sourceLine)},
                       {"to", ToQString(baseline.to)}};
    WriteUnlessEmpty(object, "observationMode", baseline.observationMode);
    WriteUnlessEmpty(object, "solutionStatus", baseline.solutionStatus);
    WriteUnlessEmpty(object, "frequencyMode", baseline.frequencyMode);
    if (baseline.hasSegmentConsistency) {
        object["hasSegmentConsistency"] = true;
        object["segmentConsistencyConflict"] = baseline.segmentConsistencyConflict;
        object["segmentFixedCount"] = baseline.segmentFixedCount;
        object["segmentMaximumDifferenceMeters"] = baseline.segmentMaximumDifferenceMeters;
    }
    if (baseline.hasRatio)
        object["ratio"] = baseline.ratio;
    if (baseline.hasRms)
        object["rms"] = baseline.rms;
    return object;
}

QJsonObject ControlToJson(const ControlPoint& control)
{
    QJsonObject object{{"id", ToQString(control.id)},
                       {"coordinate", TripleToJson(control.coordinate)},
                       {"use", ControlPointUseCode(control.use)},
                       {"horizontalSigma", control.horizontalSigma},
                       {"verticalSigma", control.verticalSigma},
                       {"horizontal", control.horizontal},
                       {"vertical", control.vertical},
                       {"source", ToQString(control.source)},
                       {"precisionSource", ToQString(control.precisionSource)},
                       {"automaticWeight", control.automaticWeight},
                       {"hasTarget", control.hasTarget},
                       {"targetHorizontal", control.targetHorizontal},
                       {"targetVertical", control.targetVertical}};
    if (control.hasGeodeticInput)
        object["geodeticInput"] = TripleToJson(control.geodeticInput);
    if (control.hasTarget)
        object["target"] = TripleToJson(control.target);
    if (const auto& fields = control.originalFields; !fields[0].empty()) {
        const bool fourColumns = fields[4].empty() && fields[5].empty() && fields[6].empty();
        object["originalFields"] = TextsToJson(std::span(fields).first(fourColumns ? 4 : 7));
    }
    return object;
}

QJsonObject StationToJson(const ApproximateStation& station)
{
    return {{"id", ToQString(station.id)},
            {"geodetic", TripleToJson(station.geodetic)},
            {"source", ToQString(station.source)}};
}

} // namespace

QJsonObject ProjectToJson(const Project& project)
{
    CheckProjectionPlanes(project.projectionPlanes);
    return {
        {"format", "VeZevoProject"},
        {"version", 3},
        {"name", ToQString(project.name)},
        {"frame", ToQString(project.frame)},
        {"epoch", ToQString(project.epoch)},
        {"qualityStandard", ToQString(project.qualityStandard)},
        {"qualityGrade", ToQString(project.qualityGrade)},
        {"hasReference", project.hasReference},
        {"referencePoint", ToQString(project.referencePoint)},
        {"referenceCoordinate", TripleToJson(project.referenceCoordinate)},
        {"residualLimit", project.residualLimit},
        {"configuredNetworkReferenceFactor", project.configuredNetworkReferenceFactor},
        {"baselineCheckFixedError", project.baselineCheckFixedError},
        {"baselineCheckProportionalErrorPpm", project.baselineCheckProportionalErrorPpm},
        {"projection", ProjectionToJson(project.projection)},
        {"sourceEllipsoid", EllipsoidToJson(project.sourceEllipsoid)},
        {"projectionPlanes", ProjectionPlanesToJson(project.projectionPlanes)},
        {"coordinateTransform", TransformToJson(project.projection)},
        {"coordinateParameterRows", RecordsToJson(project.coordinateParameterRows, TextsToJson)},
        {"baselines", RecordsToJson(project.baselines, BaselineToJson)},
        {"controls", RecordsToJson(project.controls, ControlToJson)},
        {"history", StringListToJson(project.history)},
        {"approximateStations", RecordsToJson(project.approximateStations, StationToJson)},
        {"processing", ProcessingDocumentToJson(project)}};
}

} // namespace JqIO::Gnss
