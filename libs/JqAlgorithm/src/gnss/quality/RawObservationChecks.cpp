#include "gnss/quality/RawObservationChecks.h"

#include "ErrorText.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/Matrix3.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/quality/IndependentCycles.h"
#include "gnss/quality/ObservationSessions.h"
#include "gnss/quality/QualityChecks.h"
#include "gnss/quality/RawCheckLimits.h"

#include <algorithm>
#include <bit>
#include <map>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr std::size_t MaxLoops = 20000;

// Every standard that limits the sides of a loop allows the first number and forbids the second.
constexpr std::size_t AlwaysAllowedSides = 5;
constexpr std::size_t NeverAllowedSides = 12;

constexpr int AnySession = -2;

/// Everything that the raw checks read of the baselines; covariances and baselines that are
/// switched off play no part.
std::string BaselineSignature(const NetworkInput& input, const CancelCallback& cancel)
{
    std::string signature;
    const auto addText = [&](const std::string& text) {
        signature.append(std::to_string(text.size())).append(":").append(text);
    };
    for (const Baseline* baseline : input.baselines) {
        StopIfCanceled(cancel);
        if (!baseline->enabled)
            continue;
        addText(baseline->id);
        addText(baseline->from);
        addText(baseline->to);
        const auto bytes = std::bit_cast<std::array<char, sizeof(Triple)>>(baseline->delta);
        signature.append(bytes.data(), bytes.size());
        addText(baseline->observationStart);
        addText(baseline->observationEnd);
    }
    return signature;
}

/// Finds and measures the repeats and loops of one network.
class RawCheckFinder {
public:
    RawCheckFinder(const NetworkInput& input, const CancelCallback& cancel)
        : m_network(input.baselines, cancel),
          m_sessions(DetectObservationSessions(m_network, cancel)),
          m_rules(ChosenQualityRules(input)), m_cancel(cancel)
    {
        for (int k = 0; k < int(m_network.ends.size()); ++k) {
            StopIfCanceled(cancel);
            m_sides[std::minmax(m_network.ends[k][0], m_network.ends[k][1])].push_back(k);
        }
        m_sidesOfPoint.resize(m_network.points.size());
        m_neighbours.resize(m_network.points.size());
        for (auto& [ends, members] : m_sides) {
            m_sidesOfPoint[ends.first].emplace_back(ends.second, &members);
            m_neighbours[ends.first].push_back(ends.second);
            m_neighbours[ends.second].push_back(ends.first);
        }
    }

    QualityCheckSet Find()
    {
        QualityCheckSet set;
        set.baselinesWithInterval = m_sessions.withInterval;
        set.baselinesWithoutInterval = m_sessions.withoutInterval;
        set.sessionCount = int(m_sessions.sessions.size());
        for (const auto& [ends, members] : m_sides) {
            StopIfCanceled(m_cancel);
            if (members.size() > 1)
                AddRepeat(m_network.points[ends.first], m_network.points[ends.second], members,
                          set);
        }
        // By name from here on: the loops take the first baseline of each side, then the others.
        for (auto& [ends, members] : m_sides)
            std::ranges::sort(members, {}, [&](int k) { return m_network.baselines[k]->id; });
        AddLoops(set);
        if (!set.allLoopsListed)
            AddIndependentLoops(set);
        return set;
    }

private:
    /// Holds -1 when one of the baselines has no observation period.
    std::set<int> SessionsOf(const std::vector<int>& baselines) const
    {
        std::set<int> sessions;
        for (const int k : baselines)
            sessions.insert(m_sessions.sessionOfBaseline[k]);
        return sessions;
    }

    QualityCheckItem ItemOf(const std::vector<int>& baselines) const
    {
        QualityCheckItem item;
        item.count = int(baselines.size());
        for (const int k : baselines) {
            item.baselineIds.push_back(m_network.baselines[k]->id);
            item.meanLengthM += Length(m_network.baselines[k]->delta);
        }
        item.meanLengthM /= item.count;
        return item;
    }

