#include "gnss/conversion/KnownComparison.h"

#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/ParameterFitting.h"
#include "coordinates/ProjectionDeformation.h"
#include "gnss/AgreedOffset.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Of what tells the parameters, and of ticked control points. While no height is ticked, they only
/// wait for that, and all count.
KnownTargets TargetsToMeet(const Project& project, CommonPointFitKind kind)
{
    KnownTargets targets = FindFittedPoints(project, kind);
    const bool hasHeights = HasTargetConversion(project.projection);
    const bool allWait = std::ranges::none_of(project.controls, &ControlPoint::FitsHeight);
    for (const ControlPoint& control : project.controls) {
        const bool fitsHeight =
            allWait ? control.HasKnownHeight() && TakesPart(control) : control.FitsHeight();
        if (kind == CommonPointFitKind::Plane ? control.FitsPlane() : hasHeights && fitsHeight)
            targets[control.id] = control.target;
    }
    return targets;
}

std::complex<double> PlaceOf(const CoordinateRow& row)
{
    const auto [north, east] = row.plane.value_or(std::array<double, 2>{NAN, NAN});
    return {north, east};
}

/// By how much what is known from point to point departs from what was observed. On a plane that
/// isn't the project's, any turn is possible, but no easting is the northing that was observed.
double Departure(const KnownValue& from, const KnownValue& to)
{
    constexpr double OwnPlane = 3000;     // metres between two of its heights
    constexpr double SameNorthing = 5000; // between those of two neighbouring meridians
    const auto known = to.known - from.known, observed = to.observed - from.observed;
    const double away = std::abs(from.known - from.observed);
    if (away < OwnPlane)
        return std::abs(known - observed);
    const bool isExchanged = std::abs(from.known.imag() - from.observed.real()) < SameNorthing;
    return isExchanged ? away : std::abs(std::abs(known) - std::abs(observed));
}

/// A free network lies on its known positions: a shift was fitted to them.
FitHolds ShiftedTo(const std::vector<KnownValue>& values)
{
    FitHolds holds;
    for (const KnownValue& value : values)
        holds[value.row->name] = {1. / double(values.size()), true};
    return holds;
}

/// Carries the adjusted places to the known ones by a shift, turn and scale, as a plane adjustment
/// does by itself, and tells the points that gave these.
KnownTargets CarryToKnown(std::vector<KnownValue>& values)
{
    KnownTargets fitted;
    std::vector<PointPair> pairs;
    for (const KnownValue& value : values) {
        const double north = value.known.real(), east = value.known.imag();
        fitted[value.row->name] = {north, east};
        pairs.push_back({{value.adjusted.real(), value.adjusted.imag()}, {north, east}});
    }
    const auto fit = FitPlaneAndHeight(pairs, JqDomain::HeightFittingType::Constant);
    for (KnownValue& value : values)
        value.adjusted =
            fit ? std::complex(fit->CX, fit->CY) + std::polar(fit->Km, fit->Ra) * value.adjusted
                : value.known;
    return fitted;
}

/// Divided by the root of its redundancy, the wrong value's residual is the largest. With one value
/// to spare, all are the same.
void FindSuspects(KnownComparison& known)
{
    known.suspects.clear();
    known.largest = 0;
    constexpr double Distinct = 0.9;
    constexpr double NoEffect = 1e-6; // on the others: of 100 m they show 0.1 m
    std::complex<double> middle;      // isn't 0 where a network lies on the last of two positions
    double fitted = 0, worst = 0;
    bool isContradicted = false;
    for (const KnownValue& value : known.values) {
        if (value.hold.tookPart) {
            middle += (value.Difference() - middle) / ++fitted;
            isContradicted |= std::abs(value.Difference()) > value.limit;
        }
    }
    const auto errorOf = [&](const KnownValue& value, double noise) {
        return (std::abs(value.Difference() - middle) + noise) / std::sqrt(value.hold.Redundancy());
    };
    for (const KnownValue& value : known.values) {
        if (value.hold.tookPart && std::isfinite(value.limit))
            worst = std::max(worst, errorOf(value, 0));
    }
    for (const KnownValue& value : known.values) {
        const double difference = std::abs(value.Difference());
        const bool mayBeCause = value.hold.Redundancy() > NoEffect &&
                                errorOf(value, known.knownSigma) >= Distinct * worst;
        if (value.hold.tookPart ? isContradicted && mayBeCause : difference > value.limit) {
            known.suspects.push_back(value.row->name);
            known.largest = std::max(known.largest, difference);
        }
    }
}

/// Known values that hardly check one another still have to make sense: from point to point, they
/// can't depart from what was observed by more than `rate` a metre.
void FindNonsense(KnownComparison& known, double rate)
{
    constexpr double HardlyChecked = 0.5, Noise = 0.1; // metres
    constexpr double LargestRate = 0.01;               // though all agree
    for (const KnownValue& left : known.values) {
        const bool isChecked = left.limit <= HardlyChecked * left.hold.Redundancy();
        for (const KnownValue& right : known.values) {
            const double departure = Departure(left, right);
            const double distance = std::abs(PlaceOf(*right.row) - PlaceOf(*left.row));
            if (known.suspects.empty() && &left != &right && left.hold.tookPart &&
                right.hold.tookPart &&
                departure > (isChecked ? LargestRate : rate) * distance + Noise) {
                known.suspects = {left.row->name, right.row->name};
                known.largest = departure;
            }
        }
    }
}

