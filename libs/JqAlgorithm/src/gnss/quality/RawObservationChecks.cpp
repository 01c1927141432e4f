#include "gnss/quality/RawObservationChecks.h"

#include "ErrorText.h"
#include "gnss/Matrix3.h"
#include "gnss/adjustment/AdjustmentInput.h"
#include "gnss/adjustment/AdjustmentProgress.h"
#include "gnss/quality/LoopSearch.h"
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

/// Everything that the raw checks read of the baselines; covariances play no part.
std::string BaselineSignature(const Project& project)
{
    std::string signature;
    const auto addText = [&](const std::string& text) {
        signature.append(std::to_string(text.size())).append(":").append(text);
    };
    for (const Baseline& baseline : project.baselines) {
        addText(baseline.id);
        signature += baseline.enabled ? '1' : '0';
        addText(baseline.from);
        addText(baseline.to);
        const auto bytes = std::bit_cast<std::array<char, sizeof(Triple)>>(baseline.delta);
        signature.append(bytes.data(), bytes.size());
        addText(baseline.observationStart);
        addText(baseline.observationEnd);
    }
    return signature;
}

/// Finds and measures the repeats and loops of one network.
class RawCheckFinder {
public:
    RawCheckFinder(const Project& project, const CancelCallback& cancel)
        : m_network(project), m_sessions(DetectObservationSessions(m_network)), m_cancel(cancel)
    {
        for (int k = 0; k < int(m_network.ends.size()); ++k) {
            StopIfCanceled(cancel);
            m_sides[std::minmax(m_network.ends[k][0], m_network.ends[k][1])].push_back(k);
        }
        m_sidesOfPoint.resize(m_network.points.size());
        for (const auto& [ends, members] : m_sides)
            m_sidesOfPoint[ends.first].emplace_back(ends.second, &members);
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
        AddLoops(set);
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

    /// The baselines on the side that leaves the cycle's k-th point.
    const std::vector<int>& Side(const Cycle& cycle, std::size_t k) const
    {
        const auto [smaller, larger] = std::minmax(cycle[k], cycle[(k + 1) % cycle.size()]);
        return *std::ranges::lower_bound(m_sidesOfPoint[smaller], larger, {}, &SideEnd::first)
                    ->second;
    }

    void AddLoops(QualityCheckSet& set)
    {
        std::vector<std::vector<int>> neighbours(m_network.points.size());
        for (auto& [ends, members] : m_sides) {
            neighbours[ends.first].push_back(ends.second);
            neighbours[ends.second].push_back(ends.first);
            std::sort(members.begin(), members.end(), [&](int a, int b) {
                return m_network.baselines[a]->id < m_network.baselines[b]->id;
            });
        }
        const auto loopsOf = [&](const Cycle& cycle) {
            double loops = 1;
            for (std::size_t k = 0; k < cycle.size(); ++k)
                loops *= double(Side(cycle, k).size());
            return loops;
        };
        const std::size_t maxLoops = std::min(MaxLoops, MaxCheckItems - set.items.size());
        const std::size_t maxItems = set.items.size() + maxLoops;
        const auto found = FindChordlessCycles(neighbours, loopsOf, maxLoops, m_cancel);
        set.complete = set.complete && found.complete;
        for (const Cycle& cycle : found.cycles)
            AddCombinations(cycle, maxItems, set);
    }

    /// One loop for each choice of a baseline on every side; the last side changes fastest.
    void AddCombinations(const Cycle& cycle, std::size_t maxItems, QualityCheckSet& set) const
    {
        for (std::size_t number = 0; set.items.size() < maxItems; ++number) {
            StopIfCanceled(m_cancel);
            std::vector<int> baselines(cycle.size());
            std::size_t rest = number;
            for (std::size_t k = cycle.size(); k-- > 0;) {
                const std::vector<int>& side = Side(cycle, k);
                baselines[k] = side[rest % side.size()];
                rest /= side.size();
            }
            if (rest > 0)
                return;
            AppendCheckItem(set, EvaluateLoop(cycle, baselines));
        }
    }

    QualityCheckItem EvaluateLoop(const Cycle& cycle, const std::vector<int>& baselines) const
    {
        QualityCheckItem item = ItemOf(baselines);
        Triple closure{};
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
        }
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
        }
        return item;
    }

    const ObservedNetwork m_network;
    const ObservationSessions m_sessions;
    const CancelCallback& m_cancel;
    std::map<std::pair<int, int>, std::vector<int>> m_sides; // smaller point first
    // The same by the smaller point, ascending: the search for loops asks millions of times.
    using SideEnd = std::pair<int, const std::vector<int>*>;
    std::vector<std::vector<SideEnd>> m_sidesOfPoint;
};

} // namespace

std::shared_ptr<const ObservationQuality>
CheckRawObservations(const Project& project,
                     const std::shared_ptr<const ObservationQuality>& previous,
                     const CancelCallback& cancel)
{
    auto quality = std::make_shared<ObservationQuality>();
    quality->signature = BaselineSignature(project);
    quality->standardCode = project.qualityStandard;
    if (previous && previous->signature == quality->signature) {
        if (previous->standardCode == project.qualityStandard &&
            previous->checks.gradeCode == project.qualityGrade)
            return previous;
        quality->checks = EvaluateRawChecks(project, previous->checks);
    } else {
        RequireNoError(ValidateObservationInput(project));
        StopIfCanceled(cancel);
        quality->checks = RunRawChecks(project, cancel);
    }
    return quality;
}

QualityCheckSet RunRawChecks(const Project& project, const CancelCallback& cancel)
{
    return EvaluateRawChecks(project, RawCheckFinder(project, cancel).Find());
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
