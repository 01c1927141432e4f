#include "gnss/quality/ObservationSessions.h"

#include <algorithm>
#include <map>
#include <span>
#include <tuple>

namespace JqAlgorithm::Gnss {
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

ObservationSessions DetectObservationSessions(const ObservedNetwork& network)
{
    const auto& baselines = network.baselines;
    const auto period = [&](int k) {
        return std::tie(baselines[k]->observationStart, baselines[k]->observationEnd);
    };
    std::vector<int> timed;
    for (int k = 0; k < int(baselines.size()); ++k) {
        if (!baselines[k]->observationStart.empty() && !baselines[k]->observationEnd.empty())
            timed.push_back(k);
    }
    std::stable_sort(timed.begin(), timed.end(),
                     [&](int a, int b) { return period(a) < period(b); });

    ObservationSessions found;
    found.sessionOfBaseline.assign(baselines.size(), -1);
    found.withInterval = int(timed.size());
    found.withoutInterval = int(baselines.size() - timed.size());
    for (auto first = timed.begin(); first != timed.end();) {
        std::string_view end = baselines[*first]->observationEnd;
        auto next = first + 1;
        for (; next != timed.end() && baselines[*next]->observationStart < end; ++next)
            end = std::max<std::string_view>(end, baselines[*next]->observationEnd);
        AddSessions(network, {first, next}, found);
        first = next;
    }
    return found;
}

std::string FormatSessionList(const std::set<int>& sessions)
{
    std::string text;
    for (const int session : sessions)
        text.append(text.empty() ? "S" : ",S").append(std::to_string(session + 1));
    return text;
}

} // namespace JqAlgorithm::Gnss
