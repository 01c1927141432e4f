#pragma once

#include "TestFiles.h"
#include "drone/DroneFiles.h"

#include <QDateTime>
#include <QMap>

#include <random>
#include <set>

namespace JqTest {

/// What happened to a memory card between the take-off and the office.
struct CardHabits {
    enum Names { Timed, Plain, ByFlight }; // DJI_20240428090000_0001_V, DJI_0001, 100_0001_0001

    static constexpr int MostExposures = 150; // of a flight

    Names names = Timed;
    double takeOff = 3600; // the first; second of the day
    int flights = 1;
    bool isOneFolder = false; // for all flights
    bool isSameRoute = false; // flown by all flights
    bool isHovering = false;  // all photos from one place
    bool hasPauses = true;    // between strips; else the camera goes on at its pace
    bool hasPlaces = true;    // in the photos
    double placeError = 1;    // of the photos' places, metres
    double placeOffset = 0;   // of all of a flight's photos, metres
    double placeLag = 0;      // seconds by which the places are late
    bool hasTimes = false;    // in the photos' heads
    bool isSlow = false;      // as along a facade
    bool hasTimer = false;    // a photo every so many whole seconds, not metres
    int firstNumber = 1;      // of the first flight
    int lastNumber = 9999;    // of the camera, or of a folder; then comes 1
    bool countsOn = false;    // from flight to flight; else each begins with 1
    int lenses = 1;           // each gives a photo of every exposure
    int splitAfter = 0;       // photos; the others of a flight lie in a second folder
    int deletedFirst = 0, deletedAmid = 0, deletedLast = 0; // photos of each flight
    int copies = 0;                                         // of photos, made by a file manager
    int lostLines = 0, lostLastLines = 0;                   // of each MRK file
    int lostShots = 0;      // of each flight, in the MRK file but not saved: the numbers run on
    int clockError = 0;     // of the drone, seconds
    bool endsShort = false; // the second flight takes a few photos, of which only some amid go

    static CardHabits Random(std::mt19937& random)
    {
        const auto draw = [&](int low, int high) { return low + int(random() % (high - low + 1)); };
        const auto chance = [&](int percent) { return draw(1, 100) <= percent; };
        CardHabits habits;
        habits.names = Names(draw(0, 2));
        habits.flights = chance(35) ? 2 : 1;
        habits.isOneFolder = chance(50);
        habits.isSameRoute = chance(15);
        habits.isHovering = chance(10);
        habits.hasPauses = chance(70);
        habits.hasPlaces = chance(75);
        habits.placeError = std::array{0.02, 1., 2.5}[draw(0, 2)];
        habits.countsOn = chance(60);
        if (habits.countsOn)
            habits.firstNumber = chance(15) ? draw(9900, 9999) : draw(1, chance(50) ? 30 : 5000);
        habits.lenses = chance(15) ? 2 : 1;
        habits.splitAfter = chance(15) ? draw(5, 50) : 0;
        habits.deletedFirst = chance(40) ? draw(1, 12) : 0;
        habits.deletedAmid = chance(30) ? draw(1, 10) : 0;
        habits.deletedLast = chance(40) ? draw(1, 12) : 0;
        habits.copies = chance(15) ? draw(1, 3) : 0;
        habits.lostLines = chance(10) ? draw(1, 2) : 0;
        habits.placeOffset = chance(50) ? 2.5 : 0;
        habits.isSlow = chance(15);
        habits.hasTimes = chance(70);
        habits.lostLastLines = chance(10) ? draw(1, 4) : 0;
        habits.endsShort = chance(25);
        habits.placeLag = chance(30) ? draw(1, 4) / 10. : 0;
        habits.clockError = chance(30) ? draw(-300, 300) : 0;
        if (habits.tellExactly() && !habits.endsShort && chance(70))
            habits.lostShots = draw(1, 2);
        habits.hasTimer = chance(30);
        return habits;
    }

