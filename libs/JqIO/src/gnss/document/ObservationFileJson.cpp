#include "gnss/document/ObservationFileJson.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/document/LenientJson.h"

#include <algorithm>
#include <cmath>

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

/// What a file and an occupation both say of the place where the antenna stood.
void SiteMembers(auto member, auto& site)
{
    member("endGps", site.endGps);
    member("hasAntennaDelta", site.hasAntennaDelta);
    member("hasMeasuredHeight", site.hasMeasuredHeight);
    member("hasPosition", site.hasPosition);
    member("measuredHeight", site.measuredHeight);
    member("measurementMethod", site.measurementMethod);
    member("startGps", site.startGps);
    member("station", site.station);
}

void FileMembers(auto member, auto& file)
{
    member("antenna", file.antenna);
    member("cacheId", file.cacheId);
    member("endUtc", file.endUtc);
    member("fingerprint", file.fingerprint);
    member("id", file.id);
    member("interval", file.interval);
    member("mode", file.mode);
    member("name", file.name);
    member("navigation", file.navigation);
    member("originalHeader", file.originalHeader);
    member("path", file.path);
    member("receiver", file.receiver);
    member("receiverSerial", file.receiverSerial);
    member("signalTypes", file.signalTypes);
    member("startUtc", file.startUtc);
    member("status", file.status);
    member("timeSystem", file.timeSystem);
    member("version", file.version);
}

void AntennaMembers(auto member, auto& site)
{
    member("antennaHeightReference", site.antennaHeightReference);
    member("antennaSnapshot", site.antennaSnapshot);
}

void RecordPointMembers(auto member, auto& file)
{
    member("recordIndex", file.recordIndex);
    member("recordPoint", file.recordPoint);
}

void WriteSite(const auto& member, const auto& site)
{
    SiteMembers(member, site);
    member("antennaDelta", site.antennaDelta);
    member("position", site.position);
}

void CheckSite(const auto& site, const char* invalidText)
{
    Require(!site.station.empty() && IsValidGpsPeriod(site.startGps, site.endGps), invalidText);
    for (const Triple& numbers : {site.position, site.antennaDelta})
        Require(std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); }),
                "观测坐标必须为有限数值");
}

void CheckOccupation(const ObservationOccupation& occupation)
{
    CheckSite(occupation, "记录点身份或时间无效");
}

void ReadSite(const QJsonObject& object, auto& site)
{
    SiteMembers(MemberReader(object), site);
    AntennaMembers(MemberReader(object), site);
    site.position = ReadCoordinateTriple(object[u"position"]);
    site.antennaDelta = ReadCoordinateTriple(object[u"antennaDelta"]);
}

void WriteFile(const auto& member, const ObservationFile& file)
{
    WriteSite(member, file);
    FileMembers(member, file);
    member.Object("satelliteCounts", [&](const auto& counts) {
        for (const auto& [system, count] : file.satelliteCounts)
            counts(system.c_str(), count);
    });

    const auto unlessEmpty = [&member](const char* key, const auto& value) {
        if (!value.empty())
            member(key, value);
    };
    AntennaMembers(unlessEmpty, file);
    unlessEmpty("importWarnings", file.importWarnings);
    if (!file.occupations.empty())
        member.Records("occupations", file.occupations,
                       [](const auto& point, const ObservationOccupation& occupation) {
                           WriteSite(point, occupation);
                           AntennaMembers(point, occupation);
                       });
    if (file.recordPoint)
        RecordPointMembers(member, file);
}

ObservationOccupation OccupationFromJson(const QJsonObject& object)
{
    ObservationOccupation occupation;
    ReadSite(object, occupation);
    CheckOccupation(occupation);
    return occupation;
}

} // namespace

QJsonObject ObservationFileToJson(const ObservationFile& file)
{
    return MemberWriter::Written([&](const MemberWriter& member) { WriteFile(member, file); });
}

void WriteObservationFile(const JsonTextWriter& member, const ObservationFile& file)
{
    WriteFile(member, file);
}

void CheckObservationFile(const ObservationFile& file)
{
    Require(!file.id.empty(), "观测记录身份或时间无效");
    CheckSite(file, "观测记录身份或时间无效");
    std::ranges::for_each(file.occupations, CheckOccupation);
}

ObservationFile ObservationFileFromJson(const QJsonObject& object)
{
    ObservationFile file;
    const MemberReader member(object);
    FileMembers(member, file);
    RecordPointMembers(member, file);
    member("importWarnings", file.importWarnings);

    AppendRecordsFromJson(object[u"occupations"], file.occupations, OccupationFromJson);
    if (!file.occupations.empty())
        file.mode = ObservationMode::Kinematic;

    const QJsonObject counts = object[u"satelliteCounts"].toObject();
    for (auto count = counts.begin(); count != counts.end(); ++count)
        file.satelliteCounts[count.key().toStdString()] = count.value().toInt();

    ReadSite(object, file);
    CheckObservationFile(file);
    return file;
}

} // namespace JqIO::Gnss
