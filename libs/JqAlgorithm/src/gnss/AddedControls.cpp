#include "gnss/AddedControls.h"

#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/quality/CoordinateListings.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// As the baselines give it, with any of its points at `place`.
std::map<std::string, Triple> ShapeOfNetwork(NetworkInput input, const Triple& place)
{
    const auto first = std::ranges::find(input.baselines, true, &Baseline::enabled);
    if (first == input.baselines.end())
        return {};
    input.controls = {};
    input.approximateStations = {};
    input.hasReference = true;
    input.referencePoint = first->from;
    input.referenceCoordinate = place;
    return ApproximateCoordinates(input);
}

/// After a plane adjustment the source tells where north and east come from, and then the rest.
bool HasPositionFrom(const ControlPoint& control, const char* source)
{
    const std::size_t rest = control.source.find("；高程：");
    return control.source.starts_with(AddedControlSource) &&
           control.source.find(source, rest == std::string::npos ? 0 : rest) != std::string::npos;
}

/// It follows from north, east and height by the settings.
bool HasPlanePosition(const ControlPoint& control)
{
    return HasPositionFrom(control, "二维约束");
}

} // namespace

bool HasFreePosition(const ControlPoint& control)
{
    return HasPositionFrom(control, "自由网");
}

bool HasFreePlace(const ControlPoint& control)
{
    return control.targetOrigin == TargetOrigin::Converted &&
           control.source.starts_with(AddedControlSource) &&
           control.source.find("自由网") != std::string::npos;
}

/// Whoever gives a station's position a weight knows how good it is. One that was typed, or that
/// known points gave and that may have been delivered, is as good as theirs.
int DoubtOfPosition(const ControlPoint& control)
{
    const auto isFrom = [&](const char* source) { return HasPositionFrom(control, source); };
    constexpr const char* sound[] = {"三维约束", "用户定义", "PPK固定解"};
    const bool hasOwnWeight = !control.automaticWeight || control.use == ControlPointUse::Fixed;
    if (!control.source.starts_with(AddedControlSource) || hasOwnWeight)
        return 0;
    if (HasPlanePosition(control))
        return 2; // a free network is metres off at most
    return HasFreePosition(control) || std::ranges::none_of(sound, isFrom);
}

int DoubtOfPlace(const ControlPoint& control)
{
    if (control.HasKnownPlace())
        return 0;
    return control.targetOrigin == TargetOrigin::Shifted ? 1 : 2 + HasFreePlace(control);
}

int DoubtOfHeight(const ControlPoint& control)
{
    return control.targetHeightOrigin == TargetOrigin::Converted ? 1 + DoubtOfPosition(control) : 0;
}

std::string ComputedOrigin(const ControlPoint& control)
{
    const bool isFree = HasFreePosition(control);
    if (HasPlanePosition(control))
        return isFree ? "自由网和二维约束" : "二维约束";
    return isFree || DoubtOfPosition(control) > 0 ? "自由网" : "";
}

std::set<std::string> FindStrayPositions(const NetworkInput& input)
{
    constexpr double LargestMisfit = 0.2; // metres: baselines add up to less, receivers are worse
    std::set<std::string> stray;
    std::vector<const ControlPoint*> surveyed, free;
    for (const ControlPoint& control : input.controls) {
        if (HasPlanePosition(control))
            stray.insert(control.id);
        else if (HasFreePosition(control))
            free.push_back(&control);
        else if (control.FitsPlane() && control.hasGeodeticInput)
            surveyed.push_back(&control);
    }
    if (surveyed.empty() || free.empty())
        return stray;
    const auto shape = ShapeOfNetwork(input, surveyed.front()->coordinate);
    std::vector<Triple> places; // of the network, as each surveyed point has it
    for (const ControlPoint* control : surveyed) {
        if (const auto point = shape.find(control->id); point != shape.end())
            places.push_back(control->coordinate - point->second);
    }
    for (const ControlPoint* control : free) {
        const auto point = shape.find(control->id);
        const auto fits = [&](const Triple& place) {
            return Length(control->coordinate - point->second - place) < LargestMisfit;
        };
        if (point == shape.end() || std::ranges::none_of(places, fits))
            stray.insert(control->id);
    }
    return stray;
}

} // namespace JqAlgorithm::Gnss
