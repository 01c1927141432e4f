#include "levelling/Dl502Text.h"

#include "Errors.h"
#include "files/TextFile.h"
#include "levelling/LevellingSections.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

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

/// The readings of a station, which may come in any order.
struct OpenStation {
    std::vector<Dl502Reading> back;
    std::vector<Dl502Reading> fore;

    std::size_t Count() const { return back.size() + fore.size(); }

    Dl502Station Close(int number) const
    {
        if (back.size() != 2 || back[0].pointName != back[1].pointName ||
            fore[0].pointName != fore[1].pointName)
            ThrowRuntimeError(QString("第 %1 测站前后视读数不成对，请检查原始数据").arg(number));
        return {back[0], back[1], fore[0], fore[1], number};
    }
};

} // namespace

Dl502ReadResult ParseDl502Text(QStringView text)
{
    // Anywhere, so that the mark still counts after files were joined or saved by a spreadsheet.
    Dl502ReadResult result{.isSimulated = text.contains(QString(SimulatedDataMark))};
    OpenStation open;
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
        if (result.stations.empty() && result.startPoint.empty())
            result.startPoint = reading->pointName;
        (side == QChar(BackSide) ? open.back : open.fore).push_back(*reading);
        if (open.Count() == ReadingsPerStation) {
            result.stations.push_back(open.Close(int(result.stations.size()) + 1));
            open = {};
        }
    }
    JqAlgorithm::MarkSectionEnds(result.stations);

    if (open.Count() > 0)
        result.warnings.push_back(
            QString("数据行数不是4的倍数，最后 %1 条记录未处理").arg(open.Count()).toStdString());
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
