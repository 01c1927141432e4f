#include "gnss/conversion/CommonPointFit.h"

#include "AngleUnits.h"
#include "ErrorText.h"
#include "FindRecord.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AddedControls.h"
#include "gnss/LocalFrame.h"
#include "gnss/adjustment/AdjustmentProgress.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

#include <Eigen/QR>

#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using JqShared::FormatFullNumber;

namespace {

constexpr int HeightTermCount[] = {1, 3, 6, 3}; // by HeightFittingType

/// The places in a CommonPointRow.
enum Column { Name, Source1, Source2, SourceHeight, North, East, Height, InPlaneFit, InHeightFit };

void RequireFitSettings(const Project& project, int heightType)
{
    RequireNoError(ValidateProjectionSettings(project.projection, true));
    Require(heightType >= HeightFittingType::Constant && heightType <= HeightFittingType::Tgo,
            "高程拟合类型无效");
}

T47ControlPoint CommonPoint(const std::string& name, const UCoordinatePoint& source,
                            const Triple& target)
{
    return {.name = name,
            .B = source.x,
            .L = source.y,
            .H = source.z,
            .x = target[0],
            .y = target[1],
            .h = target[2]};
}

UCoordinatePoint SourcePlanePoint(const Project& project, const Triple& geocentric)
{
    return GeocentricToSourcePlane(ToPoint(geocentric), project.projection);
}

bool DeterminesModel(const std::vector<T47ControlPoint>& points, int terms)
{
    Eigen::MatrixX2d offsetsKm(points.size(), 2);
    for (Eigen::Index row = 0; row < offsetsKm.rows(); ++row)
        offsetsKm.row(row) << points[row].B, points[row].L;
    offsetsKm = ((offsetsKm.rowwise() - offsetsKm.colwise().mean()) / 1000).eval();
    if (!(offsetsKm.squaredNorm() >= 1e-12))
        return false;
    Eigen::MatrixXd design(points.size(), 6);
    for (Eigen::Index row = 0; row < design.rows(); ++row) {
        const double u = offsetsKm(row, 0);
        const double v = offsetsKm(row, 1);
        design.row(row) << 1, u, v, u * u, v * v, u * v;
    }
    Eigen::ColPivHouseholderQR<Eigen::MatrixXd> qr(design.leftCols(terms));
    // Coordinates of millions of metres round far more coarsely than the default allows for.
    qr.setThreshold(1e-8);
    return qr.rank() == terms;
}

void RequireSolvable(const std::vector<T47ControlPoint>& points, int heightType)
{
    const int terms = HeightTermCount[heightType];
    const bool hasOtherWay = heightType != HeightFittingType::Constant && points.size() >= 2;
    const std::string advice =
        hasOtherWay ? "。可在“坐标系统”的“高程拟合”页改选“固定差”，再重新计算" : "";
    Require(std::ssize(points) >= std::max(2, terms),
            "共同点不足：四参数至少 2 点，平面/TGO 至少 3 点，二次曲面至少 6 点" + advice);
    for (const T47ControlPoint& point : points) {
        Require(UCoordinatePoint{point.x, point.y, point.h}.IsFinite(),
                "共同点目标坐标无效：" + point.name);
    }
    Require(DeterminesModel(points, terms),
            "共同点重合、共线或分布不足，无法唯一求出所选模型" + advice);
}

void RequireUsableFit(GaussProjectionSettings settings, const PlaneFitParameters& fit)
{
    settings.forward = fit;
    settings.modelCode = ConversionModel::FourParameter;
    settings.hasHeightAnomaly = false;
    RequireNoError(ValidateProjectionSettings(settings, true));
}

double Known(std::optional<double> value)
{
    Require(value, "坐标包含空值或无效数值");
    return *value;
}

double ReadSignedAngle(std::string_view cell)
{
    const double degrees = Known(ReadAngleCell(cell));
    const std::string upper = JqShared::AsciiUpper(JqShared::Trimmed(cell));
    return upper.ends_with('S') || upper.ends_with('W') ? -std::abs(degrees) : degrees;
}

/// Reads the table's rows one by one; their names must differ and their sources be of one kind.
class CommonPointReader {
public:
    CommonPointReader(const Project& project, CommonPointFitKind fit)
        : m_project(project), m_fit(fit)
    {
    }

