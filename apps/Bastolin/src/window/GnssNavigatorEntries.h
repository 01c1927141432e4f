#pragma once

#include "window/GnssSelectionController.h"

#include <vector>

// What the navigator lists below each page, taken from the project and never from a table.
namespace DuVazuVa {

struct NavigatorEntry {
    enum Kind { Point = 0, Baseline = 1, Check = 2 };

    Kind kind = Point;
    QString key = {};
    QString text = {};
    GnssCheckKey check = {}; // of a Check

    bool operator==(const NavigatorEntry&) const = default;
};

std::vector<NavigatorEntry> NavigatorEntries(const GnssStateController& state, GnssPageId page);
/// Whether there would be any; much cheaper than making them.
bool HasNavigatorEntries(const GnssStateController& state, GnssPageId page);
/// The page's title, for some with a count.
QString NavigatorTitle(const GnssStateController& state, GnssPageId page);

/// The page that lists checks of this kind, if any does.
std::optional<GnssPageId> PageOfCheck(JqDomain::Gnss::QualityCheckKind kind);
/// "id  from → to"; the bare id when it names neither a baseline nor a task.
NavigatorEntry BaselineEntry(const GnssStateController& state, const QString& id);

} // namespace DuVazuVa
