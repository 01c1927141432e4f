#include "foundation/GNSSTime.h"
#include "stages/Motion.h"

#include <map>

namespace mostrane {
namespace {

/// From one epoch to another, some seconds later.
struct Step {
    int from = 0, to = 0; // epoch indices
    double seconds = 0;
    double unrest = 0;
    bool isMove = false;
    bool isWayKnown = true; // and with it the place, if those before are
    XYZPosition place{};    // at its end, seen from where the session began
};

class StandstillCheck {
public:
    explicit StandstillCheck(const SolveData& data) : m_data(data) {}

    Standstill_t Run()
    {
        TakeSteps();
        if (m_steps.size() < tuning::FewestSteps)
            return {};
        m_shortest = std::ranges::min(m_steps, {}, &Step::seconds).seconds;
        FollowRover();
        const bool isChecked = IsMostlyChecked();
        // Where the first epoch saw it is a place too.
        m_steps.insert(m_steps.begin(), {.from = m_steps[0].from, .to = m_steps[0].from});
        Standstill_t standstill = Judge();
        standstill.isKnown = isChecked || standstill.hasMoved;
        return standstill;
    }

private:
    using Steps = std::span<const Step>;

    /// As if the rover had always been where the solution has it.
    void TakeSteps()
    {
        const RestReader reader(m_data, m_data.roverPosition);
        PhasesAtRest before;
        int from = 0;
        for (int to = 0; to < m_data.epochs.count(); ++to) {
            const double seconds =
                Epoch::DiffSeconds(m_data.epochs[to].epoch, m_data.epochs[from].epoch);
            if (!before.empty() && seconds < tuning::ShortestStep)
                continue;
            PhasesAtRest now = reader.Read(m_data.epochs[to]);
            if (now.size() < tuning::FewestPhases) // it may just have been switched on
                continue;
            if (const PhaseChanges changes(before, now); changes.AreEnough())
                m_steps.push_back({from, to, seconds, changes.Unrest()});
            before = std::move(now);
            from = to;
        }
    }

    /// At times there may be too few satellites.
    bool IsMostlyChecked() const
    {
        const SDObsDataList& epochs = m_data.epochs;
        const double session =
            Epoch::DiffSeconds(epochs[epochs.count() - 1].epoch, epochs[0].epoch);
        return SecondsOf(m_steps) >= (1 - tuning::HarmlessAbsence) * session;
    }

    /// The air and reflections change the more, the longer a step takes: it is compared with others
    /// that are as long. Of these the calmer half counts, since for the other the receiver may have
    /// been elsewhere.
    double UsualUnrest(double seconds)
    {
        const int count = int(m_steps.size());
        const int length = std::clamp(int(std::lround(seconds / m_shortest)), 1, count / 2);
        const auto [known, isNew] = m_usualUnrest.try_emplace(length);
        if (!isNew)
            return known->second;
        std::vector<double> values;
        const int stride = count / tuning::ComparedSteps + 1;
        for (int i = 0; i + length <= count; i += stride) {
            const PhaseChanges changes = ChangesAt({}, m_steps[i].from, m_steps[i + length - 1].to);
            if (changes.AreEnough())
                values.push_back(changes.Unrest());
        }
        if (values.empty())
            return known->second = HUGE_VAL;
        const auto quarter = values.begin() + std::ssize(values) / 4;
        std::ranges::nth_element(values, quarter);
        return known->second = std::max(*quarter, tuning::LeastUnrest);
    }

    void FollowRover()
    {
        std::vector<std::size_t> departures; // the latest from each place
        for (std::size_t i = 0; i < m_steps.size(); ++i) {
            // Being carried takes several steps, but is one move.
            const std::size_t first = i;
            while (i < m_steps.size() && IsRestless(i))
                ++i;
            const XYZPosition before = PlaceBefore(first);
            if (i > first) {
                const Motion motion = MotionOrReturn(departures, first, i - 1);
                for (Step& step : std::span(m_steps).subspan(first, i - first)) {
                    step.isMove = motion.way != XYZPosition();
                    step.isWayKnown = !step.isMove || motion.isKnown;
                    step.place = before + motion.way;
                }
                std::erase_if(departures, [&](std::size_t departure) {
                    return (PlaceBefore(departure) - before).Length() < tuning::SamePlace;
                });
                departures.push_back(first);
            }
            if (i < m_steps.size())
                m_steps[i].place = PlaceBefore(i);
        }
    }

    /// Metres beside the solution's place even a rover at rest seems to move, because the
    /// satellites do. There its ranges tell where it was.
    bool IsRestless(std::size_t i)
    {
        const Step& step = m_steps[i];
        const double limit = tuning::MoveUnrest * UsualUnrest(step.seconds);
        if (step.unrest <= limit)
            return false;
        if (m_places.empty())
            m_places = PlacesByRanges();
        return ChangesAt(m_places[i], step.from, step.to).Unrest() > limit;
    }

    XYZPosition PlaceBefore(std::size_t i) const
    {
        return i > 0 ? m_steps[i - 1].place : XYZPosition();
    }

    /// Who was away for a while may be back on the mark. The ways there and back can be too rough
    /// to tell, but not the phases before and after both.
    Motion MotionOrReturn(std::span<const std::size_t> departures, std::size_t first,
                          std::size_t last)
    {
        const Motion motion = MotionIn(first, last);
        for (const std::size_t departure : departures) {
            const XYZPosition back = PlaceBefore(departure) - PlaceBefore(first);
            if ((motion.way - back).Length() > tuning::SamePlace &&
                SecondsOf(StepsIn(departure, last)) <= tuning::LongestAbsence &&
                MotionIn(departure, last) == Motion{{}, true})
                return {back, true};
        }
        return motion;
    }