    T47ControlPoint Read(const CommonPointRow& row)
    {
        const std::string name(JqShared::Trimmed(row[Name]));
        try {
            Require(!name.empty() && m_names.insert(name).second, "点号为空或重复");
            return ReadCoordinates(name, row);
        } catch (const std::runtime_error& error) {
            ThrowRuntimeError("共同点 " + name + "：" + error.what());
        }
    }

private:
    T47ControlPoint ReadCoordinates(const std::string& name, const CommonPointRow& row)
    {
        const auto kind = DetectCoordinatePairKind(row[Source1], row[Source2]);
        Require(kind != CoordinatePairKind::Undecided, "无法识别源坐标");
        Require(m_kind.value_or(kind) == kind, "源坐标类型混合，请核对");
        m_kind = kind;

        const auto number = [&row](Column column) { return Known(ReadNumberCell(row[column])); };
        const bool fitsHeights = m_fit == CommonPointFitKind::Height;
        Triple target{number(North), number(East), fitsHeights ? number(Height) : 0};
        UCoordinatePoint source;
        if (kind == CoordinatePairKind::Geodetic) {
            const Triple geodetic{ReadSignedAngle(row[Source1]), ReadSignedAngle(row[Source2]),
                                  number(SourceHeight)};
            source = SourcePlanePoint(m_project, ToGeocentric(geodetic, m_project.sourceEllipsoid));
        } else {
            source = {number(Source1), number(Source2), number(SourceHeight)};
        }
        if (!fitsHeights)
            target[2] = source.z;

        T47ControlPoint point = CommonPoint(name, source, target);
        point.latitudeText = row[Source1];
        point.longitudeText = row[Source2];
        return point;
    }

    const Project& m_project;
    CommonPointFitKind m_fit;
    std::set<std::string> m_names;
    std::optional<CoordinatePairKind> m_kind;
};

bool HasUsableSource(const ControlPoint& control)
{
    return !control.id.empty() && control.hasGeodeticInput &&
           IsPlausibleGeodetic(control.geodeticInput) &&
           std::abs(control.geodeticInput[2]) <= 100000;
}

/// Older projects hold an added station's ellipsoidal height also as the target's. Unless the user
/// ticks it, that is no known height.
bool HasKnownHeight(const ControlPoint& control)
{
    constexpr double Rounding = 1e-6; // metres
    return control.hasTargetHeight && std::isfinite(control.target[2]) &&
           control.targetHeightOrigin == TargetOrigin::Known &&
           (control.targetVertical ||
            std::abs(control.target[2] - control.geodeticInput[2]) > Rounding);
}

/// An empty new cell says nothing.
bool Differ(const std::string& old, const std::string& now, Column column)
{
    constexpr double Millimetre = 0.001, MillimetreInDegrees = 1e-8, Rounding = 1 - 1e-6;
    const bool isAngle = column == Source1 || column == Source2;
    const auto read = [isAngle](const std::string& cell) {
        return isAngle ? ReadAngleCell(cell) : ReadNumberCell(cell);
    };
    const auto before = read(old), after = read(now);
    return after && (!before || std::abs(*after - *before) >=
                                    Rounding * (isAngle ? MillimetreInDegrees : Millimetre));
}

bool Renew(CommonPointRow& row, const CommonPointRow& now)
{
    const bool isGeodetic =
        DetectCoordinatePairKind(row[Source1], row[Source2]) == CoordinatePairKind::Geodetic;
    bool hasChanged = false;
    for (int column = isGeodetic ? Source1 : North; column <= Height; ++column) {
        if (Differ(row[column], now[column], Column(column))) {
            row[column] = now[column];
            hasChanged = true;
        }
    }
    return hasChanged;
}

/// Whether the project's four parameters are those that the table gives.
bool ComeFromTable(const Project& project)
{
    const auto fit = ConvertParametersFromTable(project, CommonPointFitKind::Plane);
    const auto isSame = [&](double PlaneFitParameters::*value) {
        const double stored = project.projection.forward.*value;
        return std::abs(fit.parameters.forward.*value - stored) <=
               1e-9 * std::max(1., std::abs(stored));
    };
    using Fit = PlaneFitParameters;
    return fit.success && isSame(&Fit::CX) && isSame(&Fit::CY) && isSame(&Fit::Ra) &&
           isSame(&Fit::Km);
}

/// How far the source or the target lies from where the row has it.
double PlaneDistance(const CommonPointRow& row, const CommonPointRow& now)
{
    const auto between = [&](Column column, auto read) {
        const auto before = read(row[column]), after = read(now[column]);
        return before && after ? *after - *before : 0;
    };
    const double target = std::hypot(between(North, ReadNumberCell), between(East, ReadNumberCell));
    if (DetectCoordinatePairKind(row[Source1], row[Source2]) != CoordinatePairKind::Geodetic)
        return target;
    constexpr double MetresPerDegree = 111000;
    const auto degrees = [](const std::string& cell) { return ReadAngleCell(cell); };
    const double parallel = std::cos(RadiansPerDegree * degrees(now[Source1]).value_or(0));
    const double source = MetresPerDegree * std::hypot(between(Source1, degrees),
                                                       parallel * between(Source2, degrees));
    return std::max(target, source);
}

bool TakesPart(const CommonPointRow& row)
{
    return row[InPlaneFit] == "1" || row[InHeightFit] == "1";
}

} // namespace

