#include "levelling/HvsText.h"

#include "text/TextColumns.h"
#include "text/TextFields.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace JqAlgorithm {
namespace {

using JqDomain::TriangleHeightObservation;
using Fields = std::span<const std::string_view>;

constexpr std::size_t ShotFields = 6;
constexpr std::size_t StationFields = 3; // "STATION", name, instrument height; then a shot

std::optional<TriangleHeightObservation> ParseShot(Fields fields)
{
    if (fields.size() < ShotFields)
        return std::nullopt;
    const auto horizontal = JqShared::LeadingNumber(fields[2]);
    const auto zenith = JqShared::LeadingNumber(fields[3]);
    const auto slope = JqShared::LeadingNumber(fields[4]);
    const auto targetHeight = JqShared::LeadingNumber(fields[5]);
    if (!horizontal || !zenith || !slope || !targetHeight)
        return std::nullopt;
    return TriangleHeightObservation{.pointName = std::string(fields[0]),
                                     .code = std::string(fields[1]),
                                     .horizontalAngle = *horizontal,
                                     .zenithAngle = *zenith,
                                     .slopeDistance = *slope,
                                     .targetHeight = *targetHeight};
}

/// Counts even when its numbers don't: without it, two set-ups would run together.
TriangleHeightObservation ParseStation(Fields fields)
{
    auto station = ParseShot(fields.subspan(StationFields)).value_or(TriangleHeightObservation());
    station.isStation = true;
    station.pointName.clear();
    station.stationName = fields[1];
    station.instrumentHeight = JqShared::LeadingNumber(fields[2]).value_or(0);
    station.stationTargetName = fields[3];
    return station;
}

std::string GeneralNotation(double number, int digits)
{
    char text[32];
    return {text,
            std::to_chars(text, std::end(text), number, std::chars_format::general, digits).ptr};
}

/// Six digits where they are enough, which is how older files spell every number.
std::string NumberField(double number)
{
    const std::string brief = GeneralNotation(number, 6);
    return ',' + (JqShared::LeadingNumber(brief) == number ? brief : GeneralNotation(number, 10));
}

} // namespace

std::vector<TriangleHeightObservation> ParseHvsText(std::string_view text,
                                                    std::vector<std::string>& warnings)
{
    std::vector<TriangleHeightObservation> observations;
    for (const std::string_view line : JqShared::SplitNonEmptyLines(text)) {
        auto fields = JqShared::SplitFields(line);
        if (JqShared::AsciiUpper(fields[0]) == "STATION") {
            fields.resize(std::max(fields.size(), StationFields + ShotFields)); // typed by hand
            observations.push_back(ParseStation(fields));
        } else if (const auto shot = ParseShot(fields)) {
            observations.push_back(*shot);
        } else {
            warnings.push_back("HVS 记录不完整，已忽略：" + std::string(line));
        }
    }
    return observations;
}

std::string FormatHvsText(std::span<const TriangleHeightObservation> observations)
{
    std::string text;
    for (const auto& record : observations) {
        if (record.isStation)
            text += "STATION," + record.stationName + NumberField(record.instrumentHeight) + ',';
        text += (record.isStation ? record.stationTargetName : record.pointName) + ',' +
                record.code + NumberField(record.horizontalAngle) +
                NumberField(record.zenithAngle) + NumberField(record.slopeDistance) +
                NumberField(record.targetHeight) + "\r\n";
    }
    return text;
}

} // namespace JqAlgorithm
