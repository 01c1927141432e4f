#include "gnss/quality/IndependentCycles.h"

#include "gnss/AdjustmentProgress.h"

#include <algorithm>
#include <limits>

namespace JqAlgorithm::Gnss {
namespace {

/// Breadth first, again and again over one graph, each time only as far as it takes.
class NearestPointSearch {
public:
    NearestPointSearch(const std::vector<std::vector<int>>& neighbours,
                       const CancelCallback& cancel)
        : m_neighbours(neighbours), m_cancel(cancel), m_reached(neighbours.size())
    {
    }

    /// The points from `start` to the nearest wanted one, both included; empty when none can be
    /// reached over so many sides. `canStep` says which sides may be used.
    template <class IsWanted, class CanStep>
    std::vector<int> Path(int start, IsWanted isWanted, CanStep canStep,
                          std::size_t maxSides = std::numeric_limits<std::size_t>::max())
    {
        ++m_search;
        m_queue.assign(1, {start, -1, 0});
        m_reached[start] = m_search;
        for (std::size_t next = 0; next < m_queue.size(); ++next) {
            const int point = m_queue[next].point;
            const std::size_t sides = m_queue[next].sides + 1;
            if (sides > maxSides)
                break;
            for (const int other : m_neighbours[point]) {
                if (++m_steps % 16384 == 0)
                    StopIfCanceled(m_cancel);
                if (m_reached[other] == m_search || !canStep(point, other))
                    continue;
                m_reached[other] = m_search;
                m_queue.push_back({other, int(next), sides});
                if (isWanted(other))
                    return PathTo(int(m_queue.size()) - 1);
            }
        }
        return {};
    }

private:
    struct Step {
        int point;
        int previous; // in the queue
        std::size_t sides;
    };

    std::vector<int> PathTo(int step) const
    {
        std::vector<int> path;
        for (; step >= 0; step = m_queue[step].previous)
            path.push_back(m_queue[step].point);
        std::reverse(path.begin(), path.end());
        return path;
    }

    const std::vector<std::vector<int>>& m_neighbours;
    const CancelCallback& m_cancel;
    std::vector<unsigned> m_reached; // by the search with this number
    std::vector<Step> m_queue;
    unsigned m_search = 0;
    unsigned m_steps = 0;
};

/// Smallest point first, going towards its smaller neighbour.
Cycle Normalized(Cycle cycle)
{
    std::rotate(cycle.begin(), std::min_element(cycle.begin(), cycle.end()), cycle.end());
    if (cycle[1] > cycle.back())
        std::reverse(cycle.begin() + 1, cycle.end());
    return cycle;
}

} // namespace

std::vector<Cycle> FindIndependentCycles(const std::vector<std::vector<int>>& neighbours,
                                         std::span<const int> order, const CancelCallback& cancel)
{
    // Side by side the network grows. A side between points that already hang together closes one
    // cycle, in which no earlier one has a part: the shortest that there is.
    enum class Side : char { None, Known, Open };
    std::vector<Side> sideOfNewest(neighbours.size(), Side::None);
    std::vector<bool> isKnown(neighbours.size());
    NearestPointSearch search(neighbours, cancel);
    std::vector<Cycle> cycles;
    for (const int newest : order) {
        std::vector<int> open;
        for (const int other : neighbours[newest]) {
            if (isKnown[other]) {
                open.push_back(other);
                sideOfNewest[other] = Side::Open;
            }
        }
        std::vector<int> known;
        for (auto next = open.begin(); next != open.end();) {
            // The nearest open side closes the shortest cycle; without any, a tree gains a branch.
            auto cycle = search.Path(
                newest, [&](int point) { return sideOfNewest[point] == Side::Open; },
                [&](int from, int to) {
                    return from == newest ? sideOfNewest[to] == Side::Known : isKnown[to];
                });
            const int joined = cycle.empty() ? *next : cycle.back();
            if (!cycle.empty())
                cycles.push_back(Normalized(std::move(cycle)));
            sideOfNewest[joined] = Side::Known;
            next = std::find_if(next, open.end(),
                                [&](int point) { return sideOfNewest[point] == Side::Open; });
        }
        for (const int other : open)
            sideOfNewest[other] = Side::None;
        isKnown[newest] = true;
    }
    return cycles;
}

std::size_t ShortestCycleThrough(const std::vector<std::vector<int>>& neighbours, int from, int to,
                                 const std::function<bool(int, int)>& canReturn, std::size_t limit,
                                 const CancelCallback& cancel)
{
    const auto path = NearestPointSearch(neighbours, cancel)
                          .Path(
                              from, [&](int point) { return point == to; }, canReturn, limit - 1);
    return path.empty() ? limit + 1 : path.size();
}

} // namespace JqAlgorithm::Gnss
