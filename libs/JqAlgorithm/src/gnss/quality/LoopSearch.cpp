#include "gnss/quality/LoopSearch.h"

#include "gnss/AdjustmentProgress.h"

#include <algorithm>
#include <span>

namespace JqAlgorithm::Gnss {
namespace {

constexpr int MaxSteps = 2000000; // neighbours examined
constexpr std::size_t AnyLength = 0;

/// Depth first along chordless paths, with its own stack: a path can hold thousands of points.
class CycleSearch {
public:
    CycleSearch(const std::vector<std::vector<int>>& neighbours,
                const std::function<double(const Cycle&)>& loopsOf, std::size_t maxLoops,
                const CancelCallback& cancel)
        : m_neighbours(neighbours), m_loopsOf(loopsOf), m_cancel(cancel),
          m_loopsLeft(double(maxLoops)), m_points(neighbours.size())
    {
    }

    /// Adds the cycles of this many points, or of AnyLength.
    void Run(std::size_t length)
    {
        m_longerPossible = false;
        for (int start = 0; start < int(m_neighbours.size()) && !m_capped; ++start)
            SearchFrom(start, length);
    }

    bool IsCapped() const { return m_capped; }
    bool IsLongerPossible() const { return m_longerPossible; }
    std::vector<Cycle> TakeCycles() { return std::move(m_cycles); }

private:
    struct PointState {
        bool onPath = false;
        bool besideStart = false;
        int pathNeighbours = 0; // the start not counted
        int reachedInTest = 0;
    };

    /// A cycle is found from its smallest point, so smaller ones are out of play.
    std::span<const int> Candidates(int point) const
    {
        const auto& all = m_neighbours[point];
        return {std::upper_bound(all.begin(), all.end(), m_start), all.end()};
    }

    bool Step()
    {
        if (++m_steps % 16384 == 0)
            StopIfCanceled(m_cancel);
        m_capped = m_capped || m_steps > MaxSteps;
        return !m_capped;
    }

    void Mark(int point, bool onPath)
    {
        m_points[point].onPath = onPath;
        for (const int other : Candidates(point)) {
            if (point == m_start)
                m_points[other].besideStart = onPath;
            else
                m_points[other].pathNeighbours += onPath ? 1 : -1;
        }
    }

    void Push(int point)
    {
        Mark(point, true);
        m_path.push_back(point);
        m_untried.push_back(Candidates(point));
    }

    void Pop()
    {
        Mark(m_path.back(), false);
        m_path.pop_back();
        m_untried.pop_back();
    }

    void SearchFrom(int start, std::size_t length)
    {
        m_start = start;
        Push(start);
        while (!m_path.empty()) {
            auto& untried = m_untried.back();
            if (untried.empty() || !Step()) {
                Pop();
                continue;
            }
            const int next = untried.front();
            untried = untried.subspan(1);
            Try(next, length);
        }
    }

    void Try(int next, std::size_t length)
    {
        const PointState& state = m_points[next];
        if (state.onPath || state.pathNeighbours > 1)
            return;
        const std::size_t size = m_path.size() + 1;
        if (size > 2 && state.besideStart) {
            if (m_path[1] < next && (length == AnyLength || size == length))
                Record(next);
        } else if (length == AnyLength) {
            if (CanCloseLoop(next))
                Push(next);
        } else if (size >= length) {
            m_longerPossible = true;
        } else if (size > 2 || !m_untried.back().empty()) {
            // A cycle returns through a larger neighbour of the start than it left by.
            Push(next);
        }
    }

    void Record(int last)
    {
        Cycle& cycle = m_cycles.emplace_back(m_path);
        cycle.push_back(last);
        m_loopsLeft -= m_loopsOf(cycle);
        m_capped = m_loopsLeft < 0;
    }

    /// Whether the path, continued by `next`, can still return to the start without a chord.
    bool CanCloseLoop(int next)
    {
        const int second = m_path.size() > 1 ? m_path[1] : next;
        m_points[next].reachedInTest = ++m_test;
        m_queue.assign(1, next);
        for (std::size_t head = 0; head < m_queue.size(); ++head) {
            for (const int other : m_neighbours[m_queue[head]]) {
                if (!Step())
                    return false;
                PointState& state = m_points[other];
                if (other <= m_start || state.onPath || state.pathNeighbours > 0 ||
                    state.reachedInTest == m_test)
                    continue;
                if (!state.besideStart) {
                    state.reachedInTest = m_test;
                    m_queue.push_back(other);
                } else if (other > second) {
                    return true;
                }
            }
        }
        return false;
    }

    const std::vector<std::vector<int>>& m_neighbours;
    const std::function<double(const Cycle&)>& m_loopsOf;
    const CancelCallback& m_cancel;
    double m_loopsLeft;
    std::vector<PointState> m_points;
    std::vector<Cycle> m_cycles;
    std::vector<int> m_path;
    std::vector<std::span<const int>> m_untried; // for each point of the path
    std::vector<int> m_queue;
    int m_start = 0;
    int m_steps = 0;
    int m_test = 0;
    bool m_capped = false;
    bool m_longerPossible = false;
};

} // namespace

CycleSearchResult FindChordlessCycles(const std::vector<std::vector<int>>& neighbours,
                                      const std::function<double(const Cycle&)>& loopsOf,
                                      std::size_t maxLoops, const CancelCallback& cancel)
{
    CycleSearch whole(neighbours, loopsOf, maxLoops, cancel);
    whole.Run(AnyLength);
    if (!whole.IsCapped())
        return {whole.TakeCycles(), true};

    // That search spent its caps on long loops through the first points and met hardly a triangle.
    CycleSearch shortestFirst(neighbours, loopsOf, maxLoops, cancel);
    std::size_t length = 3;
    do {
        shortestFirst.Run(length++);
    } while (!shortestFirst.IsCapped() && shortestFirst.IsLongerPossible());
    return {shortestFirst.TakeCycles(), false};
}

} // namespace JqAlgorithm::Gnss
