#include "drone/FlightPhotos.h"

#include "drone/XmpGimbalReader.h"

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

/// Without the photos that other flights have.
std::optional<JqAlgorithm::PhotoPairs> PairPhotosOf(const FlightPhotos& flight,
                                                    const ClaimedPhotos& others, bool areItsOwn,
                                                    const JqShared::CancelCallback& canceled)
{
    std::vector<JqAlgorithm::PhotoName> names;
    for (const QString& path : flight.paths) {
        const QFileInfo photo(path);
        const QString name = others.contains(path) ? QString() : photo.completeBaseName();
        names.push_back({name.toStdString(), photo.path().toStdString()});
    }
    return JqAlgorithm::PairPhotos(
        flight.exposures, names, QFileInfo(flight.mrkPath).completeBaseName().toStdString(),
        [&](std::size_t photo) {
            return JqShared::IsCanceled(canceled) ? JqDomain::DjiGimbalAngles()
                                                  : JqIO::ReadXmpGimbalAngles(flight.paths[photo]);
        },
        [&](std::size_t one, std::size_t other) {
            return JqShared::IsCanceled(canceled) ||
                   AreSamePicture(flight.paths[one], flight.paths[other]);
        },
        areItsOwn);
}

template <class Use>
void ForEachTaken(const FlightPhotos& flight, const Use& use)
{
    if (flight.pairs)
        for (const auto& taken : flight.pairs->photos)
            for (const std::size_t photo : taken)
                use(flight.paths[photo]);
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

} // namespace

void PairPhotosOfFlights(std::vector<FlightPhotos>& flights,
                         const JqShared::CancelCallback& canceled)
{
    const auto pairTheRest = [&] {
        const ClaimedPhotos others = ClaimsOf(flights);
        std::vector<QStringList> sought;
        for (const FlightPhotos& flight : flights)
            if (!flight.pairs)
                sought.push_back(flight.paths);
        for (FlightPhotos& flight : flights)
            if (!flight.pairs)
                flight.pairs = PairPhotosOf(
                    flight, others, std::ranges::count(sought, flight.paths) == 1, canceled);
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
            std::erase_if(flight.pairs->withoutExposure, [&](std::size_t photo) {
                return claims.contains(flight.paths[photo]); // it's another flight's
            });
}

} // namespace JqService
