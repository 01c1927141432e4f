#include "merge/SharedCorners.h"

namespace DeVozIO {
namespace {

/// The corners that lie on the way from one to another, in order.
EastNorthLine CornersBetween(EastNorth from, EastNorth to, const EastNorthLine& corners,
                             double tolerance)
{
    const EastNorth unit = (to - from).Unit();
    EastNorthLine passed;
    for (const EastNorth corner : corners)
        if (const double along = (corner - from).Along(unit);
            along > tolerance && along < from.DistanceTo(to) - tolerance &&
            std::abs((corner - from).Across(unit)) <= tolerance)
            passed.push_back(corner);
    std::ranges::sort(passed, {}, [&](EastNorth corner) { return from.DistanceTo(corner); });
    return passed;
}

/// Without repeated corners, and without ways that go out and straight back.
EastNorthLine WithoutSpikes(const EastNorthLine& ring)
{
    EastNorthLine clean;
    const auto add = [&](EastNorth corner) {
        if (clean.size() >= 2 && clean.end()[-2] == corner)
            clean.pop_back();
        else if (clean.empty() || clean.back() != corner)
            clean.push_back(corner);
    };
    std::ranges::for_each(ring, add);
    while (clean.size() > 2 && (clean.front() == clean.back() || clean[1] == clean.back())) {
        if (clean[1] == clean.back())
            clean.erase(clean.begin());
        clean.pop_back();
    }
    return clean;
}

} // namespace

std::vector<EastNorthLine> WithSharedCorners(std::vector<EastNorthLine> rings, double tolerance)
{
    EastNorthLine corners;
    for (EastNorthLine& ring : rings) {
        for (EastNorth& corner : ring) {
            const auto known = std::ranges::find_if(
                corners, [&](EastNorth other) { return other.DistanceTo(corner) <= tolerance; });
            if (known == corners.end())
                corners.push_back(corner);
            else
                corner = *known;
        }
    }
    for (EastNorthLine& ring : rings) {
        EastNorthLine whole;
        for (std::size_t i = 0; i < ring.size(); ++i) {
            whole.push_back(ring[i]);
            if (const EastNorth next = ring[(i + 1) % ring.size()]; next != ring[i])
                std::ranges::copy(CornersBetween(ring[i], next, corners, tolerance),
                                  std::back_inserter(whole));
        }
        ring = WithoutSpikes(whole);
    }
    return rings;
}

} // namespace DeVozIO
