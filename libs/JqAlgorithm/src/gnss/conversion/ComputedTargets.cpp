#include "gnss/conversion/ComputedTargets.h"

#include "ErrorText.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

std::optional<Triple> OnTargetPlane(const ControlPoint& control,
                                    const JqDomain::GaussProjectionSettings& projection)
{
    std::optional<Triple> plane;
    if (projection.configured)
        (void)JqShared::Attempt(nullptr, [&] {
            plane = ToTriple(TransformToTargetPlane(ToPoint(control.coordinate), projection));
        });
    return plane;
}

void RenewTarget(ControlPoint& control, const JqDomain::GaussProjectionSettings& projection)
{
    if (!control.hasComputedPlace && !control.hasComputedHeight)
        return;
    const auto plane = OnTargetPlane(control, projection);
    if (!plane)
        return;
    if (control.hasComputedPlace)
        control.target = {(*plane)[0], (*plane)[1], control.target[2]};
    if (control.hasComputedHeight) // unconverted, it is the ellipsoidal one
        control.SetTargetHeight(HasTargetConversion(projection) ? std::optional((*plane)[2])
                                                                : std::nullopt);
}

} // namespace

void FollowNetwork(std::span<const AdjustedPoint> network, Project& project)
{
    constexpr double LeastMove = 0.005; // metres; each outdates the trajectories from a base
    const NameIndex points(network, &AdjustedPoint::name);
    for (ControlPoint& control : project.controls) {
        const AdjustedPoint* point = control.HasKnownPosition() ? nullptr : points.Find(control.id);
        if (point && Length(point->xyz - control.coordinate) > LeastMove) {
            control.coordinate = point->xyz;
            control.geodeticInput = point->geodetic;
        }
        RenewTarget(control, project.projection);
    }
}

void MarkGivenTarget(std::span<const ControlPoint> controls, const ControlPoint& stored,
                     ControlPoint& edited)
{
    const auto& [north, east, height] = stored.target;
    const bool hasNewPlace = edited.target[0] != north || edited.target[1] != east;
    const bool hasNewHeight =
        edited.target[2] != height || edited.hasTargetHeight != stored.hasTargetHeight;
    edited.hasComputedPlace &= !hasNewPlace;
    edited.hasComputedHeight &= !hasNewHeight;
    // Unless it is unticked at the same time.
    const bool ticksPlace = !stored.HasKnownPlace() || (hasNewPlace && !stored.targetHorizontal);
    const bool ticksHeight = !stored.HasKnownHeight() || (hasNewHeight && !stored.targetVertical);
    edited.targetHorizontal |= edited.HasKnownPlace() && ticksPlace;
    const bool othersWait = std::ranges::any_of(controls, &ControlPoint::HasKnownHeight) &&
                            std::ranges::none_of(controls, &ControlPoint::FitsHeight);
    edited.targetVertical |= edited.HasKnownHeight() && ticksHeight && !othersWait;
}

void RecogniseComputedTargets(Project& project)
{
    constexpr double Rounding = 1e-6; // metres
    // People give coordinates to a tenth of a millimetre at most, or paste them as they were.
    const auto isTyped = [](double value) {
        const double tenths = value * 1e4;
        return std::abs(tenths - std::round(tenths)) < 1e-3;
    };
    for (ControlPoint& control : project.controls) {
        const bool isImported = !control.originalFields[4].empty();
        const auto plane = control.hasTarget && !isImported
                               ? OnTargetPlane(control, project.projection)
                               : std::nullopt;
        // Parameters fitted to two points, and heights to three, meet known values exactly, too.
        const auto wasFitted = [&](bool CommonPointRow::*fits) {
            return std::ranges::any_of(project.coordinateParameterRows, [&](const auto& row) {
                return row.Name() == control.id && row.*fits;
            });
        };
        const auto isComputed = [&](int axis) {
            return plane && std::abs((*plane)[axis] - control.target[axis]) < Rounding &&
                   !isTyped(control.target[axis]);
        };
        control.hasComputedPlace =
            isComputed(0) && isComputed(1) && !wasFitted(&CommonPointRow::fitsPlane);
        control.hasComputedHeight =
            control.hasTargetHeight && isComputed(2) && !wasFitted(&CommonPointRow::fitsHeight);
    }
}

} // namespace JqAlgorithm::Gnss
