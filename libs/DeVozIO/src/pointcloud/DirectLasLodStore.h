#pragma once

#include "jobs/Progress.h"
#include "pointcloud/DirectLasRecords.h"
#include "pointcloud/PointCloudProfileRecords.h"

#include <memory>
#include <span>

namespace JqAlgorithm {
class PointCellGrid;
}

namespace DeVozIO {

/// Trimmed, absolute and clean.
std::string NormalizeDirectLasSourcePath(const std::string& path);

/// LAS and LAZ files held in memory under a grid, at 44 bytes a point: without GPS time, point
/// source id, scan angle and number of returns. One thread builds it; after that any number may
/// read it.
class DirectLasLodStore {
public:
    using BlockCallback = std::function<void(std::span<const JqDomain::PointCloudPackagePoint>)>;

    explicit DirectLasLodStore(std::vector<std::string> sources = {});
    ~DirectLasLodStore();

    void SetSources(std::vector<std::string> sources);
    /// Forgets all but the sources and the cell size.
    void Reset();
    /// After a failure or a cancel the store is empty, and `message`, when given, says why.
    [[nodiscard]] bool Build(JqShared::ProgressCallback progress, JqShared::CancelCallback canceled,
                             std::string* message);

    bool IsLoaded() const { return m_grid != nullptr; }
    const std::vector<std::string>& Sources() const { return m_sources; }
    /// Of the points, whatever the headers state.
    const JqDomain::PointCloudBounds& Bounds() const { return m_bounds; }
    std::uint64_t PointCount() const;
    /// How many lie outside the extent that their own file's header states.
    std::uint64_t PointsOutsideHeaders() const { return m_outsideHeaders; }
    int SourceCount() const { return IsLoaded() ? int(m_sources.size()) : 0; }
    /// False, too, when all colours are black because nobody filled them in.
    bool AllHaveColour() const { return m_colour == Colour::Filled; }
    bool IsColourEmpty() const { return m_colour == Colour::Empty; }
    /// The summary of the build.
    const std::string& Message() const { return m_message; }
    double CellSize() const { return m_cellSize; }

    /// At most `maxPoints`, evenly thinned. A point that a thinner answer holds is in every denser
    /// one, so zooming in only adds points.
    JqDomain::DirectLasQueryResult QueryRange(const JqDomain::DirectLasQueryRequest& request) const;
    JqDomain::DirectLasQueryResult QueryOverview(std::uint64_t maxPoints) const;

    /// Every point of the range. `mayMatter` is asked once a cell, with the box of its points.
    void VisitPointsInRange(const JqDomain::MapExtent& range,
                            const JqDomain::PointCloudVisitor& visitor,
                            const JqDomain::PointCloudBoxFilter& mayMatter = {}) const;

    /// Every point, in batches of at most 65,536 that lie side by side, each in a block of at most
    /// 16 × 16 cells.
    void VisitPointBlocks(const BlockCallback& callback) const;

    /// Reads only the request's line and width.
    JqDomain::PointCloudProfileResult
    ExtractProfile(const JqDomain::PointCloudProfileRequest& request,
                   JqDomain::PointCloudPackageProgressCallback progress = {},
                   JqShared::CancelCallback canceled = {}) const;

private:
    enum class Colour { None, Empty, Filled };

    void Load(const JqShared::ProgressCallback& progress, const JqShared::CancelCallback& canceled);

    std::vector<std::string> m_sources;
    JqDomain::PointCloudBounds m_bounds;
    std::uint64_t m_outsideHeaders = 0;
    Colour m_colour = Colour::None;
    std::string m_message;
    double m_cellSize = 4;
    std::unique_ptr<const JqAlgorithm::PointCellGrid> m_grid;
};

} // namespace DeVozIO
