#include "drone/FlightMoments.h"

#include "OrderStatistics.h"
#include "gnss/flights/CameraTrajectory.h"

namespace JqAlgorithm {

FlightMoments::FlightMoments(std::span<const JqDomain::DjiMrkExposure> lines,
                             const std::vector<NumberedPhoto>& numbered)
{
    TakeLines(lines);
    for (auto& ofLens : exposures)
        GuessLostLines(ofLens);
    FindVelocities();
    TakePhotos(numbered);
}

bool FlightMoments::Exposure::IsAt(const Exposure& other) const
{
    constexpr double Same = 0.1, Still = 0.1; // metres, metres a second
    return this == &other ||
           (std::max(std::abs(velocity), std::abs(other.velocity)) < Still &&
            place != other.place && // which would be an old one
            std::abs(place - other.place) < Same && std::abs(height - other.height) < Same);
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
        }
        before = &exposure;
    }
}

void FlightMoments::FindVelocities()
{
    constexpr double Unsteady = 0.25; // is how late a place is, by so much of that
    std::vector<double> speeds, steps;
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
                exposure.velocity = velocity;
                velocityBefore = velocity;
                speeds.push_back(std::abs(velocity));
                steps.push_back(std::abs(step));
            }
            before = &exposure;
        }
        for (Exposure& exposure : ofLens)
            exposure.velocityError =
                std::hypot(exposure.velocityError, Unsteady * std::abs(exposure.velocity));
    }
    usualSpeed = MedianOf(std::move(speeds));
    usualStep = MedianOf(std::move(steps));
}

void FlightMoments::TakePhotos(const std::vector<NumberedPhoto>& numbered)
{
    const bool hasClock = // which doesn't stand still
        std::ranges::adjacent_find(numbered, [](const auto& one, const auto& next) {
            return std::abs(next.takenAt - one.takenAt) > 0;
        }) != numbered.end();
    for (const NumberedPhoto& photo : numbered)
        photos.push_back(
            {.number = photo.number,
             .lens = photo.lens,
             .place = OffsetFromOwnPlace(photo.record.latitude, photo.record.longitude, m_origin),
             .time = hasClock ? photo.takenAt : NAN});
}

} // namespace JqAlgorithm
