#include "Errors.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/ComputedTargets.h"
#include "gnss/document/ProcessingDocument.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectFields.h"
#include "text/FiniteNumber.h"
#include "text/Utf8.h"

#include <QJsonDocument>

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

namespace JqIO::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

// Members that older documents lack. The field keeps its default then, and the answer is false.
template <class Field, class Read>
bool ReadIfPresent(const QJsonObject& object, const char* name, Field& field, Read read)
{
    const bool present = object.contains(QLatin1String(name));
    if (present)
        field = read(object, name);
    return present;
}

bool ReadOptional(const QJsonObject& object, const char* name, std::string& text)
{
    return ReadIfPresent(object, name, text, ReadStringField);
}

bool ReadOptional(const QJsonObject& object, const char* name, double& number)
{
    return ReadIfPresent(object, name, number, ReadNumberField);
}

bool ReadOptional(const QJsonObject& object, const char* name, bool& flag)
{
    return ReadIfPresent(object, name, flag, ReadBoolField);
}

/// From 0, which stands for a member that isn't there.
int ReadOptionalInteger(const QJsonObject& object, const char* name, int maximum)
{
    double number = 0;
    ReadOptional(object, name, number);
    Require(IsWholeNumberWithin(number, 0, maximum), std::string("工程文件中的数值无效：") + name);
    return int(number);
}

template <class FromJson>
auto ReadList(const QJsonValue& value, const char* name, FromJson fromJson)
{
    const QJsonArray array = ReadArray(value, AnyLength, name);
    std::vector<decltype(fromJson(value))> list;
    list.reserve(std::size_t(array.size()));
    for (const auto entry : array)
        list.push_back(fromJson(entry));
    return list;
}

template <class FromJson>
auto ReadOptionalList(const QJsonValue& value, const char* name, FromJson fromJson)
{
    return ReadList(value.isUndefined() ? QJsonArray() : value, name, fromJson);
}

std::string RequireText(const QJsonValue& value, const char* message)
{
    Require(value.isString(), message);
    return value.toString().toStdString();
}

void CheckFormat(const QJsonObject& document)
{
    Require(ReadStringField(document, "format") == "VeZevoProject" &&
                IsWholeNumberWithin(ReadNumberField(document, "version"), 1, 3),
            "不支持的工程格式或版本");
}

void ReadGeneralMembers(const QJsonObject& document, Project& project)
{
    if (std::string name = ReadStringField(document, "name"); !name.empty())
        project.name = std::move(name);
    project.frame = NormalizeFrameName(ToQString(ReadStringField(document, "frame")));
    project.epoch = ReadStringField(document, "epoch");
    ReadOptional(document, "qualityStandard", project.qualityStandard);
    ReadOptional(document, "qualityGrade", project.qualityGrade);
    project.hasReference = ReadBoolField(document, "hasReference");
    project.referencePoint = ReadStringField(document, "referencePoint");
    project.referenceCoordinate = TripleFromJson(document["referenceCoordinate"]);
    project.residualLimit = ReadNumberField(document, "residualLimit");
    ReadOptional(document, "configuredNetworkReferenceFactor",
                 project.configuredNetworkReferenceFactor);
    ReadOptional(document, "baselineCheckFixedError", project.baselineCheckFixedError);
    ReadOptional(document, "baselineCheckProportionalErrorPpm",
                 project.baselineCheckProportionalErrorPpm);
    CheckGeneralMembers(project);
}

CommonPointRow CommonPointFromJson(const QJsonValue& value)
{
    std::array<std::string, 9> cells;
    const QJsonArray texts = ReadArray(value, int(cells.size()), "求参共同点");
    for (qsizetype column = 0; column < texts.size(); ++column)
        cells[column] = RequireText(texts[column], "求参共同点必须为文本");
    CommonPointRow row{.fitsPlane = cells[7] == "1", .fitsHeight = cells[8] == "1"};
    std::move(cells.begin(), cells.begin() + row.texts.size(), row.texts.begin());
    return row;
}

void ReadProjection(const QJsonObject& object, GaussProjectionSettings& settings)
{
    settings.configured = ReadBoolField(object, "configured");
    settings.centralMeridian = ReadNumberField(object, "centralMeridian");
    settings.projectionHeight = ReadNumberField(object, "projectionHeight");
    settings.falseEasting = ReadNumberField(object, "falseEasting");
    settings.falseNorthing = ReadNumberField(object, "falseNorthing");
    settings.hasHeightAnomaly = ReadBoolField(object, "hasHeightAnomaly");
    settings.heightAnomaly = ReadNumberField(object, "heightAnomaly");
    if (object.contains("ellipsoid"))
        settings.ellipsoid = EllipsoidFromJson(object["ellipsoid"]);
    if (double width = 0; ReadOptional(object, "zoneWidth", width)) {
        Require(IsZoneWidth(width), "无效的投影分带");
        settings.zoneWidth = width == 6 ? 6 : 3;
    }
    ReadOptional(object, "averageLatitude", settings.averageLatitude);
    ReadOptional(object, "scaleFactor", settings.scaleFactor);
    ReadOptional(object, "includeZone", settings.includeZone);
    ReadOptional(object, "northPositive", settings.northPositive);
    ReadOptional(object, "eastPositive", settings.eastPositive);
}

