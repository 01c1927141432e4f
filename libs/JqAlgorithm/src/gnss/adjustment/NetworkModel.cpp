#include "gnss/adjustment/NetworkModel.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "text/NameList.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr std::size_t MaxPoints = 10000;
constexpr std::size_t MaxBaselines = 200000;

NetworkDatum FindDatum(const NetworkInput& input, AdjustmentMode mode,
                       const ObservedNetwork& network)
{
    if (input.hasReference) {
        const int point = network.Find(input.referencePoint);
        Require(point >= 0, "基准点不在当前参与计算的网络中");
        return {point, input.referenceCoordinate, true, false};
    }
    for (const auto& control : input.controls) {
        const bool holdsTarget = mode == AdjustmentMode::TwoDimensional && control.hasTarget &&
                                 (control.targetHorizontal || control.targetVertical);
        const int point = network.Find(control.id);
        if (point >= 0 && (IsConstraint(control) || holdsTarget))
            return {point, control.coordinate, true, false};
    }
    Require(mode == AdjustmentMode::Free, "约束平差需要至少一个有效控制点作为地心坐标初值");
    const NameIndex stations(input.approximateStations, &ApproximateStation::id);
    for (const auto& ends : network.ends) {
        for (const int point : ends) {
            if (const auto* station = stations.Find(network.points[point]))
                return {point, ToGeocentric(station->geodetic, input.sourceEllipsoid), true, true};
        }
    }
    return {};
}

/// Names the smaller of the two parts.
std::string SeparationText(const ObservedNetwork& network, const std::vector<bool>& reached)
{
    const auto reachedCount = std::ranges::count(reached, true);
    const bool isSmaller = 2 * reachedCount < std::ssize(reached);
    std::vector<std::string> names;
    for (std::size_t point = 0; point < reached.size(); ++point) {
        if (reached[point] == isSmaller)
            names.push_back(network.points[point]);
    }
    return "基线网络不连通：" + JqShared::ListNames(names, "点") +
           " 与其余点之间没有参与平差的基线，请分别处理子网或恢复连接基线";
}

/// Carries the datum along the baselines, breadth first.
std::vector<NetworkPoint> ApproximatePoints(const ObservedNetwork& network,
                                            const NetworkDatum& datum)
{
    std::vector<std::vector<std::size_t>> baselinesAt(network.points.size());
    for (std::size_t k = 0; k < network.ends.size(); ++k) {
        for (const int point : network.ends[k])
            baselinesAt[point].push_back(k);
    }
    std::vector<NetworkPoint> points(network.points.size());
    std::vector<bool> reached(points.size());
    std::vector<int> queue{datum.point};
    reached[datum.point] = true;
    points[datum.point].approximate = datum.position;
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const int point = queue[next];
        for (const std::size_t k : baselinesAt[point]) {
            const bool forward = network.ends[k][0] == point;
            const int other = network.ends[k][forward ? 1 : 0];
            if (reached[other])
                continue;
            reached[other] = true;
            points[other].approximate =
                points[point].approximate + (forward ? 1.0 : -1.0) * network.baselines[k]->delta;
            queue.push_back(other);
        }
    }
    Require(queue.size() == points.size(), SeparationText(network, reached));
    return points;
}

/// The approximate position, moved onto the control's target in the components that it holds.
Triple PositionAtTarget(const ControlPoint& control, const Triple& approximate,
                        const JqDomain::GaussProjectionSettings& settings,
                        const TargetPlaneTransform& transform)
{
    Triple plane = ToTriple(transform(ToPoint(approximate)));
    if (control.targetHorizontal)
        plane = {control.target[0], control.target[1], plane[2]};
    if (control.targetVertical)
        plane[2] = control.target[2];
    Triple geodetic = ToGeodetic(ToTriple(transform.Inverse(ToPoint(plane))), settings.ellipsoid);
    if (!control.targetVertical)
        geodetic[2] = ToGeodetic(approximate, settings.ellipsoid)[2];
    return ToGeocentric(geodetic, settings.ellipsoid);
}

/// The two-dimensional mode is linearised at the project's approximate stations.
void HoldTargets(NetworkModel& model)
{
    const NetworkInput& input = model.input;
    for (const auto& station : input.approximateStations) {
        if (const int point = model.network.Find(station.id); point >= 0)
            model.points[point].approximate = ToGeocentric(station.geodetic, input.sourceEllipsoid);
    }
    const auto transform = MakeTargetPlaneTransform(input.projection);
    for (NetworkPoint& point : model.points) {
        const ControlPoint* control = point.control;
        if (control && control->hasTarget &&
            (control->targetHorizontal || control->targetVertical)) {
            point.approximate =
                PositionAtTarget(*control, point.approximate, input.projection, transform);
            point.held = {control->targetHorizontal, control->targetHorizontal,
                          control->targetVertical};
        }
        point.frame = LocalFrameAxes(point.approximate, true, input.projection.ellipsoid);
    }
    // One place on the plane would leave the height of the whole network open. Two don't, because
    // their verticals differ.
    const auto isPlaced = [](const NetworkPoint& point) { return point.held[0]; };
    if (!model.Constrains(2) && std::ranges::count_if(model.points, isPlaced) == 1)
        model.assumedHeight =
            int(std::ranges::find_if(model.points, isPlaced) - model.points.begin());
}

