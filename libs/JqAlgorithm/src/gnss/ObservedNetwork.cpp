#include "gnss/ObservedNetwork.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

BaselineList NetworkBaselines(const Project& project)
{
    BaselineList baselines;
    baselines.reserve(project.importedBaselines.size() + project.tasks.size());
    for (const Baseline& baseline : project.importedBaselines)
        baselines.push_back(&baseline);
    for (const BaselineTask& task : project.tasks) {
        if (IsInNetwork(task))
            baselines.push_back(&task.result);
    }
    return baselines;
}

ObservedNetwork::ObservedNetwork(const BaselineList& all, const JqShared::CancelCallback& cancel)
{
    std::unordered_map<std::string_view, int> numbers;
    for (const Baseline* baseline : all) {
        JqShared::ThrowIfCanceled(cancel, "已取消");
        if (!baseline->enabled)
            continue;
        baselines.push_back(baseline);
        numbers.try_emplace(baseline->from);
        numbers.try_emplace(baseline->to);
    }
    for (const auto& entry : numbers)
        points.emplace_back(entry.first);
    std::sort(points.begin(), points.end());
    for (std::size_t i = 0; i < points.size(); ++i)
        numbers.at(points[i]) = int(i);
    JqShared::ThrowIfCanceled(cancel, "已取消");
    for (const Baseline* baseline : baselines)
        ends.push_back({numbers.at(baseline->from), numbers.at(baseline->to)});
}

int ObservedNetwork::Find(std::string_view name) const
{
    const auto found = std::lower_bound(points.begin(), points.end(), name);
    return found != points.end() && *found == name ? int(found - points.begin()) : -1;
}

} // namespace JqAlgorithm::Gnss