ProjectionPlaneSegment PlaneFromJson(const QJsonValue& value)
{
    const QJsonObject object = RequireObject(value);
    ProjectionPlaneSegment plane{
        .firstPoint = ReadStringField(object, "firstPoint"),
        .lastPoint = ReadStringField(object, "lastPoint"),
        .basePoint = ReadStringField(object, "basePoint"),
        .directionPoint = ReadStringField(object, "directionPoint"),
        .centralMeridian = ReadFiniteNumber(object["centralMeridian"], "中央子午线"),
        .projectionHeight = ReadFiniteNumber(object["projectionHeight"], "投影面高"),
        .referencePlane = std::uint32_t(ReadSegmentInteger(object["referencePlane"], 0))};
    Require(std::abs(plane.centralMeridian) <= 180 && std::abs(plane.projectionHeight) <= 100000,
            "投影面参数超出范围");
    return plane;
}

ProjectionPlaneSettings ProjectionPlanesFromJson(const QJsonObject& object)
{
    ProjectionPlaneSettings settings;
    const bool multiple = ReadBoolField(object, "multiple");
    settings.externalOrigin = ReadBoolField(object, "externalOrigin");
    settings.heightDifference = ReadFiniteNumber(object["heightDifference"], "分段高差");
    Require(settings.heightDifference > 0, "分段高差必须大于零");
    settings.consecutivePoints = std::uint32_t(ReadSegmentInteger(object["consecutivePoints"], 1));
    const int requested = ReadSegmentInteger(object["requestedPlanes"], 0);
    settings.requestedPlanes = std::uint32_t(multiple ? requested : 1);
    settings.multiple = settings.requestedPlanes != 1;

    std::set<std::string> seen;
    settings.pointOrder =
        ReadOptionalList(object["pointOrder"], "投影点序", [&](const QJsonValue& value) {
            std::string point = RequireText(value, "投影点序必须为字符串");
            Require(!point.empty() && seen.insert(point).second, "投影点序含空点号或重复点号");
            return point;
        });
    Require(object["planes"].toArray().size() <= SegmentCountLimit, "投影面数量超过上限");
    settings.planes = ReadList(object["planes"], "投影面", PlaneFromJson);
    return settings;
}

PlaneFitParameters WithConstantHeightStep(const PlaneFitParameters& block, double step)
{
    return {.CX = block.CX, .CY = block.CY, .Ra = block.Ra, .Km = block.Km, .a = step};
}

/// Before there were model codes, each group of parameters had a switch.
void ReadModelSwitches(const QJsonObject& object, GaussProjectionSettings& settings)
{
    const bool four = ReadBoolField(object, "fourEnabled");
    const bool height = ReadBoolField(object, "heightEnabled");
    bool seven = false;
    ReadOptional(object, "sevenEnabled", seven);
    if (seven || (!four && !height)) {
        settings.modelCode = seven ? ConversionModel::SevenParameter : ConversionModel::Cgcs2000;
        return;
    }
    settings.modelCode = ConversionModel::FourParameter;
    if (!four) {
        settings.forward = WithoutFourParameters(settings.forward);
        settings.inverse = WithoutFourParameters(settings.inverse);
    }
    if (!height) {
        const double anomaly = settings.hasHeightAnomaly ? settings.heightAnomaly : 0;
        settings.forward = WithConstantHeightStep(settings.forward, 0 - anomaly);
        settings.inverse = WithConstantHeightStep(settings.inverse, anomaly);
    }
    settings.hasHeightAnomaly = false;
}

void ReadTransform(const QJsonObject& object, GaussProjectionSettings& settings)
{
    ReadOptional(object, "heightFittingConfigured", settings.heightFittingConfigured);
    settings.forward = FourParameterBlockFromJson(object["forward"]);
    settings.inverse = FourParameterBlockFromJson(object["inverse"]);
    if (object.contains("sevenForward")) {
        settings.sevenForward = SevenParameterBlockFromJson(object["sevenForward"]);
        settings.sevenInverse = SevenParameterBlockFromJson(object["sevenInverse"]);
    }
    if (!object.contains("modelCode"))
        return ReadModelSwitches(object, settings);
    constexpr std::array codes{ConversionModel::Combined, ConversionModel::FourParameter,
                               ConversionModel::SevenParameter, ConversionModel::Cgcs2000};
    const double code = ReadFiniteNumber(object["modelCode"], "转换模型");
    Require(std::ranges::count(codes, code) > 0, "T47 转换模型无效");
    settings.modelCode = int(code);
}