T47CalculationResult FitFourParametersAndHeight(const Project& project,
                                                const std::vector<T47ControlPoint>& points,
                                                int heightType)
{
    return Guarded<T47CalculationResult>([&] {
        RequireFitSettings(project, heightType);
        RequireSolvable(points, heightType);
        auto result = LegacyT47ParameterAlgorithm::Calculate(
            {.points = points,
             .heightFittingType = heightType,
             .sourceForm = T47SourceForm::Numbers,
             .centralMeridianText = FormatFullNumber(project.projection.centralMeridian),
             .projectionHeight = project.projection.projectionHeight});
        Require(result.success, result.message);
        RequireUsableFit(project.projection, result.parameters.forward);
        result.message =
            "已使用 " + std::to_string(points.size()) + " 个共同点；残差为计算值减已知值。";
        return result;
    });
}

T47CalculationResult FitFourParametersAndHeight(const Project& project,
                                                const std::vector<std::string>& controlIds,
                                                int heightType)
{
    return Guarded<T47CalculationResult>([&] {
        RequireFitSettings(project, heightType);
        const std::set selected(controlIds.begin(), controlIds.end());
        std::vector<T47ControlPoint> points;
        for (const ControlPoint& control : project.controls) {
            if (!selected.contains(control.id))
                continue;
            Require(control.hasTarget, "共同点缺少目标坐标：" + control.id);
            const Triple xyz = control.hasGeodeticInput
                                   ? ToGeocentric(control.geodeticInput, project.sourceEllipsoid)
                                   : control.coordinate;
            points.push_back(
                CommonPoint(control.id, SourcePlanePoint(project, xyz), control.target));
        }
        Require(points.size() == selected.size(), "选择的共同点已不存在");
        return FitFourParametersAndHeight(project, points, heightType);
    });
}

T47CalculationResult ConvertParametersFromTable(const Project& project, CommonPointFitKind kind)
{
    return Guarded<T47CalculationResult>([&] {
        const bool fitsHeights = kind == CommonPointFitKind::Height;
        CommonPointReader reader(project, kind);
        std::vector<T47ControlPoint> points;
        for (const CommonPointRow& row : project.coordinateParameterRows) {
            if (row[fitsHeights ? InHeightFit : InPlaneFit] == "1")
                points.push_back(reader.Read(row));
        }
        return FitFourParametersAndHeight(project, points,
                                          fitsHeights ? project.projection.forward.Type
                                                      : HeightFittingType::Constant);
    });
}

