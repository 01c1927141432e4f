#include "levelling/LevellingSections.h"

#include "text/NameList.h"
#include "text/NumberText.h"

#include <algorithm>
#include <cmath>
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
            EndLine();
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
        EndLine();
        m_sums.warnings = m_doubts.Sentences();
        return std::move(m_sums);
    }

private:
    /// Of a line, from one mark to the next.
    struct Run {
        std::string start;
        std::string end;
        double rise;
        double limit; // for the difference of two
        std::size_t section;
    };

    static void Remark(LevellingSection& section, const Doubts& doubts)
    {
        for (const std::string& sentence : doubts.Sentences())
            section.remark += (section.remark.empty() ? "" : "；") + sentence;
    }

    void EndSection()
    {
        if (m_open.forward.heightDifference == 0 && m_open.forward.length == 0)
            return;
        NoteRun();
        Remark(m_open, m_openDoubts);
        m_doubts.Add(std::exchange(m_openDoubts, {}));
        m_sums.sections.push_back(std::exchange(m_open, {}));
        m_openSetUps = 0;
    }

    void NoteRun()
    {
        constexpr double LimitOfOneSetUp = 0.012; // sights are short in the mountains
        const auto& [rise, length] = m_open.forward;
        const bool goesOn = m_open.startPoint.empty() && !m_line.empty();
        m_line.push_back({goesOn ? m_line.back().end : m_open.startPoint, m_open.endPoint, rise,
                          std::max(m_limitAtOneKm * std::sqrt(length / 1000),
                                   LimitOfOneSetUp * std::sqrt(m_openSetUps)),
                          m_sums.sections.size()});
    }

    void EndLine()
    {
        EndSection();
        if (!m_line.empty())
            CompareBothWays(std::exchange(m_line, {}));
    }

    /// Whoever levels to the last mark and back has each height twice. But a name may also come
    /// again for another turning point: a reading is only wrong where the line misses the point
    /// that it comes back to, and by as much.
    void CompareBothWays(const std::vector<Run>& line)
    {
        const auto loop = std::ranges::find(line, line.back().end, &Run::start);
        double misclosure = 0;
        std::for_each(loop, line.end(), [&](const Run& run) { misclosure += run.rise; });
        for (auto run = loop; run != line.end(); ++run) {
            const auto there = std::find_if(loop, run, [&](const Run& earlier) {
                return earlier.start == run->end && earlier.end == run->start;
            });
            const double difference = there == run ? 0 : there->rise + run->rise;
            if (std::abs(difference) <= run->limit || misclosure / difference < 0.5)
                continue;
            Doubts doubt;
            doubt.disagreeing = {run->start + "—" + run->end + "（" +
                                 JqShared::FormatFixedNumber(std::abs(difference), 3) + " m）"};
            Remark(m_sums.sections[run->section], doubt);
            m_doubts.Add(doubt);
        }
    }

    double m_limitAtOneKm; // for the difference of two runs
    std::vector<Run> m_line;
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
    SectionSummer summer(limitAtOneKm);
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
