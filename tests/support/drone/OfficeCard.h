#pragma once

#include "drone/SimulatedCard.h"

#include <QDir>

namespace JqTest {

/// A memory card's files in a folder of their own, where people tidy up: what each photo shows
/// stays known.
class OfficeCard {
public:
    /// One whose flights can be told apart by whoever knows only the files.
    explicit OfficeCard(unsigned number, double takeOff = 3600)
        : habits(draw(number, takeOff)), card(habits, number)
    {
        card.writeTo(folder);
        for (const auto& [path, photo] : card.photos.asKeyValueRange())
            photos[folder.path(path)] = photo.second;
    }

    /// One thing that people do to photos; `pick` gives a number below its argument. Returns what
    /// it was.
    QString tidy(const std::function<std::size_t(std::size_t)>& pick)
    {
        if (photos.isEmpty())
            return {};
        const auto paths = photos.keys();
        const QString path = paths[pick(paths.size())];
        const QFileInfo photo(path);
        const auto beside = [&](const QString& name) { return photo.path() + '/' + name + ".JPG"; };
        switch (pick(6)) {
        case 0:
            remove(path);
            return "删除 " + photo.fileName();
        case 1: {
            const auto count = std::min<std::size_t>(1 + pick(15), paths.size() - 1);
            for (std::size_t i = 0; i < count; ++i)
                remove(paths[i]);
            return QString("删除前 %1 张").arg(count);
        }
        case 2:
            copy(path, beside(photo.completeBaseName() + " - 副本"));
            return "复制 " + photo.fileName();
        case 3:
            copy(path, photo.path() + "/精选/" + photo.fileName());
            return "挑出 " + photo.fileName();
        case 4:
            rename(path, beside(Overview));
            return "改名 " + photo.fileName();
        default:
            for (const QString& each : paths)
                rename(each, QFileInfo(each).path() + "/王庄_" + QFileInfo(each).fileName());
            return "所有照片名前加“王庄_”";
        }
    }

    /// Whether enough photos are left whose places tell which exposure each is.
    bool tellsByPlaces() const
    {
        std::map<const SimulatedCard::Flight*, std::set<double>> exposures;
        for (const double second : photos)
            exposures[&flightOf(second)].insert(second);
        return habits.tellByPlaces() && exposures.size() == card.flights.size() &&
               std::ranges::all_of(
                   exposures, [](const auto& each) { return each.second.size() >= EnoughPhotos; });
    }

    const SimulatedCard::Flight& flightOf(double second) const
    {
        return *std::ranges::find_if(card.flights, [&](const auto& flight) {
            return second <= flight.exposures.back().second;
        });
    }
    /// Where the antenna was, for a trajectory with an epoch a second.
    SimulatedCard::Exposure placeAt(double second) const
    {
        const auto& flight = flightOf(second);
        const double whole = std::floor(second);
        const auto before = flight.at(whole), after = flight.at(whole + 1);
        return {second, std::lerp(before.latitude, after.latitude, second - whole),
                std::lerp(before.longitude, after.longitude, second - whole)};
    }

    /// Of a slow flight, for rough places to tell them apart.
    static constexpr std::size_t EnoughPhotos = 35;
    static constexpr char Overview[] = "村口"; // a photo that was renamed, without its number

    TempFolder folder;
    const CardHabits habits;
    const SimulatedCard card;
    QMap<QString, double> photos; // the second of the exposure, by path

private:
    void remove(const QString& path)
    {
        QFile::remove(path);
        photos.remove(path);
    }
    void copy(const QString& path, const QString& to)
    {
        QDir().mkpath(QFileInfo(to).path());
        if (QFile::copy(path, to))
            photos[to] = photos.value(path);
    }
    void rename(const QString& path, const QString& to)
    {
        if (path == to)
            return;
        copy(path, to);
        remove(path);
    }

    static CardHabits draw(unsigned number, double takeOff)
    {
        std::mt19937 random(number);
        for (;;) {
            auto habits = CardHabits::Random(random);
            habits.takeOff = takeOff;
            if (!habits.mislead())
                return habits;
        }
    }
};

} // namespace JqTest
