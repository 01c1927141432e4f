#include "drone/FlightMoments.h"

#include "OrderStatistics.h"
#include "gnss/flights/CameraTrajectory.h"

namespace JqAlgorithm {
namespace {

constexpr double Still = 0.1; // metres a second

/// `seconds`: from the nearest exposure.
double VarianceOfLate(double seconds, double velocityError)
{
    constexpr double LagOfOne = 0.1; // seconds, of photos that aren't late elsewhere
    return std::norm(std::hypot(seconds, LagOfOne) * velocityError);
}

} // namespace

FlightMoments::FlightMoments(std::span<const JqDomain::DjiMrkExposure> lines,
                             const std::vector<NumberedPhoto>& numbered, OtherFlights otherFlights)
    : flown(TimeOfFlight(lines)), others(std::move(otherFlights))
{
    TakeLines(lines);
    for (auto& ofLens : exposures)
        GuessLostLines(ofLens);
    FindVelocities();
    for (auto& ofLens : exposures)
        FindGaps(ofLens);
    TakePhotos(numbered);
}

bool FlightMoments::Exposure::IsAt(const Exposure& other) const
{
    constexpr double Same = 0.1; // metres
    return this == &other ||
           (std::max(std::abs(velocity), std::abs(other.velocity)) < Still &&
            place != other.place && // which would be an old one
            std::abs(place - other.place) < Same && std::abs(height - other.height) < Same);
}

FlightMoments::Passage FlightMoments::Exposure::Earlier(double seconds) const
{
    const auto way = seconds > 0 ? &Exposure::before : &Exposure::behind;
    const Exposure* passed = this;
    for (; passed->*way; passed = passed->*way) {
        const double interval = passed->time - (passed->*way)->time;
        if (seconds / interval <= 1)
            return passed->OnTheWayTo(*(passed->*way), seconds / interval);
        seconds -= interval;
    }
    constexpr double Straight = 0.5; // seconds for which the drone flies on at least
    return {passed->place - seconds * passed->velocity, passed->velocity,
            VarianceOfLate(seconds, passed->velocityError), std::abs(seconds) < Straight};
}

/// On the cubic curve that has the places and velocities of both.
FlightMoments::Passage FlightMoments::Exposure::OnTheWayTo(const Exposure& next, double part) const
{
    const double rest = 1 - part, seconds = part * (time - next.time);
    return {place + (3 - 2 * part) * part * part * (next.place - place) +
                rest * seconds * (part * next.velocity - rest * velocity),
            velocity + part * (next.velocity - velocity),
            part < 0.5 ? VarianceOfLate(seconds, velocityError)
                       : VarianceOfLate(time - next.time - seconds, next.velocityError)};
}

void FlightMoments::TakeLines(std::span<const JqDomain::DjiMrkExposure> lines)
{
    constexpr std::size_t Around = 4; // lines, whose single heights are rough
    int place = 0;
    for (const auto& line : lines) {
        const auto number = NumberedPhotoOf(line.serial)
                                .value_or(NumberedPhoto{++place % NumberedPhoto::LastNumber});
        auto& ofLens = exposures[number.lens];
        if (number.number >= std::ssize(ofLens))
            ofLens.resize(number.number + 1);
        if (ofLens[number.number].line)
            continue;
        if (std::isnan(m_origin.latitude) && (line.latitude != 0 || line.longitude != 0))
            m_origin = {.latitude = line.latitude, .longitude = line.longitude};
        const std::size_t i = &line - lines.data();
        const std::size_t reach = std::min({Around, i, lines.size() - 1 - i});
        double heights = 0;
        for (const auto& near : lines.subspan(i - reach, 2 * reach + 1))
            heights += near.ellipsoidHeight;
        ofLens[number.number] = {
            .place = OffsetFromOwnPlace(line.latitude, line.longitude, m_origin),
            .height = heights / double(2 * reach + 1),
            .time = Gnss::ExposureTime(line),
            .line = &line,
        };
        first = std::min(first, number.number);
        last = std::max(last, number.number);
    }
}

/// Their exposures lie between their neighbours'.
void FlightMoments::GuessLostLines(std::vector<Exposure>& ofLens)
{
    const Exposure* before = nullptr;
    for (const Exposure& exposure : ofLens) {
        if (!exposure.line)
            continue;
        for (auto number = before ? before - ofLens.data() + 1 : &exposure - ofLens.data();
             number < &exposure - ofLens.data(); ++number) {
            Exposure& lost = ofLens[number];
            const double part = double(&lost - before) / double(&exposure - before);
            lost.place = before->place + part * (exposure.place - before->place);
            lost.time = std::lerp(before->time, exposure.time, part);
            if (exposure.time > before->time)
                lost.velocity = (exposure.place - before->place) / (exposure.time - before->time);
        }
        before = &exposure;
    }
}

void FlightMoments::FindVelocities()
{
    std::vector<double> speeds, steps, intervals;
    for (auto& ofLens : exposures) {
        Exposure* before = nullptr;
        std::optional<PlaneOffset> velocityBefore;
        for (Exposure& exposure : ofLens) {
            if (!exposure.line)
                continue;
            if (before && exposure.time > before->time &&
                std::isfinite(std::abs(exposure.place - before->place))) {
                const PlaneOffset step = exposure.place - before->place,
                                  velocity = step / (exposure.time - before->time);
                before->velocity = (velocity + velocityBefore.value_or(velocity)) / 2.;
                before->velocityError = std::abs(velocity - before->velocity); // at a corner
                exposure.velocity = velocity; // unless another follows
                exposure.velocityError = before->velocityError;
                exposure.before = before;
                before->behind = &exposure;
                velocityBefore = velocity;
                if (std::abs(velocity) > Still)
                    speeds.push_back(std::abs(velocity));
                steps.push_back(std::abs(step));
                intervals.push_back(exposure.time - before->time);
            }
            before = &exposure;
        }
    }
    usualSpeed = MedianOf(std::move(speeds));
    usualStep = MedianOf(std::move(steps));
    const double pause = 2 * MedianOf(std::move(intervals));
    constexpr double Unsteady = 0.25;  // is how late a place is, by so much of the speed
    constexpr double AfterPause = 0.5; // of the usual one: the drone may have come from anywhere
    for (auto& ofLens : exposures) {
        double before = -INFINITY;
        for (Exposure& exposure : ofLens) {
            exposure.velocityError =
                std::hypot(exposure.velocityError, exposure.time - before < pause
                                                       ? Unsteady * std::abs(exposure.velocity)
                                                       : AfterPause * usualSpeed);
            if (exposure.line)
                before = exposure.time;
        }
    }
}

/// Where lines are missing, the drone seems to have flown on for several intervals as it did before
/// or afterwards. Only a flight with regular intervals tells, and none that often pauses.
void FlightMoments::FindGaps(std::vector<Exposure>& ofLens)
{
    constexpr double Regular = 0.01, Gap = 1000;
    constexpr double Alike = 0.3, Most = 0.8; // of an interval or of the speed; of the lines
    constexpr std::size_t Around = 3, Many = 5;
    std::vector<Exposure*> lines, regular, gaps;
    for (Exposure& exposure : ofLens)
        if (exposure.line)
            lines.push_back(&exposure);
    const auto interval = [&](std::size_t i) { // the numbers may tell of missing lines
        return (lines[i + 1]->time - lines[i]->time) / double(lines[i + 1] - lines[i]);
    };
    const auto velocity = [&](std::size_t i) {
        return (lines[i + 1]->place - lines[i]->place) / (lines[i + 1]->time - lines[i]->time);
    };
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        std::size_t usual = i;
        for (std::size_t near = i - std::min(i, Around);
             near + 1 < lines.size() && near <= i + Around; ++near)
            if (interval(near) < interval(usual))
                usual = near;
        const double intervals = interval(i) / interval(usual);
        if (intervals < 1 + Alike)
            regular.push_back(lines[i]);
        else if (intervals > 2 - Alike && std::abs(intervals - std::round(intervals)) < Alike &&
                 std::abs(velocity(i) - velocity(usual)) < Alike * std::abs(velocity(usual)))
            gaps.push_back(lines[i]);
    }
    if (double(regular.size()) < Most * double(lines.size()))
        return;
    for (Exposure* before : regular)
        before->lostNext = Regular;
    if (gaps.size() <= Many)
        for (Exposure* before : gaps)
            before->lostNext = Gap;
}

void FlightMoments::TakePhotos(const std::vector<NumberedPhoto>& numbered)
{
    const bool hasClock = HaveClock(numbered);
    for (const NumberedPhoto& photo : numbered)
        photos.push_back(
            {.number = photo.number,
             .lens = photo.lens,
             .place = OffsetFromOwnPlace(photo.record.latitude, photo.record.longitude, m_origin),
             .time = hasClock ? photo.takenAt : NAN});
}

} // namespace JqAlgorithm