    /// Exposures, or photos beside them, that nothing can pair.
    int lost() const { return lostLines + lostLastLines + 2 * lostShots; }
    /// Only then can it be seen where a shot was lost.
    bool tellExactly() const
    {
        return tellNeighboursByPlaces() && placeError < 0.1 && placeOffset == 0 && placeLag == 0 &&
               (hasTimes || names == Timed);
    }
    bool tellNeighboursByPlaces() const { return hasPlaces && !isHovering && !isSlow; }
    /// Numbers mislead when the camera began again with 1 before the first photo that is left, or
    /// when as many first photos are gone as last lines. Times can't always tell: pauses may come
    /// at regular intervals. Nor can the places of a few photos.
    bool mislead() const
    {
        const bool mayBeginAgain = firstNumber + flights * MostExposures > 9999;
        return tellNeighboursByPlaces() ? endsShort && lost() > 0 : mayBeginAgain || lost() > 0;
    }
    /// Neither deleted photos nor a camera that counts on can hide whose they are.
    bool tellByPlaces() const
    {
        const bool isOnceThere =
            flights == 1 || !isOneFolder || (!isSameRoute && (names != Plain || countsOn));
        return tellNeighboursByPlaces() && placeLag < 0.3 && isOnceThere;
    }
};

/// The photos and MRK files of made-up drone flights, of which each photo's exposure is known: what
/// a program says of them can be judged. Times are seconds of Sunday 2024-04-28, GPS. The drone
/// rises by a metre a second, so that a camera's height tells the exposure, too.
class SimulatedCard {
public:
    struct Exposure {
        double second = 0;
        double latitude = 0, longitude = 0;
    };
    struct Flight {
        QString name, folder; // the MRK file is folder/name.MRK
        std::vector<Exposure> exposures;

        /// On the straight way between two exposures.
        Exposure at(double second) const
        {
            const auto next = std::ranges::lower_bound(exposures, second, {}, &Exposure::second);
            if (next == exposures.begin() || next == exposures.end())
                return {second, (next == exposures.end() ? next[-1] : *next).latitude,
                        (next == exposures.end() ? next[-1] : *next).longitude};
            const double part = (second - next[-1].second) / (next->second - next[-1].second);
            return {second, std::lerp(next[-1].latitude, next->latitude, part),
                    std::lerp(next[-1].longitude, next->longitude, part)};
        }
        std::vector<Exposure> trajectory() const
        {
            std::vector<Exposure> epochs;
            const double last = exposures.back().second + 2;
            for (double second = std::floor(exposures.front().second) - 1; second < last; ++second)
                epochs.push_back(at(second));
            return epochs;
        }
    };
    struct Photo {
        double second = 0; // of its exposure
        QByteArray content;
    };

    SimulatedCard(const CardHabits& habits, unsigned seed) : m_habits(habits), m_random(seed)
    {
        int number = habits.firstNumber;
        for (int i = 1; i <= habits.flights; ++i) {
            flights.push_back(
                {nameOfFlight(i), habits.isOneFolder ? "all" : "F" + QString::number(i),
                 habits.isSameRoute && i > 1 ? laterAgain(flights.front().exposures) : fly(i)});
            takePhotos(i, number);
            m_takeOff = flights.back().exposures.back().second + BatteryChange;
            number = habits.countsOn
                         ? number + int(flights.back().exposures.size()) - habits.lostShots
                         : 1;
        }
        copySome();
    }

    /// With a POS file beside each folder, whose point is named as the MRK file.
    void writeTo(const TempFolder& folder) const
    {
        for (const Flight& flight : flights) {
            folder.write(flight.folder + '/' + flight.name + ".MRK", m_mrk[flight.name]);
            folder.write(flight.name + ".txt", posFileOf(flight, {}));
        }
        for (const auto& [path, photo] : photos.asKeyValueRange())
            folder.write(path, photo.content);
    }

