#include "gnss/document/ObservationFileJson.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/document/LenientJson.h"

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

QJsonObject SiteToJson(const auto& site)
{
    QJsonObject object;
    SiteMembers(MemberWriter(object), site);
    object.insert(u"antennaDelta", NumbersToJson(site.antennaDelta));
    object.insert(u"position", NumbersToJson(site.position));
    return object;
}

void ReadSite(const QJsonObject& object, auto& site)
{
    SiteMembers(MemberReader(object), site);
    AntennaMembers(MemberReader(object), site);
    site.position = ReadCoordinateTriple(object[u"position"]);
    site.antennaDelta = ReadCoordinateTriple(object[u"antennaDelta"]);
}

QJsonObject OccupationToJson(const ObservationOccupation& occupation)
{
    QJsonObject object = SiteToJson(occupation);
    AntennaMembers(MemberWriter(object), occupation);
    return object;
}

ObservationOccupation OccupationFromJson(const QJsonObject& object)
{
    ObservationOccupation occupation;
    ReadSite(object, occupation);
    Require(!occupation.station.empty() && IsValidGpsPeriod(occupation.startGps, occupation.endGps),
            "记录点身份或时间无效");
    return occupation;
}

} // namespace

QJsonObject ObservationFileToJson(const ObservationFile& file)
{
    QJsonObject object = SiteToJson(file);
    const MemberWriter member(object);
    FileMembers(member, file);

    QJsonObject counts;
    for (const auto& [key, count] : file.satelliteCounts)
        counts.insert(QString::fromStdString(key), count);
    object.insert(u"satelliteCounts", counts);

    const auto unlessEmpty = [&member](const char* key, const auto& value) {
        if (!value.empty())
            member(key, value);
    };
    AntennaMembers(unlessEmpty, file);
    unlessEmpty("importWarnings", file.importWarnings);
    if (!file.occupations.empty())
        object.insert(u"occupations", RecordsToJson(file.occupations, OccupationToJson));
    if (file.recordPoint)
        RecordPointMembers(member, file);
    return object;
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
    Require(!file.id.empty() && !file.station.empty() &&
                IsValidGpsPeriod(file.startGps, file.endGps),
            "观测记录身份或时间无效");
    return file;
}

} // namespace JqIO::Gnss