/// By how much lengths may differ from those on the project's plane: others are on the ellipsoid,
/// on the ground or between.
double ExplainedStretch(const JqDomain::GaussProjectionSettings& plane,
                        const KnownComparison& place)
{
    constexpr double Unexplained = 2e-4;
    double largest = 0;
    for (const KnownValue& value : place.values) {
        for (const double height : {0., value.row->height.value_or(0)}) {
            const auto deformation =
                ComputeProjectionDeformation(value.observed.imag() - CentralEasting(plane), height,
                                             plane.projectionHeight, DeformationEarthRadius);
            largest = std::max(largest, 1e-5 * std::abs(deformation.total)); // from cm/km
        }
    }
    return Unexplained + largest;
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

/// Parameters that lead from a position are no better once it is unticked: it is compared as if the
/// free network still lay on it too.
void PlaceOnAll(std::vector<KnownValue>& positions)
{
    if (std::ranges::all_of(positions, &KnownValue::isTicked))
        return;
    std::vector<Triple> offsets;
    for (const KnownValue& value : positions)
        offsets.push_back({value.adjusted.real(), value.adjusted.imag()});
    const auto [north, east, up] = AgreedOffset(offsets);
    for (KnownValue& value : positions)
        value.adjusted -= std::complex(north, east);
}

/// What is known of the adjusted points, not judged yet.
std::array<KnownComparison, 4> ListKnown(const Project& project,
                                         std::span<const CoordinateRow> rows)
{
    constexpr double PlaceSigma = 0.8 * KnownSigma; // heights are known less well
    std::array<KnownComparison, 4> all{{{" X、Y ", PlaceSigma},
                                        {"高程", KnownSigma},
                                        {"经纬度", PlaceSigma},
                                        {"大地高", KnownSigma}}};
    auto& [place, height, position, ellipsoidal] = all;
    const KnownTargets places = TargetsToMeet(project, CommonPointFitKind::Plane);
    const KnownTargets heights = TargetsToMeet(project, CommonPointFitKind::Height);
    const auto fromPosition = FindFittedPositions(project, CommonPointFitKind::Plane);
    const auto fromHeight = FindFittedPositions(project, CommonPointFitKind::Height);
    const auto& fit = project.projection.forward;
    const NameIndex controls(project.controls, &ControlPoint::id);
    for (const CoordinateRow& row : rows) {
        if (!row.adjusted)
            continue;
        if (const auto target = places.find(row.name); target != places.end() && row.plane) {
            const auto before =
                (PlaceOf(row) - std::complex(fit.CX, fit.CY)) * std::polar(1 / fit.Km, -fit.Ra);
            place.values.push_back({&row,
                                    {target->second[0], target->second[1]},
                                    PlaceOf(row),
                                    row.sigmaHorizontal,
                                    before});
        }
        if (const auto target = heights.find(row.name); target != heights.end() && row.targetHeight)
            height.values.push_back({&row, target->second[2], *row.targetHeight, row.sigmaVertical,
                                     row.height.value_or(NAN)});
        const ControlPoint* control = controls.Find(row.name);
        if (!row.xyz || !control || !control->HasKnownPosition())
            continue;
        const auto [east, north, up] =
            LocalDifference(*row.xyz, control->coordinate, project.sourceEllipsoid);
        const bool isUsed = control->use != ControlPointUse::Excluded;
        const bool hasPlace = isUsed && control->horizontal;
        const bool hasHeight = isUsed && control->vertical;
        if (row.position && (hasPlace || fromPosition.contains(row.name)))
            position.values.push_back({&row, 0, {north, east}, row.sigmaHorizontal, {}, hasPlace});
        if (row.height && (hasHeight || fromHeight.contains(row.name)))
            ellipsoidal.values.push_back({&row, 0, up, row.sigmaVertical, {}, hasHeight});
    }
    PlaceOnAll(position.values);
    PlaceOnAll(ellipsoidal.values);
    return all;
}

} // namespace

std::array<KnownComparison, 4> CompareWithKnown(const Project& project,
                                                std::span<const CoordinateRow> rows)
{
    using enum CommonPointFitKind;
    auto all = ListKnown(project, rows);
    auto& [place, height, position, ellipsoidal] = all;
    Judge(place, FindFitHolds(project, Plane, FindFittedPoints(project, Plane), rows));
    Judge(height, FindFitHolds(project, Height, FindFittedPoints(project, Height), rows));
    Judge(position, ShiftedTo(position.values));
    Judge(ellipsoidal, ShiftedTo(ellipsoidal.values));
    if (!HasFourParameters(project.projection)) {
        if (2 * place.suspects.size() > place.values.size())
            place.away = place.largest;
        if (place.away > 0 || position.values.empty())
            Judge(place, FindFitHolds(project, Plane, CarryToKnown(place.values), rows));
    }
    FindNonsense(place, ExplainedStretch(project.projection, place));
    FindNonsense(height, SteepestGeoid);
    return all;
}

} // namespace JqAlgorithm::Gnss
