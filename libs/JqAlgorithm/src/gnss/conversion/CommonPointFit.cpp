#include "gnss/conversion/CommonPointFit.h"

#include "ErrorText.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/ParameterFitting.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

#include <Eigen/QR>

#include <map>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using JqShared::FormatFullNumber;

namespace {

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
    const int terms = HeightTermCount(heightType);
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
    const T47ControlPoint &first = points.front(), &last = points.back();
    Require(points.size() > 2 || first.x != last.x || first.y != last.y,
            first.name + "、" + last.name + " 的 X、Y 相同");
}

void RequireUsableFit(GaussProjectionSettings settings, const PlaneFitParameters& fit)
{
    settings.forward = fit;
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
        const std::string name(JqShared::Trimmed(row.Name()));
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
        const auto kind = DetectCoordinatePairKind(row.Source(0), row.Source(1));
        Require(kind != CoordinatePairKind::Undecided, "无法识别源坐标");
        Require(m_kind.value_or(kind) == kind, "源坐标类型混合，请核对");
        m_kind = kind;

        const auto number = [](const std::string& cell) { return Known(ReadNumberCell(cell)); };
        const bool fitsHeights = m_fit == CommonPointFitKind::Height;
        Triple target{number(row.Target(0)), number(row.Target(1)),
                      fitsHeights ? number(row.Target(2)) : 0};
        UCoordinatePoint source;
        if (kind == CoordinatePairKind::Geodetic) {
            const Triple geodetic{ReadSignedAngle(row.Source(0)), ReadSignedAngle(row.Source(1)),
                                  number(row.Source(2))};
            source = SourcePlanePoint(m_project, ToGeocentric(geodetic, m_project.sourceEllipsoid));
        } else {
            source = {number(row.Source(0)), number(row.Source(1)), number(row.Source(2))};
        }
        if (!fitsHeights)
            target[2] = source.z;

        T47ControlPoint point = CommonPoint(name, source, target);
        point.latitudeText = row.Source(0);
        point.longitudeText = row.Source(1);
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

std::span<double PlaneFitParameters::*const> ValuesOf(CommonPointFitKind kind)
{
    using Fit = PlaneFitParameters;
    static constexpr double Fit::*values[] = {&Fit::CX, &Fit::CY, &Fit::Ra, &Fit::Km, &Fit::a,
                                              &Fit::b,  &Fit::c,  &Fit::d,  &Fit::e,  &Fit::f};
    return kind == CommonPointFitKind::Plane ? std::span(values).first(4)
                                             : std::span(values).subspan(4);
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

T47CalculationResult ConvertParametersFromTable(const Project& project, CommonPointFitKind kind)
{
    return Guarded<T47CalculationResult>([&] {
        const bool fitsHeights = kind == CommonPointFitKind::Height;
        CommonPointReader reader(project, kind);
        std::vector<T47ControlPoint> points;
        for (const CommonPointRow& row : project.coordinateParameterRows) {
            if (TakesPart(row, kind))
                points.push_back(reader.Read(row));
        }
        return FitFourParametersAndHeight(project, points,
                                          fitsHeights ? project.projection.forward.Type
                                                      : HeightFittingType::Constant);
    });
}

bool TakesPart(const CommonPointRow& row, CommonPointFitKind kind)
{
    return kind == CommonPointFitKind::Height ? row.fitsHeight : row.fitsPlane;
}

bool FollowsControlPoint(const CommonPointRow& row)
{
    return !row.ownSwitches.empty();
}

bool TakesPart(const ControlPoint& control)
{
    return IsConstraint(control) || control.targetHorizontal || control.targetVertical;
}

bool HasWaitingHeight(const CommonPointRow& row)
{
    return !row.Target(2).empty() && (row.fitsPlane || row.ownSwitches == "00");
}

void TakeFit(const PlaneFitParameters& fit, CommonPointFitKind kind, PlaneFitParameters& parameters)
{
    for (const auto value : ValuesOf(kind))
        parameters.*value = fit.*value;
    if (kind == CommonPointFitKind::Height)
        parameters.Type = fit.Type;
}

bool UsesFit(const Project& project, CommonPointFitKind kind)
{
    const PlaneFitParameters none, &used = project.projection.forward,
                                   &fitted = project.commonPointFit;
    const auto isSame = [&](double PlaneFitParameters::*value) {
        return std::abs(used.*value - fitted.*value) <= 1e-9 * std::max(1., std::abs(used.*value));
    };
    const auto isFitted = [&](double PlaneFitParameters::*value) {
        return fitted.*value != none.*value;
    };
    return std::ranges::all_of(ValuesOf(kind), isSame) &&
           std::ranges::any_of(ValuesOf(kind), isFitted);
}

CommonPointTable CommonPointsFromControlPoints(const Project& project)
{
    CommonPointTable table;
    int badSources = 0;
    int badTargets = 0;
    int badHeights = 0;
    int computed = 0; // parameters fitted to them would only follow the present ones
    for (const ControlPoint& control : project.controls) {
        const auto& [north, east, height] = control.target;
        if (!HasUsableSource(control)) {
            ++badSources;
        } else if (!control.hasTarget || !std::isfinite(north) || !std::isfinite(east)) {
            ++badTargets;
        } else {
            const bool hasHeight = control.HasKnownHeight() && std::isfinite(height);
            badHeights += !hasHeight;
            computed += !control.HasKnownPlace();
            const Triple& source = control.geodeticInput;
            const bool fitsPlane = control.FitsPlane();
            const bool fitsHeight = control.targetVertical && hasHeight;
            table.rows.push_back(
                {{control.id, FormatFullNumber(source[0]), FormatFullNumber(source[1]),
                  FormatFullNumber(source[2]), FormatFullNumber(north), FormatFullNumber(east),
                  hasHeight ? FormatFullNumber(height) : ""},
                 fitsPlane,
                 fitsHeight,
                 std::string(fitsPlane ? "1" : "0") + (fitsHeight ? "1" : "0") +
                     (TakesPart(control) ? "" : "-")});
        }
    }
    table.ok = !table.rows.empty();
    table.summary = "有效共同点 " + std::to_string(table.rows.size()) + " 个；跳过源坐标无效 " +
                    std::to_string(badSources) + " 个、目标平面缺失或无效 " +
                    std::to_string(badTargets) + " 个";
    if (computed > 0)
        table.summary += "；目标平面坐标由程序算出 " + std::to_string(computed) +
                         " 个，不是已知坐标，未勾选平面";
    if (badHeights > 0)
        table.summary += "；目标高程无效 " + std::to_string(badHeights) + " 个，已取消其高程参与";
    return table;
}

std::vector<CommonPointRow> PresentCommonPoints(const Project& project)
{
    const auto& stored = project.coordinateParameterRows;
    const auto isTyped = [](const CommonPointRow& row) { return !FollowsControlPoint(row); };
    if (std::ranges::all_of(stored, isTyped))
        return stored;
    std::map<std::string_view, const CommonPointRow*> byName;
    for (const CommonPointRow& row : stored)
        byName.emplace(JqShared::Trimmed(row.Name()), &row);
    std::vector<CommonPointRow> rows;
    for (CommonPointRow& now : CommonPointsFromControlPoints(project).rows) {
        const auto entry = byName.find(now.Name());
        const CommonPointRow& before = entry == byName.end() ? now : *entry->second;
        if (isTyped(before))
            continue;
        const std::string &own = now.ownSwitches, &ownBefore = before.ownSwitches;
        if (own[0] == ownBefore[0])
            now.fitsPlane = before.fitsPlane;
        if (own.substr(1) == ownBefore.substr(1))
            now.fitsHeight = before.fitsHeight && !now.Target(2).empty();
        rows.push_back(std::move(now));
    }
    std::ranges::copy_if(stored, std::back_inserter(rows), isTyped);
    return rows;
}

void RecogniseCommonPoints(Project& project)
{
    const auto present = CommonPointsFromControlPoints(project).rows;
    for (CommonPointRow& row : project.coordinateParameterRows) {
        for (const CommonPointRow& now : present) {
            if (now.Name() == row.Name() && now.Target(0) == row.Target(0) &&
                now.Target(1) == row.Target(1))
                row.ownSwitches = now.ownSwitches;
        }
    }
    for (const auto kind : {CommonPointFitKind::Plane, CommonPointFitKind::Height}) {
        if (const auto fit = ConvertParametersFromTable(project, kind); fit.success)
            TakeFit(fit.parameters.forward, kind, project.commonPointFit);
    }
}

} // namespace JqAlgorithm::Gnss
