#include "gnss/conversion/ComputedTargets.h"

#include "ErrorText.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/conversion/CommonPointFit.h"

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

/// Mostly, people give coordinates to a tenth of a millimetre at most.
bool WasTyped(double value)
{
    const double tenths = value * 1e4;
    return std::abs(tenths - std::round(tenths)) < 1e-3;
}

} // namespace

void RenewComputedTarget(ControlPoint& control, const JqDomain::GaussProjectionSettings& projection)
{
    const bool followsPlane = control.targetOrigin == TargetOrigin::Converted;
    const bool followsHeight =
        control.hasTargetHeight && control.targetHeightOrigin == TargetOrigin::Converted;
    if (!control.hasTarget || !(followsPlane || followsHeight))
        return;
    const auto plane = OnTargetPlane(control, projection);
    if (!plane)
        return;
    if (followsPlane)
        control.target = {(*plane)[0], (*plane)[1], control.target[2]};
    if (!followsHeight)
        return;
    if (HasTargetConversion(projection))
        control.target[2] = (*plane)[2];
    else if (!control.targetVertical) // what is left would be the ellipsoidal height
        control.SetTargetHeight(std::nullopt);
}

void MarkGivenTarget(const ControlPoint& stored, ControlPoint& edited)
{
    const auto& [north, east, height] = stored.target;
    if (edited.target[0] != north || edited.target[1] != east)
        edited.targetOrigin = TargetOrigin::Known;
    if (edited.target[2] != height)
        edited.targetHeightOrigin = TargetOrigin::Known;
}

void RecogniseComputedTargets(Project& project)
{
    constexpr double Rounding = 1e-6; // metres
    // Parameters fitted to two points, and heights to three, meet known values exactly, too.
    const std::set<std::string> fitted = UnchangedCommonPoints(project);
    const bool hasPlaneFit = HasFourParameters(project.projection);
    const bool hasHeightFit = HasHeightFitting(project.projection);
    for (ControlPoint& control : project.controls) {
        const bool isImported = !control.originalFields[4].empty();
        const auto plane = control.hasTarget && !isImported
                               ? OnTargetPlane(control, project.projection)
                               : std::nullopt;
        if (!plane)
            continue;
        const auto isComputed = [&](int axis) {
            return std::abs((*plane)[axis] - control.target[axis]) < Rounding &&
                   !WasTyped(control.target[axis]);
        };
        const bool wasFitted = fitted.contains(control.id);
        if (!(wasFitted && hasPlaneFit) && isComputed(0) && isComputed(1))
            control.targetOrigin = TargetOrigin::Converted;
        if (!(wasFitted && hasHeightFit) && control.hasTargetHeight && isComputed(2))
            control.targetHeightOrigin = TargetOrigin::Converted;
    }
}

} // namespace JqAlgorithm::Gnss
