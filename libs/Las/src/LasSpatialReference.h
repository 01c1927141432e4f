#pragma once

#include "LasHeader.h"

#include <optional>

namespace Las {

/// A coordinate system, held as its WKT. A plain value that any thread may use. Each question
/// parses the text anew, so ask once per file, not per point.
class SpatialReference {
public:
    SpatialReference() = default;
    explicit SpatialReference(std::string wkt) : m_wkt(std::move(wkt)) {}
    /// Empty for a code that is not known.
    static SpatialReference FromEpsg(int code);

    const std::string& Wkt() const { return m_wkt; }
    bool IsEmpty() const { return m_wkt.empty(); }
    bool IsValid() const;
    bool IsProjected() const;
    /// By meaning, not by text: the same horizontal system, and no two different height systems.
    /// A cloud that names none goes with any.
    bool IsSame(const SpatialReference& other) const;

    /// Of the horizontal part, also when the text describes a registered system without its code.
    std::optional<int> HorizontalEpsgCode() const;
    /// "EPSG:4547" where there is a code, else the WKT.
    std::string Description() const;
    /// Empty unless projected.
    std::string ProjectedName() const;
    std::optional<double> CentralMeridian() const;

private:
    std::string m_wkt;
};

/// From the WKT record when it is readable, else from the GeoTIFF keys; empty without either.
SpatialReference ReadSpatialReference(const Header& header);
/// What the header itself points to: the WKT record when its WKT bit is set, else the keys.
SpatialReference DeclaredSpatialReference(const Header& header);
/// The text of the WKT record, whatever the header says; it need not be valid.
SpatialReference WktRecordSpatialReference(const Header& header);

/// Replaces the header's coordinate system, in the form that its point format asks for: call it
/// after choosing the format. An empty one removes it. Throws Error for an invalid one.
void SetSpatialReference(Header& header, const SpatialReference& system);

} // namespace Las