void Constrain(NetworkPoint& point, AdjustmentMode mode)
{
    const ControlPoint& control = *point.control;
    Require(control.horizontal || control.vertical, "控制点未选择任何约束分量：" + control.id);
    if (control.use == ControlPointUse::Weighted && mode == AdjustmentMode::Weighted) {
        Require((!control.horizontal || control.horizontalSigma > 0) &&
                    (!control.vertical || control.verticalSigma > 0),
                "带权控制点精度尚未填写：" + control.id);
        point.weighted = true;
        return;
    }
    point.held = {control.horizontal, control.horizontal, control.vertical};
    Triple freeOffset = Transposed(point.frame) * (point.approximate - control.coordinate);
    for (int c = 0; c < 3; ++c) {
        if (point.held[c])
            freeOffset[c] = 0;
    }
    point.approximate = control.coordinate + point.frame * freeOffset;
}

void ApplyControls(NetworkModel& model)
{
    for (NetworkPoint& point : model.points) {
        const bool constrained = !model.IsFree() && point.control && IsConstraint(*point.control);
        point.frame = LocalFrameAxes(constrained ? point.control->coordinate : point.approximate,
                                     model.datum.positioned, model.input.sourceEllipsoid);
        if (constrained)
            Constrain(point, model.mode);
    }
    if (model.IsFree())
        model.points[model.datum.point].held = {true, true, true};
}

bool IsObserved(const ControlPoint& control, int component)
{
    return component < 2 ? control.horizontal : control.vertical;
}

/// A weighted point's frame is its control's, so each component is observed directly.
PointEquation ControlEquation(int index, const NetworkPoint& point)
{
    const ControlPoint& control = *point.control;
    const Triple offset = Transposed(point.frame) * (control.coordinate - point.approximate);
    PointEquation equation{{index, -1}, {}, {}};
    for (int c = 0; c < 3; ++c) {
        if (!IsObserved(control, c))
            continue;
        const double sigma = c < 2 ? control.horizontalSigma : control.verticalSigma;
        equation.blocks[0][c][c] = 1 / sigma;
        equation.right[c] = offset[c] / sigma;
    }
    return equation;
}

} // namespace

NetworkModel::NetworkModel(const NetworkInput& source, AdjustmentMode wanted,
                           std::vector<std::string>& notes, const CancelCallback& cancel)
    : input(source), mode(wanted), network(source.baselines, cancel)
{
    Require(!network.baselines.empty(), "没有参与计算的基线");
    Require(network.points.size() <= MaxPoints && network.baselines.size() <= MaxBaselines,
            "首版单工程上限为一万点、二十万条基线，请分网处理");
    datum = FindDatum(input, mode, network);
    independent = CountIndependentVectors(network, cancel);
    points = ApproximatePoints(network, datum);
    std::vector<std::string> unobserved;
    for (const auto& control : input.controls) {
        if (const int point = network.Find(control.id); point >= 0)
            points[point].control = &control;
        else
            unobserved.push_back(control.id);
    }
    if (constexpr std::size_t FewNames = 10; unobserved.size() > FewNames) // a county's list
        unobserved = {JqShared::ListNames(unobserved, "点")};
    for (const std::string& names : unobserved)
        notes.push_back("控制点未出现在参与计算的基线网中：" + names);
    for (const NetworkPoint& point : points)
        Require(AllFinite(point.approximate), "近似坐标传播超出有限数值范围");
    if (mode == AdjustmentMode::TwoDimensional)
        HoldTargets(*this);
    else
        ApplyControls(*this);

    bool constrained = false;
    observationCount = 3 * independent.count;
    for (const NetworkPoint& point : points) {
        constrained = constrained || point.weighted || point.held != HeldComponents{};
        if (point.weighted)
            observationCount += 2 * point.control->horizontal + point.control->vertical;
    }
    for (const HeldComponents& held : Held())
        unknownCount += int(std::ranges::count(held, false));
    Require(constrained, "没有参与约束的控制点，检查点不会参与定基准");
    Require(observationCount >= unknownCount, "观测不足，无法确定所有点位分量");
}

Covariance NetworkModel::CovarianceOf(std::size_t baseline) const
{
    Covariance covariance = network.baselines[baseline]->covariance;
    for (double& value : covariance)
        value *= input.covarianceFactor * independent.covarianceFactors[baseline];
    return covariance;
}

Triple NetworkModel::Misclosure(std::size_t baseline) const
{
    const auto [from, to] = network.ends[baseline];
    return network.baselines[baseline]->delta - (points[to].approximate - points[from].approximate);
}

std::vector<PointEquation> NetworkModel::Equations(const CancelCallback& cancel) const
{
    std::vector<PointEquation> equations;
    equations.reserve(network.baselines.size() + input.controls.size() + 1);
    for (std::size_t k = 0; k < network.baselines.size(); ++k) {
        StopIfCanceled(cancel);
        const auto [from, to] = network.ends[k];
        const Matrix3 whitening = WhiteningMatrix(CovarianceOf(k)).value();
        equations.push_back(
            {{from, to},
             {-1.0 * (whitening * points[from].frame), whitening * points[to].frame},
             whitening * Misclosure(k)});
    }
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (points[i].weighted)
            equations.push_back(ControlEquation(int(i), points[i]));
    }
    return equations;
}

bool NetworkModel::Constrains(int component) const
{
    return std::ranges::any_of(points, [&](const NetworkPoint& point) {
        return point.held[component] || (point.weighted && IsObserved(*point.control, component));
    });
}

std::vector<HeldComponents> NetworkModel::Held() const
{
    std::vector<HeldComponents> held;
    for (const NetworkPoint& point : points)
        held.push_back(point.held);
    if (assumedHeight >= 0)
        held[assumedHeight][2] = true;
    return held;
}

} // namespace JqAlgorithm::Gnss
