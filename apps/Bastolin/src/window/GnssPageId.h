#pragma once

#include <QString>

#include <span>

namespace DuVazuVa {

/// Not a tab's position: the order differs, and the user can move tabs.
enum class GnssPageId {
    Network = 0,
    Baselines = 1,
    Stations = 2,
    Controls = 3,
    RepeatedBaselines = 4,
    SynchronousLoops = 5,
    AsynchronousLoops = 6,
    Precision = 7,
    Points = 8,
    QualitySummary = 9,
    Report = 10,
    Comparison = 11,
    Planes = 12,
    Observations = 13,
    Residuals = 14,
    DronePhotos = 15, // opened and closed by the user
};

struct GnssPageInfo {
    GnssPageId id;
    const char* title;
    const char* icon;
    const char* group; // of the navigator; null: a tab only
};

/// In the order of the tabs and of the navigator.
std::span<const GnssPageInfo> GnssPages();
const GnssPageInfo& PageInfo(GnssPageId id);

} // namespace DuVazuVa
