#include "levelling/LevellingSections.h"

#include "text/NameList.h"
#include "text/NumberText.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using JqShared::ListNames;

void Add(LevellingRun& sum, const LevellingRun& run)
{
    sum.heightDifference += run.heightDifference;
    sum.length += run.length;
}

/// Some crews give all turning points one name, which then tells nothing.
bool IsSameWay(const SetUp& setUp, const SetUp& next)
{
    return setUp.hasPointNames && next.hasPointNames && setUp.back != setUp.fore &&
           setUp.back == next.back && setUp.fore == next.fore;
}

/// How many in a row, from the first on, are observations of one set-up. Some crews call each back
/// point "后" and each fore point "前": no neighbour shares a point with those, and all count.
std::size_t CountObservations(std::span<const SetUp> setUps, std::size_t first)
{
    const SetUp& setUp = setUps[first];
    std::size_t end = first + 1;
    while (end < setUps.size() && IsSameWay(setUp, setUps[end]))
        ++end;
    const bool isJoined = (first > 0 && setUps[first - 1].fore == setUp.back) ||
                          (end < setUps.size() && setUps[end].back == setUp.fore);
    return isJoined ? end - first : 1;
}

Jump JumpBetween(const SetUp& before, const SetUp& setUp, JumpRule rule)
{
    return setUp.back == before.fore ? Jump::MeansNothing : rule(before, setUp);
}

std::string NameOf(const SetUp& setUp)
{
    return setUp.station + "（" + setUp.back + "—" + setUp.fore + "）";
}

/// The names of the set-ups that make a sum doubtful.
struct Doubts {
    std::vector<std::string> measuredAgain;
    std::vector<std::string> unconnected;
    std::vector<std::string> unfinished;
    std::vector<std::string> contradictory;
    std::vector<std::string> disagreeing; // sections

    void Add(const Doubts& more)
    {
        std::ranges::copy(more.measuredAgain, std::back_inserter(measuredAgain));
        std::ranges::copy(more.unconnected, std::back_inserter(unconnected));
        std::ranges::copy(more.unfinished, std::back_inserter(unfinished));
        std::ranges::copy(more.contradictory, std::back_inserter(contradictory));
        std::ranges::copy(more.disagreeing, std::back_inserter(disagreeing));
    }

    std::vector<std::string> Sentences() const
    {
        std::vector<std::string> sentences;
        if (!measuredAgain.empty())
            sentences.push_back("测站 " + ListNames(measuredAgain, "站") +
                                "为重测，先前的观测未计入");
        if (!unconnected.empty())
            sentences.push_back("测站 " + ListNames(unconnected, "站") +
                                "的后视点不是上一测站的前视点，可能缺测站或有重测，请核实高差");
        if (!unfinished.empty())
            sentences.push_back("测站 " + ListNames(unfinished, "站") +
                                "止于转点，下一测站却从别的点起测，可能缺测站或有重测，请核实测段");
        if (!contradictory.empty())
            sentences.push_back("测站 " + ListNames(contradictory, "站") +
                                "的各次观测相差过大，可能照准或读数有误，请核实高差");
        if (!disagreeing.empty())
            sentences.push_back("测段 " + ListNames(disagreeing, "段") +
                                "与先前测得的高差不符，请核实读数");
        return sentences;
    }
};

class SectionSummer {
public:
    explicit SectionSummer(double limitAtOneKm) : m_limitAtOneKm(limitAtOneKm) {}

    void Add(const SetUp* before, const SetUp& setUp, JumpRule rule, bool isMeasuredAgain)
    {
        const Jump jump = before ? JumpBetween(*before, setUp, rule) : Jump::BeginsLine;
        if (jump == Jump::LeavesTurningPoint)
            m_openDoubts.unfinished.push_back(NameOf(*before));
        if (jump >= Jump::BeginsLine) {
            EndSection();
            m_open.startPoint = setUp.back;
        }
        if (jump == Jump::IsDoubtful)
            m_openDoubts.unconnected.push_back(NameOf(setUp));
        if (setUp.isContradictory)
            m_openDoubts.contradictory.push_back(NameOf(setUp));
        if (isMeasuredAgain)
            m_openDoubts.measuredAgain.push_back(NameOf(setUp));

        ++m_openSetUps;
        JqAlgorithm::Add(m_open.forward, setUp.forward);
        JqAlgorithm::Add(m_open.backward, setUp.backward);
        m_open.endPoint = setUp.fore;
        const auto& ended = m_sums.sections;
        const bool isBackAtStart =
            m_open.startPoint.empty() && !ended.empty() && ended.back().endPoint == m_open.endPoint;
        if (setUp.endsAtMark && !isBackAtStart)
            EndSection();
    }

