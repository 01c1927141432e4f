#include "window/GnssNavigatorEntries.h"

#include "window/GnssStateController.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

using Entries = std::vector<NavigatorEntry>;

template <class Record>
Entries pointEntries(const std::vector<Record>& records, std::string Record::*name)
{
    Entries entries;
    for (const Record& record : records) {
        const QString key = ToQString(record.*name);
        entries.push_back({NavigatorEntry::Point, key, key});
    }
    return entries;
}

template <class Vector>
NavigatorEntry vectorEntry(const Vector& vector)
{
    return {NavigatorEntry::Baseline, ToQString(vector.id),
            ToQString(vector.id + "  " + vector.from + " → " + vector.to)};
}

bool lacksBaseline(const GnssStateController& state, const BaselineTask& task)
{
    return !state.findBaseline(ToQString(task.id));
}

Entries baselineEntries(const GnssStateController& state)
{
    Entries entries;
    for (const auto& baseline : state.project().baselines)
        entries.push_back(vectorEntry(baseline));
    for (const auto& task : state.project().tasks)
        if (lacksBaseline(state, task))
            entries.push_back(vectorEntry(task));
    return entries;
}

Entries checkEntries(const GnssStateController& state, GnssPageId page)
{
    Entries entries;
    for (const auto& item : state.qualityChecks().items) {
        if (pageOfCheck(item.kind) == page) {
            const auto check = GnssCheckKey::of(item);
            entries.push_back({NavigatorEntry::Check, check.name, check.name, check});
        }
    }
    return entries;
}

std::size_t checkCount(const GnssStateController& state, GnssPageId page)
{
    return std::ranges::count_if(state.qualityChecks().items, [page](const QualityCheckItem& item) {
        return pageOfCheck(item.kind) == page;
    });
}

/// Of the pages whose title shows it.
std::optional<std::size_t> shownCount(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    const Project& project = state.project();
    switch (page) {
    case Observations:
        return project.files.size();
    case Controls:
        return project.controls.size();
    case Baselines:
        return project.baselines.size() +
               std::ranges::count_if(project.tasks, [&](const BaselineTask& task) {
                   return lacksBaseline(state, task);
               });
    case RepeatedBaselines:
    case SynchronousLoops:
    case AsynchronousLoops:
        return checkCount(state, page);
    default:
        return std::nullopt;
    }
}

} // namespace

std::optional<GnssPageId> pageOfCheck(QualityCheckKind kind)
{
    switch (kind) {
    case QualityCheckKind::RepeatedBaseline:
        return GnssPageId::RepeatedBaselines;
    case QualityCheckKind::SynchronousLoop:
        return GnssPageId::SynchronousLoops;
    case QualityCheckKind::AsynchronousLoop:
    case QualityCheckKind::UndeterminedLoop:
        return GnssPageId::AsynchronousLoops;
    case QualityCheckKind::PointPrecision:
    case QualityCheckKind::BaselinePrecision:
        return GnssPageId::Precision;
    default:
        return std::nullopt;
    }
}

NavigatorEntry baselineEntry(const GnssStateController& state, const QString& id)
{
    if (const auto* baseline = state.findBaseline(id))
        return vectorEntry(*baseline);
    if (const auto* task = state.findTask(id))
        return vectorEntry(*task);
    return {NavigatorEntry::Baseline, id, id};
}

Entries navigatorEntries(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    const auto& controller = state.controller();
    switch (page) {
    case Stations:
        return pointEntries(controller.StationCoordinateRows(), &CoordinateRow::name);
    case Controls:
        return pointEntries(state.project().controls, &ControlPoint::id);
    case Baselines:
        return baselineEntries(state);
    case RepeatedBaselines:
    case SynchronousLoops:
    case AsynchronousLoops:
    case Precision:
        return checkEntries(state, page);
    case Points: {
        const auto* result = state.currentResult(state.pointMode());
        return result ? pointEntries(result->points, &AdjustedPoint::name) : Entries();
    }
    case Comparison:
        return pointEntries(controller.ComparisonRows(state.comparisonIndex()).rows,
                            &ComparisonRow::name);
    default:
        return {};
    }
}

bool hasNavigatorEntries(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    switch (page) {
    case Observations:
        return false;
    case Stations:
        return !state.controller().StationCoordinateRows().empty();
    case Precision:
        return checkCount(state, page) > 0;
    case Points:
        return state.currentResult(state.pointMode()) != nullptr;
    case Comparison:
        return state.controller().MissingComparisonSources(state.comparisonIndex()).empty();
    default:
        return shownCount(state, page).value_or(0) > 0;
    }
}

QString navigatorTitle(const GnssStateController& state, GnssPageId page)
{
    const QString title = pageInfo(page).title;
    const auto count = shownCount(state, page);
    return count ? title + "  " + QString::number(*count) : title;
}

} // namespace DuVazuVa
