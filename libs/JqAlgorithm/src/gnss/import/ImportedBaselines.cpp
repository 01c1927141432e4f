#include "gnss/import/ImportedBaselines.h"

#include "Errors.h"
#include "gnss/Matrix3.h"
#include "gnss/baselines/BaselineTasks.h"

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

/// A text that the file itself has for the baseline stands before its path.
std::string FileOf(const Baseline& baseline)
{
    static constexpr std::string_view separator = "；";
    const std::size_t end = baseline.source.rfind(separator);
    return end == std::string::npos ? baseline.source
                                    : baseline.source.substr(end + separator.size());
}

/// Whether they come from one session, in which nobody observes a side twice. Where the times
/// aren't known, they do when the stored one is from one of the `surveys` that the file holds once
/// more.
bool IsSameSession(const Baseline& stored, const Baseline& listed,
                   const std::set<std::string>& surveys)
{
    if (stored.observationStart.empty() || listed.observationStart.empty())
        return surveys.contains(FileOf(stored));
    return stored.observationStart < listed.observationEnd &&
           listed.observationStart < stored.observationEnd;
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

/// The project's baselines by their ends. Each stands for one of the file at most.
class StoredBaselines {
public:
    explicit StoredBaselines(std::vector<Baseline>& baselines)
    {
        for (Baseline& baseline : baselines)
            m_sides.emplace(std::minmax(baseline.from, baseline.to), &baseline);
    }

    /// Null where `isSought` accepts none.
    Baseline* Take(const Baseline& listed, auto isSought)
    {
        const auto [first, last] = m_sides.equal_range(std::minmax(listed.from, listed.to));
        const auto found =
            std::find_if(first, last, [&](const auto& entry) { return isSought(*entry.second); });
        if (found == last)
            return nullptr;
        Baseline* const stored = found->second;
        m_sides.erase(found);
        return stored;
    }

private:
    std::multimap<std::pair<std::string, std::string>, Baseline*> m_sides;
};

} // namespace

void TakeImportedBaselines(Project& project, std::span<const Baseline> imported)
{
    auto& baselines = project.baselines;
    std::set<std::string> ids;
    for (const Baseline& baseline : baselines)
        ids.insert(baseline.id);
    baselines.reserve(baselines.size() + imported.size()); // the pointers to them stay good
    StoredBaselines stored(baselines);

    std::vector<const Baseline*> others;
    std::set<std::string> surveys; // the files that the known ones came from
    for (const Baseline& listed : imported) {
        Baseline* const known =
            stored.Take(listed, [&](const auto& own) { return IsSameObservation(own, listed); });
        if (!known) {
            others.push_back(&listed);
        } else if (!FindBaselineTask(project, known->id)) {
            surveys.insert(FileOf(*known));
            known->source = listed.source; // where the survey's next correction looks for it
            known->sourceLine = listed.sourceLine;
        }
    }
    Require(!others.empty(),
            "文件里的基线都已在工程中，时段和向量都相同。请检查是否重复选择了同一成果");

    for (const Baseline* listed : others) {
        Baseline* const replaced = stored.Take(*listed, [&](const Baseline& own) {
            return IsSameSession(own, *listed, surveys) && !FindBaselineTask(project, own.id);
        });
        Baseline& taken = replaced ? *replaced : baselines.emplace_back();
        const std::string id = replaced ? replaced->id : FreeId(listed->id, ids);
        const bool enabled = replaced ? replaced->enabled : listed->enabled;
        taken = *listed;
        taken.id = id;
        taken.enabled = enabled;
        ids.insert(id);
    }
}

} // namespace JqAlgorithm::Gnss