void ReadCoordinateSystem(const QJsonObject& document, Project& project)
{
    project.coordinateParameterRows =
        ReadOptionalList(document["coordinateParameterRows"], "求参共同点", CommonPointFromJson);
    if (document.contains("projection"))
        ReadProjection(RequireObject(document["projection"]), project.projection);
    if (document.contains("sourceEllipsoid"))
        project.sourceEllipsoid = EllipsoidFromJson(document["sourceEllipsoid"]);
    if (document.contains("projectionPlanes"))
        project.projectionPlanes =
            ProjectionPlanesFromJson(RequireObject(document["projectionPlanes"]));
    if (document.contains("coordinateTransform"))
        ReadTransform(RequireObject(document["coordinateTransform"]), project.projection);
    project.projection = NormalizeConversionModel(project.projection);
}

void ReadSegmentConsistency(const QJsonObject& object, Baseline& baseline)
{
    if (!ReadOptional(object, "hasSegmentConsistency", baseline.hasSegmentConsistency))
        return;
    baseline.segmentConsistencyConflict = ReadBoolField(object, "segmentConsistencyConflict");
    const double count = ReadNumberField(object, "segmentFixedCount");
    baseline.segmentMaximumDifferenceMeters =
        ReadNumberField(object, "segmentMaximumDifferenceMeters");
    CheckSegments(count, baseline.segmentMaximumDifferenceMeters);
    baseline.segmentFixedCount = int(count);
}

Baseline BaselineFromJson(const QJsonValue& value)
{
    const QJsonObject object = RequireObject(value);
    Baseline baseline;
    baseline.id = ReadStringField(object, "id");
    baseline.from = ReadStringField(object, "from");
    baseline.to = ReadStringField(object, "to");
    baseline.delta = TripleFromJson(object["delta"]);
    const QJsonArray covariance = ReadArray(object["covariance"], 6, "covariance");
    for (std::size_t i = 0; i < baseline.covariance.size(); ++i)
        baseline.covariance[i] = ReadFiniteNumber(covariance[qsizetype(i)], "covariance");
    baseline.enabled = ReadBoolField(object, "enabled");
    baseline.source = ReadStringField(object, "source");
    const double line = ReadNumberField(object, "sourceLine");
    Require(IsWholeNumberWithin(line, 0, std::numeric_limits<std::int32_t>::max()),
            "sourceLine 必须为非负整数");
    baseline.sourceLine = std::uint32_t(line);
    baseline.survey = ReadOptionalInteger(object, "survey", std::numeric_limits<int>::max());
    ReadOptional(object, "observationStart", baseline.observationStart);
    ReadOptional(object, "observationEnd", baseline.observationEnd);
    ReadOptional(object, "observationMode", baseline.observationMode);
    ReadOptional(object, "solutionStatus", baseline.solutionStatus);
    ReadOptional(object, "frequencyMode", baseline.frequencyMode);
    ReadSegmentConsistency(object, baseline);
    baseline.hasRatio = ReadOptional(object, "ratio", baseline.ratio);
    baseline.hasRms = ReadOptional(object, "rms", baseline.rms);
    return baseline;
}

void ReadOriginalFields(const QJsonValue& value, ControlPoint& control)
{
    const QJsonArray fields = ReadArray(value, AnyLength, "originalFields");
    Require(fields.size() == 4 || fields.size() == 7, "原始控制点字段必须为四列或七列");
    std::ranges::transform(fields, control.originalFields.begin(),
                           [](const auto& field) { return field.toString().toStdString(); });
    CheckOriginalFields(std::span(control.originalFields).first(fields.size()));
}

void ReadTarget(const QJsonObject& object, ControlPoint& control)
{
    if (ReadOptional(object, "hasTarget", control.hasTarget)) {
        control.targetHorizontal = ReadBoolField(object, "targetHorizontal");
        control.targetVertical = ReadBoolField(object, "targetVertical");
        if (control.hasTarget)
            control.target = TripleFromJson(object["target"]);
        ReadOptional(object, "hasTargetHeight", control.hasTargetHeight);
        control.hasComputedPlace = ReadOptionalInteger(object, "targetOrigin", 3) != 0;
        control.hasComputedHeight = ReadOptionalInteger(object, "targetHeightOrigin", 2) != 0;
    } else if (!control.originalFields[4].empty()) {
        // Older documents have the target only as the last three fields of the imported row.
        for (std::size_t axis = 0; axis < 3; ++axis) {
            const auto number = JqShared::FiniteNumber(ToQString(control.originalFields[4 + axis]));
            Require(number, "原始目标坐标不是有限数值");
            control.target[axis] = *number;
        }
        control.hasTarget = control.targetHorizontal = true;
    }
}

