#include "gnss/baselines/SatelliteEdits.h"

#include "gnss/ObservationSelectionCheck.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::ObservationSelection;

namespace {

using Period = std::pair<double, double>;
using Periods = std::vector<Period>;

double Milliseconds(double seconds)
{
    return std::round(seconds * 1000);
}

/// What is left of the periods without the milliseconds `first` to `last`.
Periods Subtracted(const Periods& periods, double first, double last)
{
    Periods rest;
    for (const auto& [start, end] : periods) {
        if (Milliseconds(end) < first || last < Milliseconds(start)) {
            rest.emplace_back(start, end);
            continue;
        }
        if (Milliseconds(start) < first)
            rest.emplace_back(start, std::max(start, (first - 1) / 1000));
        if (last < Milliseconds(end))
            rest.emplace_back(std::min(end, (last + 1) / 1000), end);
    }
    return rest;
}

/// Sorted, and joined where no whole millisecond lies between two.
Periods Merged(Periods periods)
{
    std::ranges::sort(periods);
    Periods merged;
    for (const Period& period : periods) {
        if (!merged.empty() && Milliseconds(period.first) <= Milliseconds(merged.back().second) + 1)
            merged.back().second = std::max(merged.back().second, period.second);
        else
            merged.push_back(period);
    }
    return merged;
}

/// False for an unknown operation.
bool Edit(ObservationSelection& entry, std::string_view operation, Period span, Period window)
{
    const double first = Milliseconds(span.first);
    const double last = Milliseconds(span.second);
    if (operation == "enable" || operation == "disable") {
        entry.enabled = operation == "enable";
    } else if (operation == "exclude") {
        entry.excluded.emplace_back(first / 1000, last / 1000);
    } else if (operation == "restore") {
        entry.excluded = Subtracted(entry.excluded, first, last);
    } else if (operation == "keep-only") {
        entry.enabled = true;
        entry.excluded = Subtracted({window}, first, last);
    } else {
        return false;
    }
    entry.excluded = Merged(std::move(entry.excluded));
    return true;
}

} // namespace

std::string ApplySatelliteEdit(std::vector<ObservationSelection>& selections,
                               const std::string& satellite, std::string_view operation,
                               double start, double end, double taskStart, double taskEnd)
{
    if (!IsValidSatelliteId(satellite))
        return "卫星编号无效";
    if (!(0 < taskStart && taskStart <= start && start <= end && end <= taskEnd &&
          taskEnd <= LatestEndGps))
        return "请选择本条基线范围内的有效起止时间";

    auto edited = selections;
    auto entry = std::ranges::find(edited, satellite, &ObservationSelection::satellite);
    if (entry == edited.end())
        entry = edited.insert(entry, {satellite, true, {}});
    if (!Edit(*entry, operation, {start, end}, {taskStart, taskEnd}))
        return "观测编辑操作无效";
    ClipObservationSelections(edited, taskStart, taskEnd); // rounding may have left the window
    std::ranges::sort(edited, {}, &ObservationSelection::satellite);

    std::string fault = ValidateObservationSelections(edited);
    if (fault.empty())
        selections = std::move(edited);
    return fault;
}

void ClipObservationSelections(std::vector<ObservationSelection>& selections, double start,
                               double end)
{
    for (ObservationSelection& selection : selections) {
        for (Period& period : selection.excluded)
            period = {std::max(period.first, start), std::min(period.second, end)};
        std::erase_if(selection.excluded, [](const Period& p) { return p.first > p.second; });
    }
    std::erase_if(selections, [](const auto& s) { return s.enabled && s.excluded.empty(); });
}

} // namespace JqAlgorithm::Gnss
