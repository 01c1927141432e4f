#pragma once

#include "pointcloud/PointCloudProfileRecords.h"
#include "pointcloud/PointCloudRecords.h"

#include <cmath>

namespace JqAlgorithm {

/// The rectangle on the ground whose points make a profile. Its edges belong to it.
struct ProfileBand {
    double startX = 0;
    double startY = 0;
    double length = 0;
    double ux = 0; // the direction, of length 1
    double uy = 0;
    double halfWidth = 0;
    JqDomain::MapExtent box; // holds the whole band

    double Along(double x, double y) const { return ux * (x - startX) + uy * (y - startY); }
    double Across(double x, double y) const { return ux * (y - startY) - uy * (x - startX); }

    bool Contains(double x, double y) const
    {
        const double along = Along(x, y);
        return std::abs(Across(x, y)) <= halfWidth && along >= 0 && along <= length;
    }
    bool Contains(const JqDomain::MapExtent& range) const;
    /// False only when no point of the range is in the band.
    bool MayTouch(const JqDomain::MapExtent& range) const;
};

/// Throws the user's text for a line or width that makes no profile.
ProfileBand NormalizeProfileRequest(const JqDomain::PointCloudProfileRequest& request);

/// Not yet successful, with the request's line and width.
JqDomain::PointCloudProfileResult
StartProfileResult(const JqDomain::PointCloudProfileRequest& request);

/// Appends the point if it lies in the band. It may be any record with the fields of a point.
void AppendProfilePoint(const ProfileBand& band, const auto& point,
                        std::vector<JqDomain::PointCloudProfilePoint>& profile)
{
    if (band.Contains(point.x, point.y) && std::isfinite(point.z))
        profile.push_back({band.Along(point.x, point.y), point.z, point.red, point.green,
                           point.blue, point.intensity, point.sourceIndex, point.classification,
                           point.returnNumber});
}

} // namespace JqAlgorithm
