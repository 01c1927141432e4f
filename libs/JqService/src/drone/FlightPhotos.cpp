#include "drone/FlightPhotos.h"

#include "drone/XmpGimbalReader.h"
#include "jobs/ParallelFor.h"

#include <QFileInfo>
#include <QHash>

#include <algorithm>

namespace JqService {
namespace {

/// Tells by the beginnings, which hold the time and a small preview.
bool AreSamePicture(const QString& one, const QString& other)
{
    constexpr qint64 Beginning = 64 * 1024;
    QFile first(one), second(other);
    return first.size() == second.size() && first.open(QIODevice::ReadOnly) &&
           second.open(QIODevice::ReadOnly) && first.read(Beginning) == second.read(Beginning);
}

struct Claims {
    int all = 0, byName = 0;
};
using ClaimedPhotos = QHash<QString, Claims>; // by path

/// Each photo once, though several flights may lie in one folder.
void ReadRecords(std::vector<FlightPhotos>& flights, const JqShared::CancelCallback& canceled)
{
    QHash<QString, std::size_t> places;
    QStringList paths;
    for (const FlightPhotos& flight : flights)
        for (const QString& path : flight.paths)
            if (!places.contains(path)) {
                places[path] = paths.size();
                paths << path;
            }
    std::vector<JqDomain::DjiGimbalAngles> records(paths.size());
    JqShared::ParallelFor(paths.size(), JqShared::HardwareThreads(), [&](std::size_t i, unsigned) {
        if (!JqShared::IsCanceled(canceled))
            records[i] = JqIO::ReadXmpGimbalAngles(paths[i]);
    });
    for (FlightPhotos& flight : flights) {
        for (const QString& path : flight.paths)
            flight.records.push_back(records[places[path]]);
        if (!JqAlgorithm::HaveClock(flight.records))
            for (auto& record : flight.records)
                record.takenAt = NAN;
    }
}

/// The other flights that still seek their photos among the same.
std::vector<JqAlgorithm::FlightTime> RivalsOf(const FlightPhotos& flight,
                                              std::span<const FlightPhotos> flights)
{
    std::vector<JqAlgorithm::FlightTime> rivals;
    for (const FlightPhotos& other : flights)
        if (&other != &flight && !other.pairs && other.paths == flight.paths)
            rivals.push_back(JqAlgorithm::TimeOfFlight(other.exposures));
    return rivals;
}

/// Without the photos that other flights have.
std::optional<JqAlgorithm::PhotoPairs> PairPhotosOf(const FlightPhotos& flight,
                                                    const ClaimedPhotos& others,
                                                    const JqAlgorithm::OtherFlights& known,
                                                    const JqShared::CancelCallback& canceled)
{
    std::vector<JqAlgorithm::PhotoFile> photos;
    for (qsizetype i = 0; i < flight.paths.size(); ++i) {
        const QFileInfo photo(flight.paths[i]);
        const QString name =
            others.contains(flight.paths[i]) ? QString() : photo.completeBaseName();
        photos.push_back({name.toStdString(), photo.path().toStdString(), flight.records[i]});
    }
    return JqAlgorithm::PairPhotos(
        flight.exposures, photos, QFileInfo(flight.mrkPath).completeBaseName().toStdString(),
        [&](std::size_t one, std::size_t other) {
            return JqShared::IsCanceled(canceled) ||
                   AreSamePicture(flight.paths[one], flight.paths[other]);
        },
        known);
}

template <class Use>
void ForEachTaken(const FlightPhotos& flight, const Use& use)
{
    if (flight.pairs)
        for (const auto& taken : flight.pairs->photos)
            for (const std::size_t photo : taken)
                use(flight.paths[photo]);
}

/// One drone's clock is the same at all its flights: that at the one with most photos.
double CommonClock(const std::vector<FlightPhotos>& flights)
{
    double clock = NAN;
    std::size_t most = 0;
    for (const FlightPhotos& flight : flights) {
        std::size_t count = 0;
        ForEachTaken(flight, [&](const QString&) { ++count; });
        if (count > most && std::isfinite(flight.pairs->clock)) {
            most = count;
            clock = flight.pairs->clock;
        }
    }
    return clock;
}

ClaimedPhotos ClaimsOf(const std::vector<FlightPhotos>& flights)
{
    ClaimedPhotos claims;
    for (const FlightPhotos& flight : flights)
        ForEachTaken(flight, [&](const QString& path) {
            ++claims[path].all;
            claims[path].byName += flight.pairs->isFlightNamed;
        });
    return claims;
}

/// Pairs the photos of all flights that have none yet.
void PairSeeking(std::vector<FlightPhotos>& flights, const JqShared::CancelCallback& canceled)
{
    constexpr double Alike = 0.5; // seconds
    ClaimedPhotos others = ClaimsOf(flights);
    for (const FlightPhotos& flight : flights)
        if (flight.pairs)
            for (const std::size_t photo : flight.pairs->unclear)
                others.insert(flight.paths[photo], {}); // whichever exposure it has
    std::vector<std::pair<FlightPhotos*, JqAlgorithm::OtherFlights>> seeking;
    for (FlightPhotos& flight : flights)
        if (!flight.pairs)
            seeking.emplace_back(&flight, JqAlgorithm::OtherFlights{RivalsOf(flight, flights)});
    for (const auto& [flight, known] : seeking)
        flight->pairs = PairPhotosOf(*flight, others, known, canceled);
    const double clock = CommonClock(flights);
    for (auto& [flight, known] : seeking)
        if (flight->pairs && std::abs(flight->pairs->clock - clock) > Alike) {
            known.clock = clock;
            flight->pairs = PairPhotosOf(*flight, others, known, canceled);
        }
}

} // namespace

void PairPhotosOfFlights(std::vector<FlightPhotos>& flights,
                         const JqShared::CancelCallback& canceled)
{
    ReadRecords(flights, canceled);
    const auto pairTheRest = [&] {
        PairSeeking(flights, canceled);
        const ClaimedPhotos claims = ClaimsOf(flights);
        for (FlightPhotos& flight : flights) {
            bool isShared = false;
            ForEachTaken(flight, [&](const QString& path) {
                const auto [all, byName] = claims[path];
                isShared |= (flight.pairs->isFlightNamed ? byName : all) > 1;
            });
            if (isShared)
                flight.pairs.reset();
        }
        return claims;
    };
    ClaimedPhotos claims = pairTheRest();
    const auto isPaired = [](const FlightPhotos& flight) { return flight.pairs.has_value(); };
    const auto paired = std::ranges::count_if(flights, isPaired);
    if (paired > 0 && paired < std::ssize(flights)) // among fewer strangers some know their own
        claims.insert(pairTheRest());
    for (FlightPhotos& flight : flights)
        if (flight.pairs)
            for (auto* left : {&flight.pairs->withoutExposure, &flight.pairs->unclear})
                std::erase_if(*left, [&](std::size_t photo) {
                    const QString& path = flight.paths[photo];
                    if (claims.contains(path))
                        return true; // it is another flight's, or named there
                    claims.insert(path, {});
                    return false;
                });
}

} // namespace JqService