    void AddRepeat(const std::string& first, const std::string& second,
                   const std::vector<int>& members, QualityCheckSet& set) const
    {
        const std::set<int> sessions = SessionsOf(members);
        const bool allTimed = !sessions.contains(-1);
        if (allTimed && sessions.size() == 1)
            return;
        std::array<std::vector<double>, 4> values; // X, Y, Z and length
        for (const int k : members) {
            const Triple delta = OrientBaseline(*m_network.baselines[k], first, second);
            for (int c = 0; c < 4; ++c)
                values[c].push_back(c < 3 ? delta[c] : Length(delta));
        }
        const auto range = [&](int c) {
            const auto [low, high] = std::minmax_element(values[c].begin(), values[c].end());
            return *high - *low;
        };
        QualityCheckItem item = ItemOf(members);
        item.name = first + "—" + second;
        SetComponents(item, {range(0), range(1), range(2)});
        item.totalMm = 1000 * range(3);
        item.evidenceComplete = allTimed;
        const std::string count = std::to_string(item.count);
        item.message =
            allTimed ? "不同时段 " + FormatSessionList(sessions) + "，共 " + count + " 次观测"
                     : "同名无向基线出现 " + count + " 次，但缺少完整时段证据，仅作候选复测边";
        AppendCheckItem(set, std::move(item));
    }

    const std::vector<int>& Side(int first, int second) const
    {
        const auto [smaller, larger] = std::minmax(first, second);
        return *std::ranges::lower_bound(m_sidesOfPoint[smaller], larger, {}, &SideEnd::first)
                    ->second;
    }

    /// The baselines on the side that leaves the cycle's k-th point.
    const std::vector<int>& SideAfter(const Cycle& cycle, std::size_t k) const
    {
        return Side(cycle[k], cycle[(k + 1) % cycle.size()]);
    }

    /// The points as a line meets them that sweeps over the network.
    std::vector<int> SweepOrder() const
    {
        std::vector<Triple> positions(m_network.points.size());
        std::vector<bool> reached(positions.size());
        std::vector<int> queue;
        for (int first = 0; first < int(positions.size()); ++first) {
            if (reached[first])
                continue;
            reached[first] = true;
            queue.push_back(first);
            for (std::size_t next = queue.size() - 1; next < queue.size(); ++next) {
                StopIfCanceled(m_cancel);
                const int point = queue[next];
                for (const int other : m_neighbours[point]) {
                    if (reached[other])
                        continue;
                    reached[other] = true;
                    queue.push_back(other);
                    positions[other] =
                        positions[point] +
                        OrientBaseline(*m_network.baselines[Side(point, other).front()],
                                       m_network.points[point], m_network.points[other]);
                }
            }
        }
        const auto along = [&](int axis) {
            return [&positions, axis](int point) { return positions[point][axis]; };
        };
        const auto extent = [&](int axis) {
            const auto [low, high] = std::ranges::minmax(queue, {}, along(axis));
            return positions[high][axis] - positions[low][axis];
        };
        const int axis = std::ranges::max({0, 1, 2}, {}, extent);
        std::ranges::sort(queue, {}, along(axis));
        return queue;
    }

    void AddLoops(QualityCheckSet& set)
    {
        const auto loopsOf = [&](const Cycle& cycle) {
            double loops = 1;
            for (std::size_t k = 0; k < cycle.size(); ++k)
                loops *= double(SideAfter(cycle, k).size());
            return loops;
        };
        const auto found = FindChordlessCycles(m_neighbours, loopsOf, MaxLoops, m_cancel);
        set.allLoopsListed = found.complete;
        for (const Cycle& cycle : found.cycles)
            AddCombinations(cycle, set);
    }