    Motion MotionIn(std::size_t first, std::size_t last)
    {
        std::vector<EpochPairs> views{PairsAround(first, last, {})};
        if (m_places[first] != XYZPosition())
            views.push_back(PairsAround(first, last, m_places[first]));
        const Motion motion = FindMotion(views, UsualUnrest(SecondsOf(StepsIn(first, last))));
        // In the wind an antenna sways by centimetres, but stays on its mark.
        return motion.way.Length() > tuning::SamePlace ? motion : Motion{{}, motion.isKnown};
    }

    EpochPairs PairsAround(std::size_t first, std::size_t last, const XYZPosition& place) const
    {
        const RestReader reader(m_data, m_data.roverPosition + place);
        EpochPairs pairs;
        const std::size_t count =
            std::min({tuning::PairsAroundMoment, first + 1, m_steps.size() - last});
        for (std::size_t i = 0; i < count; ++i)
            pairs.push_back({reader.Read(m_data.epochs[m_steps[first - i].from]),
                             reader.Read(m_data.epochs[m_steps[last + i].to])});
        return pairs;
    }

    PhaseChanges ChangesAt(const XYZPosition& place, int from, int to) const
    {
        const RestReader reader(m_data, m_data.roverPosition + place);
        return {reader.Read(m_data.epochs[from]), reader.Read(m_data.epochs[to])};
    }

    /// Of the epochs from which and to which the steps lead, seen from the solution. Medians, which
    /// keep the moment of a move.
    std::vector<XYZPosition> PlacesByRanges() const
    {
        const RestReader reader(m_data, m_data.roverPosition);
        std::vector<XYZPosition> single, places;
        const auto add = [&](int epoch) {
            single.push_back(PhaseChanges(reader.Read(m_data.epochs[epoch])).WayByRanges());
        };
        for (const Step& step : m_steps)
            add(step.from);
        add(m_steps.back().to);
        constexpr int Around = 2;
        for (int i = 0; i < std::ssize(single); ++i) {
            const auto first = single.begin() + std::max(i - Around, 0);
            const auto last = single.begin() + std::min<int>(i + Around + 1, int(single.size()));
            XYZPosition& place = places.emplace_back(MedianOf({first, last}));
            const double distance = place.Length();
            if (distance < tuning::NearByRanges || distance > tuning::FarByRanges)
                place = {};
        }
        return places;
    }

    Steps StepsIn(std::size_t first, std::size_t last) const
    {
        return Steps(m_steps).subspan(first, last + 1 - first);
    }

    static double SecondsOf(Steps steps)
    {
        double seconds = 0;
        for (const Step& step : steps)
            seconds += step.seconds;
        return seconds;
    }

    static double Distance(const Step& a, const Step& b) { return (a.place - b.place).Length(); }

    static std::size_t StepsInPlace(Steps steps)
    {
        const auto isAway = [&](const Step& step) {
            return Distance(step, steps.front()) > tuning::SamePlace;
        };
        return std::size_t(std::ranges::find_if(steps, isAway) - steps.begin());
    }

    static Steps FromFirstRest(Steps steps)
    {
        return {std::ranges::find(steps, false, &Step::isMove), steps.end()};
    }

    /// Without the time before a receiver was set up: that was short, and spent farther away than a
    /// knock moves it.
    Steps SinceSetUp() const
    {
        const double shortly = tuning::ShortStay * SecondsOf(m_steps);
        for (Steps steps = m_steps;;) {
            const auto isLater = [&, seconds = 0.](const Step& step) mutable {
                return (seconds += step.seconds) > shortly;
            };
            const Steps later = FromFirstRest({std::ranges::find_if(steps, isLater), steps.end()});
            if (later.empty() || Distance(later.front(), steps.front()) < tuning::FarthestKnock)
                return steps;
            const auto hasArrived = [&](const Step& step) {
                return Distance(step, later.front()) < tuning::SamePlace;
            };
            steps = {std::ranges::find_if(steps, hasArrived), steps.end()};
        }
    }

    Standstill_t Judge() const
    {
        const Steps steps = SinceSetUp();
        double away = 0, farthest = 0;
        for (const Step& step : steps) {
            const double distance = Distance(step, steps.front());
            away += distance > tuning::SamePlace ? step.seconds : 0;
            farthest = std::max(farthest, distance);
        }
        if (away <= tuning::HarmlessAbsence * SecondsOf(steps))
            return {};
        const Steps moving = steps.subspan(StepsInPlace(steps)), later = FromFirstRest(moving);
        const bool isMeasured = std::ranges::all_of(steps.subspan(1), &Step::isWayKnown);
        return {.hasMoved = 1,
                .distance = isMeasured ? farthest : 0,
                .lastAtRest = TimeOf(moving.front().from),
                .nextAtRest = TimeOf(later.empty() ? moving.back().to : later.front().from)};
    }

    TimeStamp TimeOf(int epoch) const { return TimeStampFromEpoch(m_data.epochs[epoch].epoch); }

    const SolveData& m_data;
    std::vector<Step> m_steps;
    std::vector<XYZPosition> m_places;   // by ranges, once a step needs them
    double m_shortest = 0;               // step, in seconds
    std::map<int, double> m_usualUnrest; // by the length in steps
};

} // namespace

void StaticSolve::CheckStandstill()
{
    standstill = StandstillCheck(*this).Run();
}

} // namespace mostrane
