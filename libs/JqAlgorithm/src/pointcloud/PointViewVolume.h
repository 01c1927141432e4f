#pragma once

#include "pointcloud/PointCloudRecords.h"

namespace JqAlgorithm {

/// The part of space that a query asks for: a range on the ground, perhaps narrowed to what a
/// camera sees. Depth is not tested.
class PointViewVolume {
public:
    struct Clip {
        double x, y, w;
    };

    /// From the request of a package or of a cloud in memory.
    template <class Request>
    static PointViewVolume Of(const Request& request)
    {
        PointViewVolume volume;
        volume.m_range = request.Range();
        volume.m_hasCamera = request.useViewFrustum;
        volume.m_matrix = request.viewProjection;
        volume.m_extent = request.clipExtent;
        return volume;
    }

    Clip Project(double x, double y, double z) const
    {
        const auto& m = m_matrix;
        return {x * m[0] + y * m[4] + z * m[8] + m[12], x * m[1] + y * m[5] + z * m[9] + m[13],
                x * m[3] + y * m[7] + z * m[11] + m[15]};
    }

    bool Contains(double x, double y, double z) const
    {
        return m_range.Contains(x, y) && (!m_hasCamera || ClipOutcode(x, y, z) == 0);
    }

    /// True only when every point of the box is inside.
    bool Contains(const JqDomain::PointCloudBounds& box) const
    {
        return m_range.Contains(box.Range()) && CornerOutcodes(box).any == 0;
    }

    /// False only when no point of the box is inside.
    bool MayTouch(const JqDomain::PointCloudBounds& box) const
    {
        return !m_range.Misses(box.Range()) && CornerOutcodes(box).all == 0;
    }

private:
    struct Outcodes {
        unsigned any, all;
    };

    /// A bit for each side of the view that the point lies beyond. NaN lies beyond all.
    unsigned ClipOutcode(double x, double y, double z) const
    {
        const Clip clip = Project(x, y, z);
        const double edge = clip.w * m_extent;
        return 31 ^ ((clip.w > 0) | (clip.x >= -edge) << 1 | (clip.x <= edge) << 2 |
                     (clip.y >= -edge) << 3 | (clip.y <= edge) << 4);
    }

    Outcodes CornerOutcodes(const JqDomain::PointCloudBounds& box) const
    {
        if (!m_hasCamera)
            return {0, 0};
        Outcodes codes{0, 31};
        for (int corner = 0; corner < 8; ++corner) {
            const unsigned code =
                ClipOutcode(corner & 1 ? box.maxX : box.minX, corner & 2 ? box.maxY : box.minY,
                            corner & 4 ? box.maxZ : box.minZ);
            codes = {codes.any | code, codes.all & code};
        }
        return codes;
    }

    JqDomain::MapExtent m_range;
    bool m_hasCamera = false;
    JqDomain::PointCloudViewProjection m_matrix = {};
    double m_extent = 0;
};

} // namespace JqAlgorithm