    /// How a trajectory was solved.
    struct Solution {
        double northError = 0;                   // of the base, and so of all epochs; metres
        double doubtfulFrom = 0, doubtfulTo = 0; // whole seconds
        QByteArray doubtful = {};                // without a text there are no epochs then

        QByteArray at(double second) const
        {
            return second >= doubtfulFrom && second < doubtfulTo ? doubtful : "固定";
        }
    };
    static QByteArray posFileOf(const Flight& flight, const Solution& solution)
    {
        QByteArray text = PosHeader(flight.name.toUtf8());
        for (const auto& [second, latitude, longitude] : flight.trajectory())
            if (const QByteArray quality = solution.at(second); !quality.isEmpty())
                text += PosLine(second, quality, latitude + solution.northError / MetresPerDegree,
                                longitude);
        return text;
    }

    std::vector<Flight> flights;
    QMap<QString, Photo> photos; // by path

    static constexpr double MetresPerDegree = 111320;

private:
    static constexpr double BatteryChange = 120;
    static constexpr int FewExposures = 20;

    double uniform(double low, double high)
    {
        return std::uniform_real_distribution(low, high)(m_random);
    }
    int draw(int low, int high) { return low + int(m_random() % (high - low + 1)); }

    QString localTime(double second, const char* format) const
    {
        constexpr int LeapSeconds = 18, Beijing = 8 * 3600;
        return QDateTime({2024, 4, 28}, QTime(0, 0))
            .addSecs(qint64(std::floor(second)) - LeapSeconds + Beijing + m_habits.clockError)
            .toString(format);
    }

    QString nameOfFlight(int flight) const
    {
        switch (m_habits.names) {
        case CardHabits::Timed:
            return QString("DJI_%1_%2_Timestamp")
                .arg(localTime(m_takeOff, "yyyyMMddHHmm"))
                .arg(flight, 3, 10, QChar('0'));
        case CardHabits::ByFlight:
            return QString("100_%1_Timestamp").arg(flight, 4, 10, QChar('0'));
        default:
            return QString("flight%1").arg(flight);
        }
    }

    QString nameOfPhoto(int flight, int number, double second, int lens) const
    {
        const QString digits = QString("%1").arg(number, 4, 10, QChar('0'));
        const QString suffix = m_habits.lenses > 1 ? QString("_") + "VT"[lens] : QString();
        switch (m_habits.names) {
        case CardHabits::Timed:
            return "DJI_" + localTime(second, "yyyyMMddHHmmss") + '_' + digits + '_' + "VT"[lens];
        case CardHabits::ByFlight:
            return QString("100_%1_").arg(flight, 4, 10, QChar('0')) + digits + suffix;
        default:
            return "DJI_" + digits + suffix;
        }
    }

    /// Strips to and fro, or one place.
    std::vector<Exposure> fly(int flight)
    {
        const int drawn = draw(FewExposures, CardHabits::MostExposures), perStrip = draw(8, 30);
        const int count = m_habits.endsShort && flight > 1 ? 5 + drawn % 8 : drawn;
        const double drawnInterval = uniform(1, 3), speed = uniform(4, 14);
        const double interval = m_habits.hasTimer ? std::round(drawnInterval) : drawnInterval;
        const double step = interval * (m_habits.isSlow ? speed / 8 : speed);
        const double spacing = uniform(15, 60), pause = m_habits.hasPauses ? uniform(3, 12) : 0;
        const double north = uniform(-500, 500), east = uniform(-500, 500);
        double second = m_takeOff + uniform(20, 60);
        std::vector<Exposure> exposures;
        for (int i = 0; i < count; ++i) {
            const int strip = i / perStrip, along = i % perStrip;
            const double way = step * (strip % 2 ? perStrip - 1 - along : along);
            const bool moves = !m_habits.isHovering;
            exposures.push_back({second, 30.5 + (north + moves * way) / MetresPerDegree,
                                 114.25 + (east + moves * spacing * strip) / MetresPerDegree});
            second += interval + (m_habits.hasTimer ? uniform(-0.02, 0.02) : uniform(0, 0.05)) +
                      (along + 1 == perStrip) * pause * uniform(1, 1.5);
        }
        return exposures;
    }

