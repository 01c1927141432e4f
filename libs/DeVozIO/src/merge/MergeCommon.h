#pragma once

#include "GuardInPlace.h"
#include "jobs/Progress.h"
#include "merge/PointCloudMergeRecords.h"
#include "merge/Shape.h"

#include <QString>

// What the steps of a merge share.
namespace DeVozIO {

inline void Accept(bool fit, const QString& otherwise)
{
    if (!fit)
        throw JqShared::Refusal(otherwise.toStdString());
}

/// One that every point format can hold.
inline bool IsLasClass(int value)
{
    return value >= 0 && value <= 31;
}

/// Tells the user how far a merge is, and stops it when asked to.
struct MergeWatch {
    JqDomain::PointCloudMergeProgressCallback progress;
    JqShared::CancelCallback canceled;

    void Report(int stage, int percent, const QString& message, std::uint64_t processed = 0,
                std::uint64_t total = 0) const
    {
        if (progress)
            progress({stage, std::clamp(percent, 0, 100), processed, total, message.toStdString()});
    }
};

/// One pass over all points, which takes the percents from `firstPercent` on.
struct MergePass {
    const MergeWatch& watch;
    int stage;
    int firstPercent;
    int percents;
    const char* message;
    std::uint64_t total;
    std::uint64_t processed = 0;

    void Advance(std::uint64_t points)
    {
        constexpr std::uint64_t ReportEvery = 250000;
        JqShared::ThrowIfCanceled(watch.canceled);
        processed += points;
        if (processed % ReportEvery < points || processed == total)
            watch.Report(stage, firstPercent + processed * percents / total, message, processed,
                         total);
    }
};

inline Shape RingToPolygon(const std::vector<JqDomain::CoordinatePoint>& ring)
{
    EastNorthLine points;
    for (const auto& point : ring)
        points.push_back({point.x, point.y});
    return Shape::Polygon(points);
}

inline std::vector<JqDomain::CoordinatePoint> PolygonToRing(const Shape& polygon)
{
    std::vector<JqDomain::CoordinatePoint> ring;
    for (const EastNorth point : polygon.OuterRing())
        ring.push_back({point.east, point.north});
    return ring;
}

} // namespace DeVozIO
