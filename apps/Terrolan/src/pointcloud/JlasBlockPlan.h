#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

#include <compare>
#include <map>
#include <optional>
#include <span>

namespace Terrolan {

/// A block of the plan at one level.
struct JlasBlockKey {
    int block = 0;
    int level = 0;

    auto operator<=>(const JlasBlockKey&) const = default;
};

/// The decisions of a block stream, without its threads and scene nodes: which level each block
/// deserves, what to load next, what to show and what to forget. A view is planned within 256 MiB,
/// at most 288 MiB are shown, and what the view doesn't want is forgotten above 384 MiB.
///
/// A block is a tile of the package's finest level. A tile with far more points than usual, or with
/// dense and sparse ground such as near a scanner, becomes many blocks with equally many points
/// each.
class JlasBlockPlan {
public:
    /// A point's record, vertex and colour.
    static constexpr std::uint64_t BytesPerPoint = sizeof(JqDomain::PointCloudPackagePoint) + 16;

    struct Wish {
        JlasBlockKey key;
        double priority = 0; // the lowest loads first; from 100 on, beside the screen
        double budget = 0;   // the points that its area on the screen can show
    };

    struct Switch {
        int block = 0;
        std::optional<int> from; // levels
        std::optional<int> to;
    };

    /// To be carried out in this order.
    struct Changes {
        std::vector<Switch> switches;
        std::vector<JlasBlockKey> evicted;
    };

    /// The sample, some evenly chosen points of the package, says where a tile is dense.
    explicit JlasBlockPlan(const JqDomain::PointCloudPackageInfo& info,
                           std::span<const JqDomain::PointCloudPackagePoint> sample = {});

    int blockCount() const { return int(m_blocks.size()); }
    /// Blocks of one tile lie in the same part of the file and are best read together.
    int tileOf(int block) const { return m_blocks[block].tile; }
    /// Neighbours neither overlap nor leave a gap.
    const JqDomain::PointCloudBounds& bounds(int block) const { return m_blocks[block].bounds; }
    std::optional<int> shownLevel(int block) const { return m_blocks[block].shown; }
    std::uint64_t cacheBytes() const { return m_cacheBytes; }

    void select(const JqDomain::PointCloudViewProjection& viewProjection, int width, int height,
                double densityScale);
    void clearSelection();
    const std::vector<Wish>& selection() const { return m_selection; }

    /// The first wishes that are neither cached nor failed.
    std::vector<JlasBlockKey> missing(std::size_t most) const;
    void addLoaded(JlasBlockKey key, std::uint64_t pointCount);
    void addFailed(JlasBlockKey key);

    /// Shows what is wanted and cached, hides what is out of sight, and evicts.
    Changes apply();

private:
    struct Cached {
        std::uint64_t bytes = 0;
        std::uint64_t lastUse = 0;
    };

    struct Block {
        int tile = 0;
        JqDomain::PointCloudBounds bounds;
        std::uint64_t pointCount = 0; // an estimate in a divided tile
        bool isUneven = false;        // has dense and sparse ground
        std::optional<Wish> wish;
        std::optional<int> shown;
        std::map<int, Cached> cached; // by level
        std::vector<int> failed;
    };

    using Sample = std::vector<std::array<double, 2>>;

    int coarsest() const { return int(m_steps.size()) - 1; }
    void addDivided(Block block, std::span<Sample::value_type> sample);
    int levelFor(const Block& block, double visibleShare, double budget, bool onScreen) const;
    void coarsenToFitMemory();
    bool showIfRoom(JlasBlockKey key, Changes& changes);
    void show(int block, std::optional<int> level, Changes& changes);
    void evict(Changes& changes);

    std::vector<std::uint64_t> m_steps;
    std::vector<Block> m_blocks;
    std::vector<Wish> m_selection;
    std::uint64_t m_useClock = 0;
    std::uint64_t m_cacheBytes = 0;
    std::uint64_t m_shownBytes = 0;
};

} // namespace Terrolan
