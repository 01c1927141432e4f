#include "gnss/quality/CoordinateListings.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "text/NumberText.h"

#include <algorithm>
#include <numbers>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using Positions = std::map<std::string, Triple>;

namespace {

/// The reference point counts more than a control, and that more than a station.
Positions GivenPositions(const NetworkInput& input)
{
    Positions positions;
    for (const auto& station : input.approximateStations) {
        if (input.frame != "CGCS2000" || !IsPlausibleGeodetic(station.geodetic))
            continue;
        const Triple xyz = ToGeocentric(station.geodetic, input.sourceEllipsoid);
        if (IsPlausibleGeocentric(xyz))
            positions.emplace(station.id, xyz);
    }
    for (const auto& control : input.controls) {
        if (IsConstraint(control) && IsPlausibleGeocentric(control.coordinate))
            positions[control.id] = control.coordinate;
    }
    if (input.hasReference && IsPlausibleGeocentric(input.referenceCoordinate))
        positions[std::string(input.referencePoint)] = input.referenceCoordinate;
    return positions;
}

BaselineGeometryRow GeometryOf(const Baseline& baseline, const Positions& positions,
                               const JqDomain::EllipsoidParameters& ellipsoid)
{
    Triple start{};
    if (const auto from = positions.find(baseline.from); from != positions.end())
        start = from->second;
    else if (const auto to = positions.find(baseline.to); to != positions.end())
        start = to->second - baseline.delta;
    const Triple end = start + baseline.delta;
    if (!IsPlausibleGeocentric(start) || !IsPlausibleGeocentric(end))
        return {baseline.id, false, 0, 0};
    const double rise = ToGeodetic(end, ellipsoid)[2] - ToGeodetic(start, ellipsoid)[2];
    const double slope = Length(baseline.delta);
    const double level = std::sqrt(std::max(0.0, (slope - rise) * (slope + rise)));
    return {baseline.id, std::isfinite(rise) && std::isfinite(level), level, rise};
}

std::set<std::string> PointNames(const Project& project)
{
    std::set<std::string> names;
    for (const Baseline* baseline : NetworkBaselines(project))
        names.insert({baseline->from, baseline->to});
    for (const auto& station : project.approximateStations)
        names.insert(station.id);
    for (const auto& file : project.files) {
        if (file.mode != ObservationMode::Kinematic)
            continue;
        if (file.occupations.empty())
            names.insert(file.station);
        for (const auto& occupation : file.occupations)
            names.insert(occupation.station);
    }
    return names;
}

/// Tells whether they are absolute.
bool TakeAdjusted(const AdjustmentResult& result, const AdjustedPoint& point, CoordinateRow& row)
{
    row.adjusted = true;
    row.xyz = point.xyz;
    row.sigmaHorizontal = point.sigmaHorizontal;
    row.sigmaVertical = point.sigmaVertical;
    row.source = result.mode == AdjustmentMode::Free             ? "自由网"
                 : result.mode == AdjustmentMode::TwoDimensional ? "二维约束"
                                                                 : "三维约束";
    if (result.liesAsFree)
        row.source += "（起算点取自自由网）";
    if (!result.positioned)
        row.source += "（相对坐标）";
    return result.positioned;
}

/// The coordinates of points that no adjustment has given any.
class UnadjustedPoints {
public:
    UnadjustedPoints(const Project& project, bool hasResult)
        : m_project(project), m_hasResult(hasResult), m_positions(ApproximateCoordinates(project)),
          m_stations(project.approximateStations, &ApproximateStation::id)
    {
        for (const auto& control : project.controls) {
            if (!control.source.empty())
                m_controlsFromFiles.insert(control.id);
        }
        for (const auto& station : project.approximateStations) {
            if (IsPpkStationSource(station.source))
                m_ppkStations.emplace(station.id, &station);
        }
    }

    /// Tells whether they are more than approximate.
    bool Fill(CoordinateRow& row) const
    {
        if (const auto ppk = m_ppkStations.find(row.name); ppk != m_ppkStations.end()) {
            row.xyz = ToGeocentric(ppk->second->geodetic, m_project.sourceEllipsoid);
            row.source = ppk->second->source;
            return true;
        }
        const auto known = m_positions.find(row.name);
        row.source = known == m_positions.end() ? "无可用坐标" : SourceOf(row.name);
        if (known != m_positions.end())
            row.xyz = known->second;
        return false;
    }

private:
    const char* SourceOf(const std::string& name) const
    {
        const ApproximateStation* station = m_stations.Find(name);
        const std::string source = station ? station->source : "";
        if (source == TypedStationSource || source == "用户定义")
            return "用户定义";
        if (source.starts_with("RINEX:") || source.find_first_of("/\\") != std::string::npos ||
            m_controlsFromFiles.contains(name))
            return "文件记录";
        return m_hasResult ? "近似坐标（未参与当前平差）" : "近似坐标";
    }

    const Project& m_project;
    bool m_hasResult;
    Positions m_positions;
    NameIndex<ApproximateStation> m_stations;
    std::set<std::string_view> m_controlsFromFiles;
    std::map<std::string_view, const ApproximateStation*> m_ppkStations;
};

/// Adds to geocentric coordinates the geodetic ones and those on the project's plane.
class Placement {
public:
    explicit Placement(const Project& project)
        : m_ellipsoid(project.sourceEllipsoid),
          m_settingsFault(ValidateProjectionSettings(project.projection, true))
    {
        if (m_settingsFault.empty())
            m_toPlane.emplace(project.projection);
    }

