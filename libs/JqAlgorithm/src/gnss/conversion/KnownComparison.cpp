#include "gnss/conversion/KnownComparison.h"

#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/ProjectionDeformation.h"
#include "gnss/AgreedOffset.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Adds those of ticked control points to those of what tells the parameters. While no height is
/// ticked, they only wait for that, and all count.
KnownTargets TargetsToMeet(const Project& project, CommonPointFitKind kind, KnownTargets targets)
{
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

/// Divided by the root of its redundancy, the wrong value's residual is the largest. With one value
/// to spare, all are the same.
void FindSuspects(KnownComparison& known)
{
    known.suspects.clear();
    known.largest = 0;
    std::complex<double> middle; // isn't 0 where a network lies on the last of two positions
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
                                errorOf(value, known.knownSigma) >= DistinctError * worst;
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

void Judge(KnownComparison& known)
{
    constexpr double LeastRedundancy = 0.02; // otherwise a metre shows by less than 2 cm
    constexpr double SourceSigma = 0.015;    // of the places that were fitted, in metres
    for (KnownValue& value : known.values) {
        const double shown = value.hold.Redundancy();
        value.limit = shown < LeastRedundancy
                          ? HUGE_VAL
                          : 3 * std::hypot(known.knownSigma * std::sqrt(shown),
                                           SourceSigma * std::sqrt(1 - shown), value.sigma);
    }
    FindSuspects(known);
}

FitValues PlacesOf(const std::vector<KnownValue>& values)
{
    FitValues places;
    for (const KnownValue& value : values)
        places.push_back(PlaceOf(*value.row));
    return places;
}

/// A fit with so many terms has carried the adjusted values to them.
void HoldBy(int terms, std::vector<KnownValue>& values)
{
    if (values.empty())
        return;
    const FitValues places = PlacesOf(values);
    const auto leverages = FitLeverages(places, places, terms);
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i].hold = {leverages[i], true};
}

bool AreMostlyOff(const KnownComparison& known)
{
    return 2 * known.suspects.size() > known.values.size();
}

/// Judges values that alone tell where the adjusted ones belong: a fit with so many terms carries
/// these there. Nothing but a wrong value explains more than `largest` metres.
void JudgeApart(KnownComparison& known, int terms, double largest = HUGE_VAL)
{
    if (known.values.empty())
        return;
    if (AreMostlyOff(known))
        known.away = known.largest;
    FitValues differences;
    for (const KnownValue& value : known.values)
        differences.push_back(value.Difference());
    const FitValues carried = FittedValues(PlacesOf(known.values), differences, terms);
    for (std::size_t i = 0; i < carried.size(); ++i)
        known.values[i].adjusted -= carried[i];
    const auto tookPart = [](const KnownValue& value) { return value.hold.tookPart; };
    if (std::ranges::none_of(known.values, tookPart)) // in the fit of the parameters
        HoldBy(terms, known.values);
    Judge(known);
    if (!known.suspects.empty() || known.away <= largest)
        return;
    for (const KnownValue& value : known.values)
        known.suspects.push_back(value.row->name);
    known.largest = std::exchange(known.away, 0);
    known.mayBeParameters = true;
}

/// No position holds the network, or several known values outvote a rough one.
bool IsPlaceOpen(const KnownComparison& known, const KnownComparison& position)
{
    return position.values.empty() || (known.values.size() > 1 && AreMostlyOff(known));
}

/// How far the heights that a file's parameters give may lie from known ones.
double LargestHeightOffset(const Project& project, bool isOpen)
{
    constexpr double FileError = 2, LargestUndulation = 100; // metres
    return (isOpen ? LargestReceiverError : FileError) +
           (LeavesHeightsAlone(project.projection) ? LargestUndulation : 0);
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
KnownComparisons ListKnown(const Project& project, FittedPoints& inPlane, FittedPoints& inHeight,
                           std::span<const CoordinateRow> rows)
{
    using enum CommonPointFitKind;
    constexpr double PlaceSigma = 0.8 * KnownSigma; // heights are known less well
    KnownComparisons all{{{" X、Y ", PlaceSigma},
                          {"高程", KnownSigma},
                          {"经纬度", PlaceSigma},
                          {"大地高", KnownSigma}}};
    auto& [place, height, position, ellipsoidal] = all;
    const KnownTargets places = TargetsToMeet(project, Plane, inPlane.targets);
    const KnownTargets heights = TargetsToMeet(project, Height, inHeight.targets);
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
                                    before,
                                    true,
                                    inPlane.holds[row.name]});
        }
        if (const auto target = heights.find(row.name); target != heights.end() && row.targetHeight)
            height.values.push_back({&row, target->second[2], *row.targetHeight, row.sigmaVertical,
                                     row.height.value_or(NAN), true, inHeight.holds[row.name]});
        const ControlPoint* control = controls.Find(row.name);
        if (!row.xyz || !control || !control->HasKnownPosition())
            continue;
        const auto [east, north, up] =
            LocalDifference(*row.xyz, control->coordinate, project.sourceEllipsoid);
        const bool isUsed = control->use != ControlPointUse::Excluded;
        const bool hasPlace = isUsed && control->horizontal;
        const bool hasHeight = isUsed && control->vertical;
        if (row.position && (hasPlace || inPlane.positions.contains(row.name)))
            position.values.push_back({&row, 0, {north, east}, row.sigmaHorizontal, {}, hasPlace});
        if (row.height && (hasHeight || inHeight.positions.contains(row.name)))
            ellipsoidal.values.push_back({&row, 0, up, row.sigmaVertical, {}, hasHeight});
    }
    PlaceOnAll(position.values);
    PlaceOnAll(ellipsoidal.values);
    HoldBy(Shift, position.values);
    HoldBy(Shift, ellipsoidal.values);
    return all;
}

} // namespace

KnownComparisons CompareWithKnown(const Project& project, std::span<const CoordinateRow> rows)
{
    using enum CommonPointFitKind;
    FittedPoints inPlane = FindFittedPoints(project, Plane, rows);
    FittedPoints inHeight = FindFittedPoints(project, Height, rows);
    auto all = ListKnown(project, inPlane, inHeight, rows);
    auto& [place, height, position, ellipsoidal] = all;
    std::ranges::for_each(all, Judge);
    if (!HasFourParameters(project.projection)) {
        if (position.values.empty() || AreMostlyOff(place))
            JudgeApart(place, ShiftTurnAndScale);
    } else if (IsPlaceOpen(place, position) && inPlane.positions.empty()) {
        JudgeApart(place, Shift, LargestReceiverError);
    }
    if (inHeight.positions.empty())
        JudgeApart(height, HasLevelHeights(project) ? HeightPlane : Shift,
                   LargestHeightOffset(project, IsPlaceOpen(height, ellipsoidal)));
    FindNonsense(place, ExplainedStretch(project.projection, place));
    FindNonsense(height, SteepGeoid);
    return all;
}

} // namespace JqAlgorithm::Gnss