    LineSums Finish()
    {
        EndSection();
        m_sums.warnings = m_doubts.Sentences();
        return std::move(m_sums);
    }

private:
    void EndSection()
    {
        if (m_open.forward.heightDifference == 0 && m_open.forward.length == 0)
            return;
        CompareWithEarlierRun();
        for (const std::string& sentence : m_openDoubts.Sentences())
            m_open.remark += (m_open.remark.empty() ? "" : "；") + sentence;
        m_doubts.Add(std::exchange(m_openDoubts, {}));
        m_sums.sections.push_back(std::exchange(m_open, {}));
        m_openSetUps = 0;
    }

    /// Whoever levels to the last mark and back has each height twice.
    void CompareWithEarlierRun()
    {
        constexpr double LimitOfOneSetUp = 0.012; // sights are short in the mountains
        const auto& ended = m_sums.sections;
        const std::string& start = !m_open.startPoint.empty() ? m_open.startPoint
                                   : ended.empty()            ? m_open.endPoint
                                                              : ended.back().endPoint;
        const std::string& end = m_open.endPoint;
        if (start == end || IsTurningPointName(start) || IsTurningPointName(end))
            return;
        const double rise = m_open.forward.heightDifference;
        const auto [earlier, isNew] =
            m_rises.try_emplace(std::minmax(start, end), start < end ? rise : -rise);
        const double difference = std::abs(earlier->second - (start < end ? rise : -rise));
        if (difference > std::max(m_limitAtOneKm * std::sqrt(m_open.forward.length / 1000),
                                  LimitOfOneSetUp * std::sqrt(m_openSetUps)))
            m_openDoubts.disagreeing.push_back(start + "—" + end + "（" +
                                               JqShared::FormatFixedNumber(difference, 3) + " m）");
    }

    double m_limitAtOneKm;                                         // for the difference of two runs
    std::map<std::pair<std::string, std::string>, double> m_rises; // between marks, by their names
    int m_openSetUps = 0;
    LineSums m_sums;
    LevellingSection m_open;
    Doubts m_openDoubts;
    Doubts m_doubts; // of all sections that have ended
};

} // namespace

bool IsTurningPointName(const std::string& pointName)
{
    return !pointName.empty() && pointName.find_first_not_of("0123456789") == pointName.npos;
}

LineSums SumSections(std::span<const SetUp> setUps, JumpRule rule, double limitAtOneKm)
{
    // Where turning points aren't the numbered ones, their names may come again for another place.
    const bool areMarksKnown = !std::ranges::all_of(setUps, &SetUp::endsAtMark) &&
                               !IsTurningPointName(setUps.front().back);
    SectionSummer summer(areMarksKnown ? limitAtOneKm : HUGE_VAL);
    const SetUp* before = nullptr;
    for (std::size_t i = 0; i < setUps.size();) {
        const std::size_t observations = CountObservations(setUps, i);
        i += observations;
        const SetUp& setUp = setUps[i - 1];
        summer.Add(before, setUp, rule, observations > 1);
        before = &setUp;
    }
    return summer.Finish();
}

std::vector<LevellingSection> ListSetUps(std::span<const SetUp> setUps, JumpRule rule)
{
    std::vector<LevellingSection> list;
    for (const SetUp& setUp : setUps) {
        list.push_back({setUp.fore, setUp.forward, setUp.backward});
        const SetUp* before = &setUp == setUps.data() ? nullptr : &setUp - 1;
        if (!before || JumpBetween(*before, setUp, rule) != Jump::MeansNothing)
            list.back().startPoint = setUp.back;
    }
    return list;
}

} // namespace JqAlgorithm
