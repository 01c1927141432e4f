#include "results/NetworkPicture.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/quality/CoordinateListings.h"
#include "tables/CoordinateTexts.h"

#include <unordered_map>
#include <unordered_set>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr double SceneSpan = 800;
constexpr double SmallestSpan = 1; // metres; a single station still gets a readable grid

using Positions = std::unordered_map<std::string_view, QPointF>;

struct Place {
    std::string_view station;
    double north = 0;
    double east = 0;
};

/// Nothing is adjusted yet, and some stations have no more than an approximate position.
bool IsApproximate(const std::vector<CoordinateRow>& stations)
{
    return std::ranges::none_of(stations, &CoordinateRow::adjusted) &&
           std::ranges::any_of(stations, [](const CoordinateRow& station) {
               return station.xyz && !station.position;
           });
}

/// Where the stations are drawn, and on which plane.
struct Layout {
    JqDomain::GaussProjectionSettings system;
    std::vector<Place> places;
};

Layout TargetLayout(const Project& project, const std::vector<CoordinateRow>& stations)
{
    Layout layout{project.projection, {}};
    for (const CoordinateRow& station : stations)
        if (station.plane)
            layout.places.push_back({station.name, station.plane->at(0), station.plane->at(1)});
    return layout;
}

/// On the project's plane, or on the standard zone while it has none.
Layout ApproximateLayout(const Project& project, const std::vector<CoordinateRow>& stations)
{
    const auto meridian = JqAlgorithm::Gnss::SuggestCentralMeridian(project);
    Layout layout;
    for (const auto& system :
         {project.projection, JqDomain::MakeGaussProjectionSettings(meridian.value_or(0), 0)}) {
        layout = {system, {}};
        try {
            const JqAlgorithm::TargetPlaneTransform toPlane(system);
            for (const CoordinateRow& station : stations)
                if (station.xyz) {
                    const auto place = toPlane(JqAlgorithm::Gnss::ToPoint(*station.xyz));
                    layout.places.push_back({station.name, place.x, place.y});
                }
            break;
        } catch (const std::runtime_error&) { // the settings don't fit these stations
        }
    }
    return layout;
}

NetworkFrame FrameAround(const std::vector<Place>& places,
                         const std::vector<PpkTrajectory>& trajectories)
{
    constexpr double far = std::numeric_limits<double>::infinity();
    double south = far, west = far, north = -far, east = -far;
    const auto include = [&](double pointNorth, double pointEast) {
        south = std::min(south, pointNorth);
        north = std::max(north, pointNorth);
        west = std::min(west, pointEast);
        east = std::max(east, pointEast);
    };
    for (const Place& place : places)
        include(place.north, place.east);
    for (const PpkTrajectory& trajectory : trajectories)
        for (const TrajectoryEpoch& epoch : trajectory.epochs)
            include(epoch.x, epoch.y);
    if (south > north)
        return {};
    return {west, south, std::max({east - west, north - south, SmallestSpan}) / SceneSpan};
}

QString TitleOf(const JqDomain::GaussProjectionSettings& system, bool approximate,
                std::size_t missingStations, const std::vector<PpkTrajectory>& trajectories)
{
    QStringList parts{"目标坐标网图", EastWord(system) + "向右 / " + NorthWord(system) + "向上",
                      "中央子午线 " + FormatDms(system.centralMeridian, 3)};
    if (approximate)
        parts.first() = "近似位置网图";
    if (missingStations > 0)
        parts << QString::number(missingStations) +
                     (approximate ? " 个站点没有近似坐标" : " 个站点缺少目标坐标");
    std::size_t epochs = 0;
    for (const PpkTrajectory& trajectory : trajectories)
        epochs += trajectory.epochs.size();
    if (epochs > 0)
        parts << QString("PPK 轨迹 %1 历元 · 绿：固定 / 橙：浮点").arg(epochs);
    for (const PpkTrajectory& trajectory : trajectories)
        if (!trajectory.error.empty())
            parts << ToQString(trajectory.error);
    return parts.join(" · ");
}

QString WhyEmpty(const GnssStateController& state, const std::vector<CoordinateRow>& stations)
{
    if (stations.empty())
        return state.hasProject() ? "尚无站点，请导入观测数据或基线" : "请先新建或打开工程";
    const CoordinateRow& first = stations.front();
    return "暂无可用目标坐标\n" + ToQString(first.message) +
           (first.position || first.adjusted ? "" : "\n平差后显示网图");
}

