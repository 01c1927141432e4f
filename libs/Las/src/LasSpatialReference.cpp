#include "LasSpatialReference.h"

#include "GdalSpatialReference.h"
#include "LasGeoKeys.h"

#include <cpl_conv.h>
#include <ogr_spatialref.h>

namespace Las {
namespace {

constexpr std::uint16_t WktRecordId = 2112;

/// Empty when the text doesn't parse.
OGRSpatialReference Parse(const std::string& wkt)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    if (wkt.empty() || system.importFromWkt(wkt.c_str()) != OGRERR_NONE)
        system.Clear();
    system.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    return system;
}

bool AreSame(const OGRSpatialReference& a, const OGRSpatialReference& b)
{
    const bool bothNameHeights = a.IsVertical() && b.IsVertical();
    return JqGdal::IsSameHorizontalSystem(a, b) && (!bothNameHeights || a.IsSameVertCS(&b));
}

std::optional<int> StatedEpsgCode(const OGRSpatialReference& system)
{
    const char* authority = system.GetAuthorityName(nullptr);
    const char* code = system.GetAuthorityCode(nullptr);
    if (!authority || !code || !EQUAL(authority, "EPSG"))
        return std::nullopt;
    return std::atoi(code);
}

std::optional<int> MatchingEpsgCode(const OGRSpatialReference& system)
{
    int count = 0;
    const std::unique_ptr<OGRSpatialReferenceH, decltype(&OSRFreeSRSArray)> matches(
        system.FindMatches(nullptr, &count, nullptr), OSRFreeSRSArray);
    for (int i = 0; i < count; ++i) {
        const OGRSpatialReference& match = *OGRSpatialReference::FromHandle(matches.get()[i]);
        if (StatedEpsgCode(match) && AreSame(system, match))
            return StatedEpsgCode(match);
    }
    return std::nullopt;
}

} // namespace

SpatialReference SpatialReference::FromEpsg(int code)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    return SpatialReference(system.importFromEPSG(code) == OGRERR_NONE ? ExportWkt(system) : "");
}

bool SpatialReference::IsValid() const
{
    return !Parse(m_wkt).IsEmpty();
}

bool SpatialReference::IsProjected() const
{
    return Parse(m_wkt).IsProjected();
}

bool SpatialReference::IsSame(const SpatialReference& other) const
{
    if (m_wkt == other.m_wkt)
        return true;
    const OGRSpatialReference mine = Parse(m_wkt);
    const OGRSpatialReference theirs = Parse(other.m_wkt);
    return !mine.IsEmpty() && !theirs.IsEmpty() && AreSame(mine, theirs);
}

std::optional<int> SpatialReference::HorizontalEpsgCode() const
{
    OGRSpatialReference system = Parse(m_wkt);
    if (system.IsEmpty())
        return std::nullopt;
    system.StripVertical();
    const auto stated = StatedEpsgCode(system);
    return stated ? stated : MatchingEpsgCode(system);
}

std::string SpatialReference::Description() const
{
    const auto code = HorizontalEpsgCode();
    return code ? "EPSG:" + std::to_string(*code) : m_wkt;
}

std::string SpatialReference::ProjectedName() const
{
    const OGRSpatialReference system = Parse(m_wkt);
    const char* name = system.GetAttrValue("PROJCS");
    return name ? name : "";
}

std::optional<double> SpatialReference::CentralMeridian() const
{
    const OGRSpatialReference system = Parse(m_wkt);
    if (!system.IsProjected())
        return std::nullopt;
    OGRErr status = OGRERR_NONE;
    const double degrees = system.GetNormProjParm(SRS_PP_CENTRAL_MERIDIAN, 0, &status);
    return status == OGRERR_NONE ? std::optional(degrees) : std::nullopt;
}

SpatialReference ReadSpatialReference(const Header& header)
{
    const SpatialReference recorded = WktRecordSpatialReference(header);
    return recorded.IsValid() ? recorded : SpatialReference(GeoKeysToWkt(header));
}

SpatialReference DeclaredSpatialReference(const Header& header)
{
    return header.globalEncoding & Header::WktBit ? WktRecordSpatialReference(header)
                                                  : SpatialReference(GeoKeysToWkt(header));
}

SpatialReference WktRecordSpatialReference(const Header& header)
{
    const VariableRecord* record = header.FindRecord(ProjectionUserId, WktRecordId);
    return SpatialReference(record ? LoadText(record->data.data(), record->data.size()) : "");
}

void SetSpatialReference(Header& header, const SpatialReference& system)
{
    if (!system.IsEmpty() && !system.IsValid())
        throw Error("坐标系无法写入 LAS 文件");
    std::erase_if(header.records, [](const VariableRecord& record) {
        return record.userId == ProjectionUserId || record.recordId == WktRecordId;
    });
    const bool usesKeys = !header.layout.format.IsExtended();
    header.globalEncoding &= ~Header::WktBit;
    if (!usesKeys)
        header.globalEncoding |= Header::WktBit;
    if (system.IsEmpty())
        return;

    if (usesKeys)
        std::ranges::move(MakeGeoKeyRecords(Parse(system.Wkt())),
                          std::back_inserter(header.records));
    // Beside the keys too, which can't say everything.
    const char* text = system.Wkt().c_str();
    header.records.push_back(
        {ProjectionUserId, WktRecordId, "OGC WKT", Bytes(text, text + system.Wkt().size() + 1)});
}

} // namespace Las