ControlPoint ControlFromJson(const QJsonValue& value)
{
    const QJsonObject object = RequireObject(value);
    ControlPoint control;
    control.id = ReadStringField(object, "id");
    control.coordinate = TripleFromJson(object["coordinate"]);
    control.use = ParseControlPointUse(ToQString(ReadStringField(object, "use")));
    control.horizontalSigma = ReadNumberField(object, "horizontalSigma");
    control.verticalSigma = ReadNumberField(object, "verticalSigma");
    control.horizontal = ReadBoolField(object, "horizontal");
    control.vertical = ReadBoolField(object, "vertical");
    control.source = ReadStringField(object, "source");
    control.precisionSource = ReadStringField(object, "precisionSource");
    if (!ReadOptional(object, "automaticWeight", control.automaticWeight))
        control.automaticWeight = (control.horizontal && control.horizontalSigma == 0) ||
                                  (control.vertical && control.verticalSigma == 0);
    control.hasGeodeticInput = object.contains("geodeticInput");
    if (control.hasGeodeticInput)
        control.geodeticInput = TripleFromJson(object["geodeticInput"]);
    if (object.contains("originalFields"))
        ReadOriginalFields(object["originalFields"], control);
    ReadTarget(object, control);
    // Older programs held a network by positions that a constrained adjustment had given.
    const auto isFrom = [&](const char* source) {
        return control.source.find(source) != std::string::npos;
    };
    control.hasComputedPosition =
        object["followsNetwork"].toBool() ||
        (isFrom(AddedControlSource) &&
         (isFrom("自由网") || !(isFrom("三维约束") || isFrom("PPK固定解") || isFrom("用户定义"))));
    return control;
}

ApproximateStation StationFromJson(const QJsonValue& value)
{
    const QJsonObject object = RequireObject(value);
    ApproximateStation station;
    station.id = ReadStringField(object, "id");
    station.geodetic = TripleFromJson(object["geodetic"]);
    station.source = ReadStringField(object, "source");
    return station;
}

/// The list holds the tasks' baselines, too, which stand with the tasks.
void DropTaskBaselines(Project& project)
{
    const JqAlgorithm::Gnss::NameIndex tasks(project.tasks, &BaselineTask::id);
    std::erase_if(project.importedBaselines,
                  [&](const Baseline& baseline) { return tasks.Find(baseline.id); });
}

/// Older documents don't tell which common points are control points, and what they gave.
void ReadCommonPointOrigins(const QJsonObject& document, Project& project)
{
    if (!document.contains("commonPointFit"))
        return JqAlgorithm::Gnss::RecogniseCommonPoints(project);
    project.commonPointFit = FourParameterBlockFromJson(document["commonPointFit"]);
    auto& rows = project.coordinateParameterRows;
    const QJsonArray switches =
        ReadArray(document["commonPointSwitches"], int(rows.size()), "求参共同点");
    for (qsizetype row = 0; row < switches.size(); ++row)
        rows[row].ownSwitches = RequireText(switches[row], "求参共同点必须为文本");
}

/// Older documents don't tell computed targets from known ones, and hold the constant where nobody
/// chose a height model.
void SupplyChoices(Project& project)
{
    JqAlgorithm::Gnss::RecogniseComputedTargets(project);
    if (!HasHeightFitting(project.projection))
        project.projection.forward.Type = HeightFittingType::Plane;
}

} // namespace

Project ProjectFromDocument(const QByteArray& json)
{
    QJsonParseError error;
    const auto parsed = QJsonDocument::fromJson(json, &error);
    if (!parsed.isObject())
        ThrowRuntimeError("工程 JSON 无效：" +
                          (parsed.isArray() ? QString("顶层必须为对象") : error.errorString()));
    const QJsonObject document = parsed.object();
    CheckFormat(document);

    Project project;
    ReadGeneralMembers(document, project);
    ReadCoordinateSystem(document, project);
    project.importedBaselines = ReadList(document["baselines"], "baselines", BaselineFromJson);
    project.controls = ReadList(document["controls"], "controls", ControlFromJson);
    project.approximateStations =
        ReadOptionalList(document["approximateStations"], "approximateStations", StationFromJson);
    project.history = ReadList(document["history"], "history", [](const QJsonValue& line) {
        return RequireText(line, "历史记录必须为字符串");
    });
    ReadProcessingDocument(document["processing"].toObject(), project);
    DropTaskBaselines(project);
    if (!document.contains(ChoicesMember))
        SupplyChoices(project);
    ReadCommonPointOrigins(document, project);
    return project;
}

} // namespace JqIO::Gnss