    std::vector<Exposure> laterAgain(std::vector<Exposure> exposures) const
    {
        const double later = m_takeOff - m_habits.takeOff;
        for (Exposure& exposure : exposures)
            exposure.second += later;
        return exposures;
    }

    bool isDeleted(int i, int count, const std::set<int>& amid) const
    {
        const bool isShort = count < FewExposures;
        return amid.contains(i) ||
               (!isShort && (i < m_habits.deletedFirst || i >= count - m_habits.deletedLast));
    }

    std::set<int> drawSome(int howMany, int count)
    {
        std::set<int> some;
        while (howMany-- > 0)
            some.insert(draw(0, count - 1));
        return some;
    }

    void takePhotos(int flight, int firstNumber)
    {
        const auto& [name, folder, exposures] = flights.back();
        const int count = int(exposures.size());
        const auto lost = drawSome(m_habits.lostLines, count),
                   amid = drawSome(m_habits.deletedAmid, count),
                   unsaved = drawSome(m_habits.lostShots, count);
        int number = firstNumber;
        for (int i = 0; i < count; ++i) {
            const Exposure& exposure = exposures[i];
            if (!lost.contains(i) && i < count - m_habits.lostLastLines)
                m_mrk[name] += MrkLine(QByteArray::number(i + 1), exposure.second,
                                       exposure.latitude, exposure.longitude);
            if (unsaved.contains(i))
                continue;
            const int own = (number++ - 1) % m_habits.lastNumber + 1;
            if (isDeleted(i, count, amid))
                continue;
            const bool isSplit = m_habits.splitAfter > 0 && i >= m_habits.splitAfter;
            for (int lens = 0; lens < m_habits.lenses; ++lens)
                addPhoto(folder + (isSplit ? "/more/" : "/") +
                             nameOfPhoto(flight, own, exposure.second + 0.2, lens),
                         {exposure.second, contentOf(flights.back(), exposure.second)});
        }
    }

    QByteArray contentOf(const Flight& flight, double second)
    {
        const Exposure known = flight.at(second - m_habits.placeLag);
        std::normal_distribution<double> error(0, m_habits.placeError / MetresPerDegree);
        const QByteArray place = m_habits.hasPlaces
                                     ? PlaceAttributes(known.latitude + error(m_random) +
                                                           m_habits.placeOffset / MetresPerDegree,
                                                       known.longitude + error(m_random))
                                     : QByteArray();
        const QByteArray time =
            m_habits.hasTimes
                ? ExifSegment(localTime(second + 0.2, "yyyy:MM:dd HH:mm:ss").toLatin1())
                : QByteArray();
        return "\xFF\xD8" + time + XmpSegment(place + GimbalAttributes("M3E", 0, -90)) +
               "\xFF\xDA" + QByteArray::number(m_random()); // the picture
    }

    /// A file manager gives a second file of one name a number.
    void addPhoto(const QString& stem, const Photo& photo)
    {
        QString path = stem;
        for (int copy = 2; photos.contains(path + ".JPG"); ++copy)
            path = stem + QString(" (%1)").arg(copy);
        photos[path + ".JPG"] = photo;
    }

    void copySome()
    {
        const auto originals = photos;
        for (const int i :
             drawSome(originals.isEmpty() ? 0 : m_habits.copies, int(originals.size()))) {
            const auto original = std::next(originals.begin(), i);
            addPhoto(original.key().chopped(4) + " - 副本", *original);
        }
    }

    CardHabits m_habits;
    std::mt19937 m_random;
    double m_takeOff = m_habits.takeOff; // of the next flight
    QMap<QString, QByteArray> m_mrk;     // by the flight's name
};

} // namespace JqTest