    /// One loop for each choice of a baseline on every side; the last side changes fastest.
    void AddCombinations(const Cycle& cycle, QualityCheckSet& set)
    {
        for (std::size_t number = 0; m_listedLoops.size() < MaxLoops; ++number) {
            StopIfCanceled(m_cancel);
            std::vector<int> baselines(cycle.size());
            std::size_t rest = number;
            for (std::size_t k = cycle.size(); k-- > 0;) {
                const std::vector<int>& side = SideAfter(cycle, k);
                baselines[k] = side[rest % side.size()];
                rest /= side.size();
            }
            if (rest > 0)
                return;
            set.items.push_back(EvaluateLoop(cycle, baselines));
            m_listedLoops.insert(std::move(baselines));
        }
    }

    /// These decide whether the network is sound, so none may be left out: one through every side
    /// that a tree doesn't need, and one more for each repeated baseline.
    void AddIndependentLoops(QualityCheckSet& set)
    {
        std::set<const std::vector<int>*> checkedSides;
        for (const Cycle& cycle : FindIndependentCycles(m_neighbours, SweepOrder(), m_cancel)) {
            std::vector<int> baselines(cycle.size());
            for (std::size_t k = 0; k < cycle.size(); ++k)
                baselines[k] = SideAfter(cycle, k).front();
            AddIfNew(cycle, baselines, set);
            for (std::size_t k = 0; k < cycle.size(); ++k) {
                const std::vector<int>& side = SideAfter(cycle, k);
                if (!checkedSides.insert(&side).second)
                    continue;
                std::vector<int> others = baselines;
                for (std::size_t repeat = 1; repeat < side.size(); ++repeat) {
                    others[k] = side[repeat];
                    AddIfNew(cycle, others, set);
                }
            }
        }
    }

    /// Of many thousands, those that pass are only counted.
    void AddIfNew(const Cycle& cycle, const std::vector<int>& baselines, QualityCheckSet& set)
    {
        StopIfCanceled(m_cancel);
        if (m_listedLoops.contains(baselines))
            return;
        QualityCheckItem item = EvaluateLoop(cycle, baselines);
        JudgeRawCheck(m_rules, item);
        if (m_listedLoops.size() >= 2 * MaxLoops && !IsExceeded(StatusOf(item))) {
            ++set.unlistedLoops;
            return;
        }
        set.items.push_back(std::move(item));
        m_listedLoops.insert(baselines);
    }

    /// The sides of the shortest loop through one side that returns by baselines of other sessions
    /// than this one, so 2 where the side was observed again. AnySession lets all others take part.
    int ShortestLoop(int from, int to, int session)
    {
        int& shortest = m_shortestLoops[{&Side(from, to), session}];
        if (shortest > 0)
            return shortest;
        const auto canReturn = [&](int a, int b) {
            if (session == AnySession)
                return a != from || b != to;
            return std::ranges::any_of(Side(a, b), [&](int baseline) {
                const int other = m_sessions.sessionOfBaseline[baseline];
                return other >= 0 && other != session;
            });
        };
        shortest = int(
            ShortestCycleThrough(m_neighbours, from, to, canReturn, NeverAllowedSides, m_cancel));
        return shortest;
    }

    void CountSidesNeeded(const Cycle& cycle, const std::vector<int>& baselines,
                          QualityCheckItem& item)
    {
        if (cycle.size() <= AlwaysAllowedSides) {
            item.sidesNeeded = item.sidesToCheck = item.count;
            return;
        }
        for (std::size_t k = 0; k < cycle.size(); ++k) {
            const int from = cycle[k], to = cycle[(k + 1) % cycle.size()];
            const int session = m_sessions.sessionOfBaseline[baselines[k]];
            item.sidesNeeded = std::max(item.sidesNeeded, ShortestLoop(from, to, AnySession));
            item.sidesToCheck = std::max(item.sidesToCheck, ShortestLoop(from, to, session));
        }
    }

