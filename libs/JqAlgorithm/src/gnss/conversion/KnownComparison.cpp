#include "gnss/conversion/KnownComparison.h"

#include "AngleUnits.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// From one latitude and longitude to another, in metres, if they are near one another.
std::complex<double> LevelOffset(const Triple& from, const std::array<double, 2>& to)
{
    constexpr double MetresPerDegree = 111000;
    const double parallel = std::cos(RadiansPerDegree * from[0]);
    return {MetresPerDegree * (to[0] - from[0]), MetresPerDegree * parallel * (to[1] - from[1])};
}

/// Of ticked control points, and of what else tells the parameters.
KnownTargets KnownPlaces(const Project& project)
{
    KnownTargets places = FindFittedPoints(project, CommonPointFitKind::Plane);
    for (const ControlPoint& control : project.controls) {
        if (control.FitsPlane())
            places[control.id] = control.target;
    }
    return places;
}

/// The same. While no height is ticked, they only wait for that, and all count.
KnownTargets KnownHeights(const Project& project)
{
    KnownTargets heights = FindFittedPoints(project, CommonPointFitKind::Height);
    const bool allWait = std::ranges::none_of(project.controls, &ControlPoint::FitsHeight);
    for (const ControlPoint& control : project.controls) {
        const bool counts = allWait ? TakesPart(control) : control.targetVertical;
        if (counts && control.HasKnownHeight() && HasTargetConversion(project.projection))
            heights[control.id] = control.target;
    }
    return heights;
}

/// A free network lies on its known positions: a shift was fitted to them.
FitHolds ShiftedTo(const std::vector<KnownValue>& values)
{
    FitHolds holds;
    for (const KnownValue& value : values)
        holds[value.row->name] = {1. / double(values.size()), true};
    return holds;
}

/// Divided by the root of its redundancy, the wrong value's residual is the largest. With one value
/// to spare, all are the same.
void FindSuspects(KnownComparison& known)
{
    constexpr double Distinct = 0.9;
    constexpr double NoEffect = 1e-6; // on the others: of 100 m they show 0.1 m
    std::complex<double> middle;      // isn't 0 where a network lies on the last of two positions
    double fitted = 0, worst = 0;
    bool isContradicted = false;
    for (const KnownValue& value : known.values) {
        if (value.hold.tookPart) {
            middle += (value.difference - middle) / ++fitted;
            isContradicted |= std::abs(value.difference) > value.limit;
        }
    }
    const auto errorOf = [&](const KnownValue& value, double noise) {
        return (std::abs(value.difference - middle) + noise) / std::sqrt(value.hold.Redundancy());
    };
    for (const KnownValue& value : known.values) {
        if (value.hold.tookPart && std::isfinite(value.limit))
            worst = std::max(worst, errorOf(value, 0));
    }
    for (const KnownValue& value : known.values) {
        const double difference = std::abs(value.difference);
        const bool mayBeCause = value.hold.Redundancy() > NoEffect &&
                                errorOf(value, known.knownSigma) >= Distinct * worst;
        if (value.hold.tookPart ? isContradicted && mayBeCause : difference > value.limit) {
            known.suspects.push_back(value.row->name);
            known.largest = std::max(known.largest, difference);
        }
    }
}

/// What `holds` doesn't know took no part in the fit.
void Judge(KnownComparison& known, const FitHolds& holds)
{
    constexpr double LeastRedundancy = 0.02; // otherwise a metre shows by less than 2 cm
    constexpr double SourceSigma = 0.015;    // of the places that were fitted, in metres
    for (KnownValue& value : known.values) {
        if (const auto hold = holds.find(value.row->name); hold != holds.end())
            value.hold = hold->second;
        const double shown = value.hold.Redundancy();
        value.limit = shown < LeastRedundancy
                          ? HUGE_VAL
                          : 3 * std::hypot(known.knownSigma * std::sqrt(shown),
                                           SourceSigma * std::sqrt(1 - shown), value.sigma);
    }
    FindSuspects(known);
}

} // namespace

std::array<KnownComparison, 4> CompareWithKnown(const Project& project,
                                                std::span<const CoordinateRow> rows)
{
    constexpr double KnownPlaceSigma = 0.032, KnownHeightSigma = 0.04; // metres
    std::array<KnownComparison, 4> all{{{" X、Y ", KnownPlaceSigma},
                                        {"高程", KnownHeightSigma},
                                        {"经纬度", KnownPlaceSigma},
                                        {"大地高", KnownHeightSigma}}};
    auto& [place, height, position, ellipsoidal] = all;
    const KnownTargets places = KnownPlaces(project), heights = KnownHeights(project);
    const NameIndex controls(project.controls, &ControlPoint::id);
    bool isConverted = false; // latitudes, longitudes and heights come from X, Y and H
    for (const CoordinateRow& row : rows) {
        if (!row.adjusted)
            continue;
        isConverted |= row.source.starts_with("二维约束");
        if (const auto known = places.find(row.name); known != places.end() && row.plane) {
            const auto [north, east] = *row.plane;
            place.values.push_back(
                {&row, {north - known->second[0], east - known->second[1]}, row.sigmaHorizontal});
        }
        if (const auto known = heights.find(row.name); known != heights.end() && row.targetHeight)
            height.values.push_back(
                {&row, *row.targetHeight - known->second[2], row.sigmaVertical});
        const ControlPoint* control = controls.Find(row.name);
        if (!control || !control->HasKnownPosition() || control->use == ControlPointUse::Excluded)
            continue;
        const Triple known = ToGeodetic(control->coordinate, project.sourceEllipsoid);
        if (row.position && control->horizontal)
            position.values.push_back(
                {&row, LevelOffset(known, *row.position), row.sigmaHorizontal});
        if (row.height && control->vertical)
            ellipsoidal.values.push_back({&row, *row.height - known[2], row.sigmaVertical});
    }
    const FitHolds inPlane = FindFitHolds(project, CommonPointFitKind::Plane, rows);
    const FitHolds inHeight = FindFitHolds(project, CommonPointFitKind::Height, rows);
    Judge(place, inPlane);
    Judge(height, inHeight);
    Judge(position, isConverted ? inPlane : ShiftedTo(position.values));
    Judge(ellipsoidal, isConverted ? inHeight : ShiftedTo(ellipsoidal.values));
    return all;
}

} // namespace JqAlgorithm::Gnss
