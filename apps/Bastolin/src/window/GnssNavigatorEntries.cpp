#include "window/GnssNavigatorEntries.h"

#include "gnss/ObservedNetwork.h"
#include "text/NaturalOrder.h"
#include "window/GnssStateController.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

using Entries = std::vector<NavigatorEntry>;

template <class Record>
Entries PointEntries(const std::vector<Record>& records, std::string Record::*name)
{
    Entries entries;
    for (const Record& record : records) {
        const QString key = ToQString(record.*name);
        entries.push_back({NavigatorEntry::Point, key, key});
    }
    std::ranges::stable_sort(entries, JqShared::NaturalNameLess, [](const NavigatorEntry& entry) {
        return ToUtf8StdString(entry.key);
    });
    return entries;
}

template <class Vector>
NavigatorEntry VectorEntry(const Vector& vector)
{
    return {NavigatorEntry::Baseline, ToQString(vector.id),
            ToQString(vector.id + "  " + vector.from + " → " + vector.to)};
}

Entries BaselineEntries(const Project& project)
{
    Entries entries;
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project))
        entries.push_back(VectorEntry(*baseline));
    for (const BaselineTask& task : project.tasks)
        if (!IsInNetwork(task))
            entries.push_back(VectorEntry(task));
    return entries;
}

Entries CheckEntries(const GnssStateController& state, GnssPageId page)
{
    Entries entries;
    for (const auto& item : state.qualityChecks().items) {
        if (PageOfCheck(item.kind) == page) {
            const auto check = GnssCheckKey::of(item);
            entries.push_back({NavigatorEntry::Check, check.name, check.name, check});
        }
    }
    return entries;
}

std::size_t CheckCount(const GnssStateController& state, GnssPageId page)
{
    return std::ranges::count_if(state.qualityChecks().items, [page](const QualityCheckItem& item) {
        return PageOfCheck(item.kind) == page;
    });
}

/// Of the pages whose title shows it.
std::optional<std::size_t> ShownCount(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    const Project& project = state.project();
    switch (page) {
    case Observations:
        return project.files.size();
    case Controls:
        return project.controls.size();
    case Baselines:
        return project.importedBaselines.size() + project.tasks.size();
    case RepeatedBaselines:
    case SynchronousLoops:
    case AsynchronousLoops:
        return CheckCount(state, page);
    default:
        return std::nullopt;
    }
}

} // namespace

std::optional<GnssPageId> PageOfCheck(QualityCheckKind kind)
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

NavigatorEntry BaselineEntry(const GnssStateController& state, const QString& id)
{
    if (const auto* baseline = state.findBaseline(id))
        return VectorEntry(*baseline);
    if (const auto* task = state.findTask(id))
        return VectorEntry(*task);
    return {NavigatorEntry::Baseline, id, id};
}

Entries NavigatorEntries(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    const auto& controller = state.controller();
    switch (page) {
    case Stations:
        return PointEntries(controller.StationCoordinateRows(), &CoordinateRow::name);
    case Controls:
        return PointEntries(state.project().controls, &ControlPoint::id);
    case Baselines:
        return BaselineEntries(state.project());
    case RepeatedBaselines:
    case SynchronousLoops:
    case AsynchronousLoops:
    case Precision:
        return CheckEntries(state, page);
    case Points: {
        const auto* result = state.currentResult(state.pointMode());
        return result ? PointEntries(result->points, &AdjustedPoint::name) : Entries();
    }
    case Comparison:
        return PointEntries(controller.ComparisonRows(state.comparisonIndex()).rows,
                            &ComparisonRow::name);
    default:
        return {};
    }
}

bool HasNavigatorEntries(const GnssStateController& state, GnssPageId page)
{
    using enum GnssPageId;
    switch (page) {
    case Observations:
        return false;
    case Stations:
        return !state.controller().StationCoordinateRows().empty();
    case Precision:
        return CheckCount(state, page) > 0;
    case Points:
        return state.currentResult(state.pointMode()) != nullptr;
    case Comparison:
        return state.controller().MissingComparisonSources(state.comparisonIndex()).empty();
    default:
        return ShownCount(state, page).value_or(0) > 0;
    }
}

QString NavigatorTitle(const GnssStateController& state, GnssPageId page)
{
    const QString title = PageInfo(page).title;
    const auto count = ShownCount(state, page);
    return count ? title + "  " + QString::number(*count) : title;
}

} // namespace DuVazuVa
