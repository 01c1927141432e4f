#include "levelling/Dl502Text.h"

#include "Errors.h"
#include "files/TextFile.h"
#include "levelling/Dl502Sections.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace JqIO {
namespace {

using namespace JqDomain;
using JqShared::FormatFixedNumber;

enum Field { NameField = 1, SideField = 4, DistanceField, ReadingField, FieldsNeeded };

constexpr char BackSide = '1';
constexpr char ForeSide = '2';
constexpr std::size_t ReadingsPerStation = 4;

std::optional<double> Number(const QString& field)
{
    return JqShared::FieldAs<double>(field.trimmed().toStdString());
}

std::optional<Dl502Reading> ParseReading(const QStringList& fields)
{
    const auto distance = Number(fields[DistanceField]);
    const auto reading = Number(fields[ReadingField]);
    if (!distance || !reading)
        return std::nullopt;
    return Dl502Reading{fields[NameField].trimmed().toStdString(), *distance, *reading};
}

struct SidedReading {
    bool isBack = false;
    Dl502Reading reading;
};
using Readings = std::span<const SidedReading>;

/// Two readings of one back point and two of one fore point, in any order.
std::optional<Dl502Station> StationOf(Readings readings, int number)
{
    std::vector<Dl502Reading> back, fore;
    for (const auto& [isBack, reading] : readings)
        (isBack ? back : fore).push_back(reading);
    if (back.size() != 2 || fore.size() != 2 || back[0].pointName != back[1].pointName ||
        fore[0].pointName != fore[1].pointName)
        return std::nullopt;
    return Dl502Station{back[0], back[1], fore[0], fore[1], number};
}

/// Which station lacks a reading, from 0. When one is missing, all other stations are whole, and
/// the two readings of each point agree: elsewhere the instrument stood at another height.
std::size_t FindIncompleteStation(Readings readings)
{
    const std::size_t count = (readings.size() + ReadingsPerStation - 1) / ReadingsPerStation;
    const auto disagreement = [&](std::size_t lost) -> std::optional<double> {
        double sum = 0;
        for (std::size_t i = 0; i < count; ++i) {
            if (i == lost)
                continue;
            const std::size_t start = i * ReadingsPerStation - (i > lost ? 1 : 0);
            const auto station = StationOf(readings.subspan(start, ReadingsPerStation), 0);
            if (!station)
                return std::nullopt;
            sum += std::abs(station->back1.staffReading - station->back2.staffReading) +
                   std::abs(station->fore1.staffReading - station->fore2.staffReading);
        }
        return sum;
    };

    std::optional<std::pair<double, std::size_t>> best;
    if (readings.size() % ReadingsPerStation == ReadingsPerStation - 1)
        for (std::size_t lost = 0; lost < count; ++lost)
            if (const auto sum = disagreement(lost); sum && (!best || *sum < best->first))
                best = {*sum, lost};
    if (best)
        return best->second;
    std::size_t first = 0; // more is missing: the first that can't be a station
    while ((first + 1) * ReadingsPerStation <= readings.size() &&
           StationOf(readings.subspan(first * ReadingsPerStation, ReadingsPerStation), 0))
        ++first;
    return first;
}

std::vector<Dl502Station> StationsOf(Readings readings)
{
    std::vector<Dl502Station> stations;
    for (std::size_t i = 0; i < readings.size(); i += ReadingsPerStation) {
        const auto station =
            StationOf(readings.subspan(i, std::min(ReadingsPerStation, readings.size() - i)),
                      int(stations.size()) + 1);
        if (!station)
            ThrowRuntimeError(QString("第 %1 测站前后视读数不成对，请检查原始数据")
                                  .arg(FindIncompleteStation(readings) + 1));
        stations.push_back(*station);
    }
    return stations;
}

} // namespace

Dl502ReadResult ParseDl502Text(QStringView text)
{
    // Anywhere, so that the mark still counts after files were joined or saved by a spreadsheet.
    Dl502ReadResult result{.isSimulated = text.contains(QString(SimulatedDataMark))};
    std::vector<SidedReading> readings;
    int dataLines = 0;
    for (const QString& line : SplitLines(text)) {
        const QStringList fields = line.split(',');
        if (fields.size() < FieldsNeeded)
            continue;
        ++dataLines;
        const QString side = fields[SideField].trimmed();
        const auto reading = ParseReading(fields);
        if (!reading || (side != QChar(BackSide) && side != QChar(ForeSide)))
            continue;
        readings.push_back({side == QChar(BackSide), *reading});
    }
    result.stations = StationsOf(readings);
    result.message = QString("DL502 数据文件解析完成，共 %1 个测站，%2 行数据。")
                         .arg(result.stations.size())
                         .arg(dataLines)
                         .toStdString();
    result.success = true;
    return result;
}

std::string FormatSimulatedDl502Text(std::span<const Dl502Station> stations)
{
    std::string text = std::string(SimulatedDataMark) + '\n';
    int lineNumber = 0;
    double height = 0;
    const auto addLine = [&](const Dl502Reading& reading, char side) {
        text += QString::number(++lineNumber).rightJustified(4, '0').toStdString() + ',' +
                reading.pointName + ",0,1," + side + ',' +
                FormatFixedNumber(reading.sightDistance, 2) + ',' +
                FormatFixedNumber(reading.staffReading, 5) + ',' + FormatFixedNumber(height, 5) +
                ",\n";
    };
    for (const Dl502Station& station : stations) {
        addLine(station.back1, BackSide);
        addLine(station.back2, BackSide);
        height += JqAlgorithm::RunOf(station).heightDifference;
        addLine(station.fore1, ForeSide);
        addLine(station.fore2, ForeSide);
    }
    return text;
}

} // namespace JqIO
