#include "drone/FlightMoments.h"

#include "OrderStatistics.h"
#include "gnss/flights/CameraTrajectory.h"

namespace JqAlgorithm {

FlightMoments::FlightMoments(std::span<const JqDomain::DjiMrkExposure> lines,
                             const std::vector<NumberedPhoto>& numbered)
{
    JqDomain::DjiGimbalAngles origin;
    int place = 0;
    for (const auto& line : lines) {
        const auto number = NumberedPhotoOf(line.serial)
                                .value_or(NumberedPhoto{++place % NumberedPhoto::LastNumber});
        auto& ofLens = exposures[number.lens];
        if (number.number >= std::ssize(ofLens))
            ofLens.resize(number.number + 1);
        if (ofLens[number.number].line)
            continue;
        if (std::isnan(origin.latitude) && (line.latitude != 0 || line.longitude != 0))
            origin = {.latitude = line.latitude, .longitude = line.longitude};
        ofLens[number.number] = {
            .place = OffsetFromOwnPlace(line.latitude, line.longitude, origin),
            .time = Gnss::ExposureTime(line),
            .line = &line,
        };
        first = std::min(first, number.number);
        last = std::max(last, number.number);
    }
    std::vector<double> speeds, steps;
    for (auto& ofLens : exposures) {
        Exposure* before = nullptr;
        std::optional<PlaneOffset> velocityBefore;
        for (Exposure& exposure : ofLens) {
            if (!exposure.line)
                continue;
            for (Exposure* lost = before ? before + 1 : &exposure; lost != &exposure; ++lost) {
                const double part = double(lost - before) / double(&exposure - before);
                lost->place = before->place + part * (exposure.place - before->place);
                lost->time = std::lerp(before->time, exposure.time, part);
            }
            if (before && exposure.time > before->time &&
                std::isfinite(exposure.place.real() - before->place.real())) {
                const PlaneOffset velocity =
                    (exposure.place - before->place) / (exposure.time - before->time);
                before->velocity = (velocity + velocityBefore.value_or(velocity)) / 2.;
                before->turn = std::abs(velocity - before->velocity);
                exposure.velocity = velocity;
                velocityBefore = velocity;
                speeds.push_back(std::abs(velocity));
                steps.push_back(std::abs(exposure.place - before->place));
            }
            before = &exposure;
        }
    }
    usualSpeed = MedianOf(std::move(speeds));
    usualStep = MedianOf(std::move(steps));

    const bool hasClock = // which doesn't stand still
        std::ranges::adjacent_find(numbered, [](const auto& one, const auto& next) {
            return std::abs(next.takenAt - one.takenAt) > 0;
        }) != numbered.end();
    for (const NumberedPhoto& photo : numbered)
        photos.push_back(
            {.number = photo.number,
             .lens = photo.lens,
             .place = OffsetFromOwnPlace(photo.record.latitude, photo.record.longitude, origin),
             .time = hasClock ? photo.takenAt : NAN});
}

} // namespace JqAlgorithm