CommonPointTable CommonPointsFromControlPoints(const Project& project)
{
    CommonPointTable table;
    int badSources = 0;
    int badTargets = 0;
    int badHeights = 0;
    int computed = 0; // parameters fitted to them would only follow the present ones
    int strays = 0;   // metres beside the positions of others
    const std::set<std::string> stray = FindStrayPositions(project);
    for (const ControlPoint& control : project.controls) {
        const auto& [north, east, height] = control.target;
        if (!HasUsableSource(control)) {
            ++badSources;
        } else if (!control.hasTarget || !std::isfinite(north) || !std::isfinite(east)) {
            ++badTargets;
        } else {
            const bool hasHeight = HasKnownHeight(control);
            badHeights += !hasHeight;
            computed += control.targetOrigin != TargetOrigin::Known;
            const bool isOff = stray.contains(control.id);
            strays += isOff && (control.FitsPlane() || control.FitsHeight());
            const Triple& source = control.geodeticInput;
            table.rows.push_back({control.id, FormatFullNumber(source[0]),
                                  FormatFullNumber(source[1]), FormatFullNumber(source[2]),
                                  FormatFullNumber(north), FormatFullNumber(east),
                                  hasHeight ? FormatFullNumber(height) : "",
                                  control.FitsPlane() && !isOff ? "1" : "0",
                                  control.targetVertical && hasHeight && !isOff ? "1" : "0"});
        }
    }
    table.ok = !table.rows.empty();
    table.summary = "有效共同点 " + std::to_string(table.rows.size()) + " 个；跳过源坐标无效 " +
                    std::to_string(badSources) + " 个、目标平面缺失或无效 " +
                    std::to_string(badTargets) + " 个";
    if (computed > 0)
        table.summary += "；目标平面坐标由程序算出 " + std::to_string(computed) +
                         " 个，不是已知坐标，未勾选平面";
    if (strays > 0)
        table.summary +=
            "；经纬度由程序算出、不适合求参数 " + std::to_string(strays) + " 个，未勾选";
    if (badHeights > 0)
        table.summary += "；目标高程无效 " + std::to_string(badHeights) + " 个，已取消其高程参与";
    return table;
}

std::set<std::string> UnchangedCommonPoints(const Project& project)
{
    std::set<std::string> names;
    for (const CommonPointRow& control : CommonPointsFromControlPoints(project).rows) {
        const auto isUnchanged = [&control](CommonPointRow row) {
            return JqShared::Trimmed(row[Name]) == control[Name] && TakesPart(row) &&
                   !Renew(row, control);
        };
        if (std::ranges::any_of(project.coordinateParameterRows, isUnchanged))
            names.insert(control[Name]);
    }
    return names;
}

std::optional<CorrectedCommonPoint> FindCorrectedCommonPoint(const Project& project)
{
    if (!ComeFromTable(project))
        return {};
    const auto isKnown = [&project](const std::string& name) { // others follow the parameters
        return JqShared::FindRecord(project.controls, &ControlPoint::id, name)->targetOrigin ==
               TargetOrigin::Known;
    };
    std::vector<CorrectedCommonPoint> points;
    for (const CommonPointRow& control : CommonPointsFromControlPoints(project).rows) {
        for (const CommonPointRow& row : project.coordinateParameterRows) {
            if (row[InPlaneFit] == "1" && JqShared::Trimmed(row[Name]) == control[Name] &&
                isKnown(control[Name]))
                points.push_back({control[Name], PlaneDistance(row, control)});
        }
    }
    constexpr double Millimetre = 0.001;
    const auto [least, most] =
        std::ranges::minmax_element(points, {}, &CorrectedCommonPoint::distance);
    if (points.empty() || least->distance > Millimetre) // the table is another source's
        return {};
    return *most;
}

std::vector<std::string> RenewCommonPoints(const Project& project,
                                           std::vector<CommonPointRow>& rows)
{
    const auto controls = CommonPointsFromControlPoints(project).rows;
    const auto isStored = [&project](const CommonPointRow& row) {
        return std::ranges::any_of(project.coordinateParameterRows, [&row](const auto& stored) {
            return std::equal(&stored[Name], &stored[InPlaneFit], &row[Name]);
        });
    };
    std::vector<std::string> changed;
    for (CommonPointRow& row : rows) {
        const auto now = std::ranges::find(controls, JqShared::Trimmed(row[Name]),
                                           [](const auto& control) { return control[Name]; });
        if (TakesPart(row) && now != controls.end() && isStored(row) && Renew(row, *now))
            changed.push_back((*now)[Name]);
    }
    return changed;
}

} // namespace JqAlgorithm::Gnss
