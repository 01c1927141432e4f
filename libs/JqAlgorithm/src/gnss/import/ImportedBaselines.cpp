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

/// A text that the file itself has for the baseline stands before its path.
std::string FileOf(const Baseline& baseline)
{
    static constexpr std::string_view separator = "；";
    const std::size_t end = baseline.source.rfind(separator);
    return end == std::string::npos ? baseline.source
                                    : baseline.source.substr(end + separator.size());
}

/// Numbers the surveys of older projects, which tell them apart only by their files. Returns the
/// last number.
int NumberSurveys(Project& project)
{
    int last = 0;
    for (const Baseline& baseline : project.importedBaselines)
        last = std::max(last, baseline.survey);
    std::map<std::string, int> numbers;
    for (Baseline& baseline : project.importedBaselines) {
        if (baseline.survey > 0)
            continue;
        const auto [entry, isNew] = numbers.try_emplace(FileOf(baseline), last + 1);
        last += isNew;
        baseline.survey = entry->second;
    }
    return last;
}

/// Whether they come from one session, in which nobody observes a side twice. Where the times
/// aren't known, they do when the stored one is from one of the `surveys` that the file holds once
/// more.
bool IsSameSession(const Baseline& stored, const Baseline& listed, const std::set<int>& surveys)
{
    if (stored.observationStart.empty() || listed.observationStart.empty())
        return surveys.contains(stored.survey);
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

/// The network's baselines by their ends. Each stands for one of the file at most.
class StoredBaselines {
public:
    explicit StoredBaselines(Project& project)
    {
        const auto add = [this](Baseline& baseline) {
            m_sides.emplace(std::minmax(baseline.from, baseline.to), &baseline);
        };
        std::ranges::for_each(project.importedBaselines, add);
        for (BaselineTask& task : project.tasks) {
            if (IsInNetwork(task))
                add(task.result);
        }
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
    int survey = NumberSurveys(project) + 1; // of what is new
    auto& baselines = project.importedBaselines;
    std::set<std::string> ids;
    for (const Baseline& baseline : baselines)
        ids.insert(baseline.id);
    for (const BaselineTask& task : project.tasks)
        ids.insert(task.id);
    baselines.reserve(baselines.size() + imported.size()); // the pointers to them stay good
    StoredBaselines stored(project);

    std::vector<const Baseline*> others;
    std::set<int> surveys; // of the known ones
    for (const Baseline& listed : imported) {
        Baseline* const known =
            stored.Take(listed, [&](const auto& own) { return IsSameObservation(own, listed); });
        if (!known)
            others.push_back(&listed);
        else if (known->survey > 0)
            surveys.insert(known->survey);
    }
    Require(!others.empty(),
            "文件里的基线都已在工程中，时段和向量都相同。请检查是否重复选择了同一成果");

    if (!surveys.empty())
        survey = *surveys.rbegin();
    for (const Baseline* listed : others) {
        Baseline* const replaced = stored.Take(*listed, [&](const Baseline& own) {
            return own.survey > 0 && IsSameSession(own, *listed, surveys);
        });
        Baseline& taken = replaced ? *replaced : baselines.emplace_back();
        const std::string id = replaced ? replaced->id : FreeId(listed->id, ids);
        const bool enabled = replaced ? replaced->enabled : listed->enabled;
        const int itsSurvey = replaced ? replaced->survey : survey;
        taken = *listed;
        taken.survey = itsSurvey;
        taken.id = id;
        taken.enabled = enabled;
        ids.insert(id);
    }
}

} // namespace JqAlgorithm::Gnss