    QualityCheckItem EvaluateLoop(const Cycle& cycle, const std::vector<int>& baselines)
    {
        QualityCheckItem item = ItemOf(baselines);
        Triple closure{};
        std::string chosen;
        std::string_view start;
        std::string_view end = m_network.baselines[baselines.front()]->observationEnd;
        for (std::size_t k = 0; k < cycle.size(); ++k) {
            const Baseline& baseline = *m_network.baselines[baselines[k]];
            const std::string& point = m_network.points[cycle[k]];
            closure = closure + OrientBaseline(baseline, point,
                                               m_network.points[cycle[(k + 1) % cycle.size()]]);
            item.name.append(k > 0 ? "—" : "").append(point);
            start = std::max<std::string_view>(start, baseline.observationStart);
            end = std::min<std::string_view>(end, baseline.observationEnd);
            if (SideAfter(cycle, k).front() != baselines[k])
                chosen.append(chosen.empty() ? "（" : "、").append(baseline.id);
        }
        if (!chosen.empty()) // the same ring stands there with the first baselines
            item.name.append(chosen).append("）");
        SetComponents(item, closure);

        const std::set<int> sessions = SessionsOf(baselines);
        item.evidenceComplete = !sessions.contains(-1);
        if (!item.evidenceComplete) {
            item.kind = QualityCheckKind::UndeterminedLoop;
            item.message = "组成基线缺少观测区间，不能判定同步或异步";
        } else if (start < end) {
            item.kind = QualityCheckKind::SynchronousLoop;
            item.message = "共同观测时间区间 " + std::string(start) + " 至 " + std::string(end);
        } else {
            item.kind = QualityCheckKind::AsynchronousLoop;
            item.message = "组成观测无共同时间区间；时段 " + FormatSessionList(sessions);
            CountSidesNeeded(cycle, baselines, item);
        }
        return item;
    }

    const ObservedNetwork m_network;
    const ObservationSessions m_sessions;
    const QualityRules m_rules;
    const CancelCallback& m_cancel;
    std::map<std::pair<int, int>, std::vector<int>> m_sides; // smaller point first
    // The same by the smaller point, ascending: the search for loops asks millions of times.
    using SideEnd = std::pair<int, const std::vector<int>*>;
    std::vector<std::vector<SideEnd>> m_sidesOfPoint;
    std::vector<std::vector<int>> m_neighbours;                             // ascending
    std::map<std::pair<const std::vector<int>*, int>, int> m_shortestLoops; // by side and session
    std::set<std::vector<int>> m_listedLoops;                               // by their baselines
};

} // namespace

std::shared_ptr<const ObservationQuality>
CheckRawObservations(const NetworkInput& input,
                     const std::shared_ptr<const ObservationQuality>& previous,
                     const CancelCallback& cancel)
{
    auto quality = std::make_shared<ObservationQuality>();
    quality->signature = BaselineSignature(input, cancel);
    quality->standardCode = input.qualityStandard;
    const bool isSame = previous && previous->signature == quality->signature;
    if (isSame && previous->standardCode == input.qualityStandard &&
        previous->checks.gradeCode == input.qualityGrade)
        return previous;
    if (isSame && previous->checks.unlistedLoops == 0) {
        quality->checks = EvaluateRawChecks(input, previous->checks, cancel);
    } else {
        RequireNoError(ValidateObservationInput(input, cancel));
        StopIfCanceled(cancel);
        quality->checks = RunRawChecks(input, cancel);
    }
    return quality;
}

QualityCheckSet RunRawChecks(const NetworkInput& input, const CancelCallback& cancel)
{
    QualityCheckSet found = RawCheckFinder(input, cancel).Find();
    return EvaluateRawChecks(input, std::move(found), cancel);
}

Triple OrientBaseline(const Baseline& baseline, const std::string& first, const std::string& second)
{
    if (baseline.from == first && baseline.to == second)
        return baseline.delta;
    if (baseline.from == second && baseline.to == first)
        return -1.0 * baseline.delta;
    ThrowRuntimeError("环路径与基线端点不一致：" + baseline.id);
}

} // namespace JqAlgorithm::Gnss