QColor ControlColor(ControlPointUse use)
{
    switch (use) {
    case ControlPointUse::Weighted:
        return 0x238466;
    case ControlPointUse::Fixed:
        return 0x8060a8;
    case ControlPointUse::Check:
        return 0xc58a24;
    default:
        return 0x999999;
    }
}

std::optional<QLineF> LineBetween(const Positions& positions, const std::string& from,
                                  const std::string& to)
{
    const auto start = positions.find(from);
    const auto end = positions.find(to);
    if (start == positions.end() || end == positions.end())
        return std::nullopt;
    return QLineF(start->second, end->second);
}

void AddBaselines(NetworkPicture& picture, const GnssStateController& state,
                  const Positions& positions)
{
    std::unordered_set<std::string_view> exceeded;
    if (const AdjustmentResult* result = state.currentResult(ResultView::Network))
        for (const BaselineResidual& residual : result->baselines)
            if (residual.checkExceeded)
                exceeded.insert(residual.id);

    const Project& project = state.project();
    picture.lines.reserve(project.importedBaselines.size() + project.tasks.size());
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project)) {
        const auto& [id, from, to] = std::tie(baseline->id, baseline->from, baseline->to);
        const auto line = LineBetween(positions, from, to);
        if (!line)
            continue;
        const bool alert = baseline->enabled && exceeded.contains(id);
        const QColor color = !baseline->enabled ? 0xb6c0c9 : alert ? 0xc44c42 : 0x6d9aba;
        picture.lines.push_back({ToQString(id), *line, color, !baseline->enabled,
                                 ToQString(id + "：" + from + " → " + to), alert});
    }
}

/// A whole kinematic file is drawn as its trajectory instead.
void AddUnsolvedTasks(NetworkPicture& picture, const GnssStateController& state,
                      const Positions& positions)
{
    std::unordered_set<std::string_view> kinematicFiles;
    for (const ObservationFile& file : state.project().files)
        if (file.mode == ObservationMode::Kinematic)
            kinematicFiles.insert(file.id);

    for (const BaselineTask& task : state.project().tasks) {
        if (IsInNetwork(task) || (task.recordIndex == 0 && kinematicFiles.contains(task.toFile)))
            continue;
        if (const auto line = LineBetween(positions, task.from, task.to))
            picture.lines.push_back({ToQString(task.id), *line, QColor(0x9aa7b2), true,
                                     ToQString(task.from + " → " + task.to + "：" + task.state)});
    }
}

} // namespace

bool NetworkPicture::hasLayoutOf(const NetworkPicture& other) const
{
    return frame == other.frame && emptyText == other.emptyText && note == other.note &&
           std::ranges::equal(stations, other.stations,
                              [](const Station& a, const Station& b) {
                                  return a.name == b.name && a.position == b.position;
                              }) &&
           std::ranges::equal(lines, other.lines, [](const Line& a, const Line& b) {
               return a.id == b.id && a.line == b.line;
           });
}

NetworkPicture MakeNetworkPicture(const GnssStateController& state,
                                  const std::vector<PpkTrajectory>& trajectories)
{
    const auto& stations = state.controller().StationCoordinateRows();
    NetworkPicture picture;
    const bool approximate = IsApproximate(stations);
    const auto& [system, places] = approximate ? ApproximateLayout(state.project(), stations)
                                               : TargetLayout(state.project(), stations);
    picture.frame = FrameAround(places, trajectories);
    if (picture.frame.metresPerUnit == 0) {
        picture.title = "目标坐标网图";
        picture.emptyText = WhyEmpty(state, stations);
        return picture;
    }

    std::unordered_map<std::string_view, QColor> colors;
    for (const ControlPoint& control : state.project().controls)
        colors.emplace(control.id, ControlColor(control.use));
    Positions positions;
    for (const Place& place : places) {
        const QPointF position = picture.frame.toScene(place.north, place.east);
        positions.emplace(place.station, position);
        const auto color = colors.find(place.station);
        picture.stations.push_back({ToQString(std::string(place.station)), position,
                                    color == colors.end() ? QColor(0x2d79ae) : color->second});
    }
    AddBaselines(picture, state, positions);
    AddUnsolvedTasks(picture, state, positions);
    if (approximate)
        picture.note = "尚未平差：站点按近似坐标显示，虚线为未解算的基线";
    picture.title = TitleOf(system, approximate, stations.size() - positions.size(), trajectories);
    return picture;
}

} // namespace DuVazuVa
