#include "gnss/quality/ObservationSessions.h"

#include "gnss/AdjustmentProgress.h"

#include <algorithm>
#include <map>
#include <span>
#include <tuple>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::Baseline;

namespace {

/// Union-find by rank that costs nothing for points which it never sees.
class PointGroups {
public:
    int Root(int point) const
    {
        for (auto up = m_parent.find(point); up != m_parent.end(); up = m_parent.find(point))
            point = up->second;
        return point;
    }

    void Join(int first, int second)
    {
        int kept = Root(first);
        int joined = Root(second);
        if (kept == joined)
            return;
        if (m_rank[kept] < m_rank[joined])
            std::swap(kept, joined);
        m_parent[joined] = kept;
        if (m_rank[kept] == m_rank[joined])
            ++m_rank[kept];
    }

private:
    std::unordered_map<int, int> m_parent;
    std::unordered_map<int, int> m_rank;
};

/// The baselines that have an observation period, by its start and end.
std::vector<int> TimedBaselines(const ObservedNetwork& network)
{
    const auto& baselines = network.baselines;
    std::vector<int> timed;
    for (int k = 0; k < int(baselines.size()); ++k) {
        if (!baselines[k]->observationStart.empty() && !baselines[k]->observationEnd.empty())
            timed.push_back(k);
    }
    std::ranges::stable_sort(timed, {}, [&](int k) {
        return std::tie(baselines[k]->observationStart, baselines[k]->observationEnd);
    });
    return timed;
}

/// Crews that work at the same time but share no point observe separate sessions.
void AddSessions(const ObservedNetwork& network, std::span<const int> overlapping,
                 ObservationSessions& found)
{
    PointGroups groups;
    for (const int k : overlapping)
        groups.Join(network.ends[k][0], network.ends[k][1]);
    std::map<int, std::vector<int>> byRoot;
    for (const int k : overlapping)
        byRoot[groups.Root(network.ends[k][0])].push_back(k);

    for (const auto& [root, members] : byRoot) {
        const auto& first = *network.baselines[members.front()];
        ObservationSession session{int(found.sessions.size()), first.observationStart,
                                   first.observationEnd, members};
        for (const int k : members) {
            const auto& baseline = *network.baselines[k];
            session.commonStart = std::max(session.commonStart, baseline.observationStart);
            session.commonEnd = std::min(session.commonEnd, baseline.observationEnd);
            found.sessionOfBaseline[k] = session.index;
        }
        found.sessions.push_back(std::move(session));
    }
}

} // namespace

ObservationSessions DetectObservationSessions(const ObservedNetwork& network,
                                              const CancelCallback& cancel)
{
    const auto& baselines = network.baselines;
    const std::vector<int> timed = TimedBaselines(network);
    ObservationSessions found;
    found.sessionOfBaseline.assign(baselines.size(), -1);
    found.withInterval = int(timed.size());
    found.withoutInterval = int(baselines.size() - timed.size());
    for (auto first = timed.begin(); first != timed.end();) {
        StopIfCanceled(cancel);
        std::string_view end = baselines[*first]->observationEnd;
        auto next = first + 1;
        for (; next != timed.end() && baselines[*next]->observationStart < end; ++next)
            end = std::max<std::string_view>(end, baselines[*next]->observationEnd);
        AddSessions(network, {first, next}, found);
        first = next;
    }
    return found;
}

IndependentVectors CountIndependentVectors(const ObservedNetwork& network,
                                           const CancelCallback& cancel)
{
    // A receiver stays on its point as long as the periods of that point's baselines overlap. So
    // a second occupation on the same day counts, even while a base station observes throughout.
    struct Occupation {
        int receiver = -1;
        std::string_view end;
    };
    std::vector<Occupation> latest(network.points.size());
    IndependentVectors result;
    result.receivers.resize(network.baselines.size());
    PointGroups simultaneous; // of receivers
    for (const int k : TimedBaselines(network)) {
        StopIfCanceled(cancel);
        const Baseline& baseline = *network.baselines[k];
        for (const int point : network.ends[k]) {
            Occupation& occupation = latest[point];
            if (occupation.receiver < 0 || baseline.observationStart >= occupation.end)
                occupation = {result.receiverCount++, baseline.observationEnd};
            occupation.end = std::max<std::string_view>(occupation.end, baseline.observationEnd);
        }
        const auto [from, to] = network.ends[k];
        result.receivers[k] = {latest[from].receiver, latest[to].receiver};
        simultaneous.Join(latest[from].receiver, latest[to].receiver);
    }

    struct Group {
        int receivers = 0;
        int vectors = 0;
    };
    std::vector<Group> groups(result.receiverCount); // by their representative
    for (int receiver = 0; receiver < result.receiverCount; ++receiver)
        ++groups[simultaneous.Root(receiver)].receivers;
    for (ReceiverPair& pair : result.receivers) {
        if (pair.from < 0)
            continue;
        pair.representative = simultaneous.Root(pair.from);
        ++groups[pair.representative].vectors;
    }
    StopIfCanceled(cancel);

    for (const Group& group : groups)
        result.count += std::max(group.receivers - 1, 0);
    for (const ReceiverPair& pair : result.receivers) {
        const bool isTimed = pair.representative >= 0;
        const Group group = isTimed ? groups[pair.representative] : Group{2, 1};
        result.count += !isTimed;
        result.covarianceFactors.push_back(double(group.vectors) / (group.receivers - 1));
    }
    return result;
}

std::string FormatSessionList(const std::set<int>& sessions)
{
    std::string text;
    for (const int session : sessions)
        text.append(text.empty() ? "S" : ",S").append(std::to_string(session + 1));
    return text;
}

} // namespace JqAlgorithm::Gnss