    void Complete(CoordinateRow& row) const
    {
        const Triple geodetic = ToGeodetic(*row.xyz, m_ellipsoid);
        row.position = std::array{geodetic[0], geodetic[1]};
        row.height = geodetic[2];
        row.message = m_settingsFault;
        if (!m_toPlane)
            return;
        try {
            const Triple plane = ToTriple((*m_toPlane)(ToPoint(*row.xyz)));
            row.plane = std::array{plane[0], plane[1]};
            row.targetHeight = plane[2];
        } catch (const std::runtime_error& error) {
            row.message = error.what();
        }
    }

private:
    JqDomain::EllipsoidParameters m_ellipsoid;
    std::string m_settingsFault;
    std::optional<TargetPlaneTransform> m_toPlane;
};

/// A meridian far from the points, such as one that was never set, leaves them without a plane.
void AdviseOnMeridian(const Project& project, std::vector<CoordinateRow>& rows)
{
    const auto isOffPlane = [](const CoordinateRow& row) { return row.position && !row.plane; };
    if (!project.projection.configured || std::ranges::none_of(rows, isOffPlane))
        return;
    const auto meridian = SuggestCentralMeridian(project);
    if (!meridian || *meridian == project.projection.centralMeridian)
        return;
    const std::string advice = "。请在“坐标系统”的“投影”页把中央子午线 L0 设为 " +
                               JqShared::FormatFixedNumber(*meridian, 0) + "°";
    for (CoordinateRow& row : rows) {
        if (isOffPlane(row))
            row.message += advice;
    }
}

/// Geocentric coordinates are as wrong as the height that they contain.
void WithholdHeight(CoordinateRow& row)
{
    row.xyz.reset();
    row.height.reset();
    row.targetHeight.reset();
    if (row.message.empty())
        row.message = UnusableHeightsNote;
}

} // namespace

bool IsPpkStationSource(std::string_view source)
{
    return source == "PPK解算" || source == "PPK固定解" || source == "PPK浮动解" ||
           source == "PPK单点解";
}

Positions ApproximateCoordinates(const NetworkInput& input, const CancelCallback& cancel)
{
    Positions positions = GivenPositions(input);
    std::unordered_map<std::string_view, BaselineList> baselinesAt;
    for (const Baseline* baseline : input.baselines) {
        StopIfCanceled(cancel);
        if (baseline->enabled) {
            baselinesAt[baseline->from].push_back(baseline);
            baselinesAt[baseline->to].push_back(baseline);
        }
    }
    std::vector<const Positions::value_type*> queue;
    for (const auto& given : positions)
        queue.push_back(&given);
    for (std::size_t next = 0; next < queue.size(); ++next) {
        StopIfCanceled(cancel);
        const auto& [name, position] = *queue[next];
        for (const Baseline* baseline : baselinesAt[name]) {
            const bool forward = baseline->from == name;
            const Triple reached = position + (forward ? 1.0 : -1.0) * baseline->delta;
            if (!IsPlausibleGeocentric(reached))
                continue;
            const auto [entry, isNew] =
                positions.try_emplace(forward ? baseline->to : baseline->from, reached);
            if (isNew)
                queue.push_back(&*entry);
        }
    }
    return positions;
}

std::vector<BaselineGeometryRow> BaselineGeometry(const NetworkInput& input,
                                                  const CancelCallback& cancel)
{
    const Positions positions = ApproximateCoordinates(input, cancel);
    std::vector<BaselineGeometryRow> rows;
    for (const Baseline* baseline : input.baselines) {
        StopIfCanceled(cancel);
        rows.push_back(GeometryOf(*baseline, positions, input.sourceEllipsoid));
    }
    return rows;
}

std::vector<CoordinateRow> CoordinateRows(const Project& project, const AdjustmentResult* result)
{
    const std::vector<AdjustedPoint> none;
    const NameIndex adjusted(result ? result->points : none, &AdjustedPoint::name);
    std::optional<UnadjustedPoints> unadjusted; // seldom needed after an adjustment, and costly
    const Placement placement(project);
    const bool heightsUsable = !result || result->heightConstrained;
    std::vector<CoordinateRow> rows;
    for (const std::string& name : PointNames(project)) {
        CoordinateRow& row = rows.emplace_back();
        row.name = name;
        const AdjustedPoint* point = adjusted.Find(name);
        if (!point && !unadjusted)
            unadjusted.emplace(project, result != nullptr);
        if (point ? TakeAdjusted(*result, *point, row) : unadjusted->Fill(row))
            placement.Complete(row);
        else
            row.message = "缺少绝对坐标基准";
        if (point && !heightsUsable)
            WithholdHeight(row);
    }
    AdviseOnMeridian(project, rows);
    return rows;
}

std::optional<double> SuggestCentralMeridian(const NetworkInput& input,
                                             const CancelCallback& cancel)
{
    Positions positions = ApproximateCoordinates(input, cancel);
    for (const auto& control : input.controls) {
        if (IsPlausibleGeocentric(control.coordinate))
            positions.emplace(control.id, control.coordinate);
    }
    // Directions are summed, not degrees, so that a network may lie across the date line.
    double sines = 0;
    double cosines = 0;
    for (const auto& [name, xyz] : positions) {
        const double longitude = std::atan2(xyz[1], xyz[0]);
        sines += std::sin(longitude);
        cosines += std::cos(longitude);
    }
    if (std::hypot(sines, cosines) < 1e-12)
        return std::nullopt;
    const double mean = std::atan2(sines, cosines) * 180 / std::numbers::pi;
    const double meridian = JqDomain::NearestThreeDegreeCentralMeridian(std::abs(mean));
    return mean < 0 && meridian > 0 ? -meridian : meridian;
}

} // namespace JqAlgorithm::Gnss
