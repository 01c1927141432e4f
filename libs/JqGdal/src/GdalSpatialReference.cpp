#include "GdalSpatialReference.h"

#include <cmath>

namespace JqGdal {
namespace {

void KeepEastAndNorth(OGRSpatialReference& system)
{
    system.StripVertical();
    system.DemoteTo2D(nullptr);
    if (system.IsProjected())
        system.SetAxes("PROJCS", "Easting", OAO_East, "Northing", OAO_North);
}

/// False when it isn't registered.
bool ReadRegistered(const OGRSpatialReference& system, OGRSpatialReference& registered)
{
    const char* authority = system.GetAuthorityName(nullptr);
    const char* code = system.GetAuthorityCode(nullptr);
    return authority && code &&
           ReadUntrustedSystem(std::string(authority) + ':' + code, registered);
}

/// The datum's own system, in degrees. A TIFF may hold its name and no code.
bool ReadRegisteredDatum(const OGRSpatialReference& system, OGRSpatialReference& registered)
{
    constexpr int SameButForTheName = 90;
    OGRSpatialReference datum;
    if (datum.CopyGeogCSFrom(&system) != OGRERR_NONE)
        return false;
    OGRSpatialReference* match = datum.FindBestMatch(SameButForTheName, "EPSG", nullptr);
    const bool found = match && ReadRegistered(*match, registered);
    if (match)
        match->Release();
    return found;
}

/// Eastings of a few kilometres lie there. Zones are half as wide.
bool IsFarFromMeridian(const OGRSpatialReference& system, double longitude)
{
    constexpr double Farthest = 4;
    const char* method = system.GetAttrValue("PROJECTION");
    const double meridian = system.GetNormProjParm(SRS_PP_CENTRAL_MERIDIAN, longitude);
    return method && EQUAL(method, SRS_PT_TRANSVERSE_MERCATOR) &&
           std::abs(std::remainder(longitude - meridian, 360)) > Farthest;
}

} // namespace

bool ReadUntrustedSystem(const std::string& text, OGRSpatialReference& system)
{
    return !text.empty() &&
           system.SetFromUserInput(text.c_str(),
                                   OGRSpatialReference::SET_FROM_USER_INPUT_LIMITATIONS_get()) ==
               OGRERR_NONE;
}

bool IsSameHorizontalSystem(OGRSpatialReference a, OGRSpatialReference b)
{
    KeepEastAndNorth(a);
    KeepEastAndNorth(b);
    const char* const options[] = {"IGNORE_DATA_AXIS_TO_SRS_AXIS_MAPPING=YES", nullptr};
    return a.IsSame(&b, options);
}

bool LieOnOnePlane(const std::string& a, const std::string& b)
{
    OGRSpatialReference first, second;
    if (!ReadUntrustedSystem(a, first) || !ReadUntrustedSystem(b, second))
        return false;
    first.StripVertical();
    second.StripVertical();
    constexpr double likeCgcs2000 = 1; // on the semi-major axis; the older datums differ by more
    if (std::abs(first.GetSemiMajor() - second.GetSemiMajor()) < likeCgcs2000)
        second.CopyGeogCSFrom(&first);
    return IsSameHorizontalSystem(std::move(first), std::move(second));
}

bool IsUsedAt(const OGRSpatialReference& system, double longitude, double latitude)
{
    constexpr double Beyond = 3;
    OGRSpatialReference registered;
    double west = 0, south = 0, east = 0, north = 0;
    if (!ReadRegistered(system, registered)) {
        if (IsFarFromMeridian(system, longitude))
            return false;
        if (!ReadRegisteredDatum(system, registered))
            return true;
    }
    if (!registered.GetAreaOfUse(&west, &south, &east, &north, nullptr))
        return true;
    const bool crossesDateLine = west > east;
    return latitude >= south - Beyond && latitude <= north + Beyond &&
           (crossesDateLine || (longitude >= west - Beyond && longitude <= east + Beyond));
}

std::string WktOf(const OGRSpatialReference& system)
{
    char* text = nullptr;
    const std::string wkt = system.exportToWkt(&text) == OGRERR_NONE && text ? text : "";
    CPLFree(text);
    return wkt;
}

} // namespace JqGdal
