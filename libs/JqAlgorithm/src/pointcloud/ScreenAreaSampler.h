#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

namespace JqAlgorithm {

/// Chooses at most a budget of points so that no part of the screen starves: each cell of a grid
/// has a quota, four times as large around the focus, and keeps its points of the smallest keys.
/// While all offers fit the budget, all are kept.
class ScreenAreaSampler {
public:
    /// Reads the budget, the clip extent and the focus.
    explicit ScreenAreaSampler(const JqDomain::PointCloudPackageQueryRequest& request);

    /// Looks random, but is the same in every query, so that the sample doesn't flicker.
    static std::uint64_t KeyOf(std::uint64_t blockOffset, std::uint64_t indexInBlock);

    void Offer(double ndcX, double ndcY, std::uint64_t key,
               const JqDomain::PointCloudPackagePoint& point);

    /// Cell by cell.
    std::vector<JqDomain::PointCloudPackagePoint> Points() const;

private:
    struct CellSample {
        JqDomain::PointCloudPackagePoint point;
        std::uint64_t key;

        bool operator<(const CellSample& other) const;
    };
    struct ScreenCell {
        std::vector<CellSample> samples; // a heap once the quotas hold
        std::uint64_t quota = 0;
    };

    void EnforceQuotas();

    double m_extent;
    std::uint64_t m_room; // what may still be taken without regard to quotas
    bool m_quotasHold = false;
    int m_columns = 48;
    int m_rows = 27;
    std::vector<ScreenCell> m_cells;
};

} // namespace JqAlgorithm
