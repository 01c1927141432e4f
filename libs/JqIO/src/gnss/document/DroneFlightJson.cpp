#include "gnss/document/DroneFlightJson.h"

#include "Errors.h"
#include "gnss/document/LenientJson.h"

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

void PhotoMembers(auto member, auto& photo)
{
    member("gps", photo.gps);
    member("hasPose", photo.hasPose);
    member("hasSourceCoordinate", photo.hasSourceCoordinate);
    member("key", photo.key);
    member("message", photo.message);
    member("path", photo.path);
    member("pitch", photo.pitch);
    member("roll", photo.roll);
    member("status", photo.status);
    member("valid", photo.valid);
    member("yaw", photo.yaw);
}

void FlightMembers(auto member, auto& flight)
{
    member("autoMatchAfterProcessing", flight.autoMatchAfterProcessing);
    member("message", flight.message);
    member("mrkPath", flight.mrkPath);
    member("photoDirectory", flight.photoDirectory);
    member("signature", flight.signature);
    member("taskId", flight.taskId);
}

void WritePhoto(const JsonTextWriter& member, const DronePhoto& photo)
{
    PhotoMembers(member, photo);
    member("coordinate", photo.coordinate);
    member("sourceCartesian", photo.sourceCartesian);
    member("sourceGeodetic", photo.sourceGeodetic);
}

void WriteFlight(const JsonTextWriter& member, const DroneFlight& flight)
{
    FlightMembers(member, flight);
    member.Records("photos", flight.photos, WritePhoto);
}

/// Only the shape is checked: an element that is no number reads as 0.
Triple ReadPhotoTriple(const QJsonValue& value, const char* malformed)
{
    const QJsonArray array = value.toArray();
    Require(array.size() == 3, malformed);
    return {array[0].toDouble(), array[1].toDouble(), array[2].toDouble()};
}

DronePhoto PhotoFromJson(const QJsonObject& object)
{
    DronePhoto photo;
    PhotoMembers(MemberReader(object), photo);
    photo.coordinate = ReadPhotoTriple(object[u"coordinate"], "照片坐标结构无效");
    if (photo.hasSourceCoordinate) {
        photo.sourceGeodetic = ReadPhotoTriple(object[u"sourceGeodetic"], "照片源坐标结构无效");
        photo.sourceCartesian = ReadPhotoTriple(object[u"sourceCartesian"], "照片源坐标结构无效");
    }
    return photo;
}

DroneFlight FlightFromJson(const QJsonObject& object)
{
    DroneFlight flight;
    FlightMembers(MemberReader(object), flight);
    AppendRecordsFromJson(object[u"photos"], flight.photos, PhotoFromJson);
    return flight;
}

} // namespace

void WriteDroneFlights(const JsonTextWriter& drone, const Project& project)
{
    drone.Records("flights", project.droneFlights, WriteFlight);
}

void ReadDroneFlights(const QJsonObject& drone, Project& project)
{
    AppendRecordsFromJson(drone[u"flights"], project.droneFlights, FlightFromJson);
}

} // namespace JqIO::Gnss
