#include "gnss/import/ImportedBaselines.h"

#include "Errors.h"
#include "gnss/Matrix3.h"

#include <algorithm>
#include <map>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Programs round the vectors that they export.
constexpr double SameVector = 5e-5;

/// Files without times say nothing of the period.
bool MayShareText(const std::string& one, const std::string& other)
{
    return one.empty() || other.empty() || one == other;
}

/// Both between the same points, in either direction.
bool IsSameObservation(const Baseline& one, const Baseline& other)
{
    const Triple delta = one.from == other.from ? other.delta : Triple{} - other.delta;
    return Length(one.delta - delta) < SameVector &&
           MayShareText(one.observationStart, other.observationStart) &&
           MayShareText(one.observationEnd, other.observationEnd);
}

/// "A-B" is followed by "A-B#2".
std::string FreeId(const std::string& id, const std::set<std::string>& used)
{
    if (!used.contains(id))
        return id;
    const std::string stem = id.substr(0, id.rfind('#'));
    for (int number = 2;; ++number) {
        if (std::string next = stem + '#' + std::to_string(number); !used.contains(next))
            return next;
    }
}

} // namespace

void AppendImportedBaselines(Project& project, std::span<const Baseline> imported)
{
    auto& baselines = project.baselines;
    baselines.reserve(baselines.size() + imported.size()); // the pointers below stay good
    std::set<std::string> ids;
    std::multimap<std::pair<std::string, std::string>, const Baseline*> sides;
    for (const Baseline& baseline : baselines) {
        ids.insert(baseline.id);
        sides.emplace(std::minmax(baseline.from, baseline.to), &baseline);
    }
    for (const Baseline& baseline : imported) {
        const auto [first, last] = sides.equal_range(std::minmax(baseline.from, baseline.to));
        for (auto present = first; present != last; ++present)
            Require(
                !IsSameObservation(*present->second, baseline),
                "基线 " + baseline.from + "-" + baseline.to +
                    " 已在工程中，时段和向量都相同，不能重复导入。请检查是否重复选择了同一成果");
        baselines.push_back(baseline);
        baselines.back().id = FreeId(baseline.id, ids);
        ids.insert(baselines.back().id);
    }
}

} // namespace JqAlgorithm::Gnss
