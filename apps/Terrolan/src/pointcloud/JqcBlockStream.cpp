#include "pointcloud/JqcBlockStream.h"

#include "jobs/BackgroundJob.h"
#include "jobs/ParallelFor.h"
#include "pointcloud/JlasBlockPlan.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PackageLevelPlan.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/PointDisplayArrays.h"
#include "text/Utf8.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <utility>

namespace Terrolan {

using namespace JqDomain;

namespace {

constexpr int SettleMs = 30;
// Every hand-over costs a frame, so the worker goes on with further blocks for this long.
constexpr int RunMs = 80;
constexpr std::size_t MostBlocksOfARun = 512;

struct Block {
    std::vector<PointCloudPackagePoint> points;
    PointBlockNode node;
    bool shownBefore = false;

    void paint(const PointColoring& coloring)
    {
        node.paint([&](std::size_t i) {
            return PointDisplayColor(coloring, PointDisplayAttributes::Of(points[i]), points[i].z);
        });
    }
};

struct Load {
    JlasBlockKey key;
    int tile = 0;
    MapExtent range;
    std::shared_ptr<Block> block = {}; // null after a failure
    std::string error = {};
};

/// Says which of many loads, whose ranges don't overlap, wants a point.
class LoadFinder {
public:
    explicit LoadFinder(std::span<const Load> loads) : m_loads(loads), m_range(loads.front().range)
    {
        for (const Load& load : loads)
            m_range = m_range.United(load.range);
        for (std::size_t i = 0; i < loads.size(); ++i) {
            const MapExtent& range = loads[i].range;
            for (int row = rowOf(range.minY); row <= rowOf(range.maxY); ++row)
                for (int column = columnOf(range.minX); column <= columnOf(range.maxX); ++column)
                    m_cells[row * Side + column].push_back(i);
        }
    }

    const MapExtent& range() const { return m_range; }
    std::optional<std::size_t> find(double x, double y) const
    {
        for (const std::size_t i : m_cells[rowOf(y) * Side + columnOf(x)])
            if (m_loads[i].range.Contains(x, y))
                return i;
        return {};
    }

private:
    static constexpr int Side = 64;

    int columnOf(double x) const
    {
        return JqAlgorithm::ClampedGridIndex((x - m_range.minX) / m_range.Width() * Side, Side);
    }
    int rowOf(double y) const
    {
        return JqAlgorithm::ClampedGridIndex((y - m_range.minY) / m_range.Height() * Side, Side);
    }

    std::span<const Load> m_loads;
    MapExtent m_range;
    std::array<std::vector<std::size_t>, Side * Side> m_cells;
};

/// What the worker needs to know of the package.
struct BlockSource {
    std::string path;
    std::string key; // of the file that the plan was made for
    osg::Vec3d origin;
    PointColoring coloring;

    std::shared_ptr<Block> makeBlock(std::vector<PointCloudPackagePoint> points) const
    {
        points.shrink_to_fit(); // the plan counts points
        const osg::ref_ptr positions = new osg::Vec3Array;
        positions->reserve(points.size());
        for (const PointCloudPackagePoint& point : points)
            positions->push_back(osg::Vec3d(point.x, point.y, point.z) - origin);
        auto block = std::make_shared<Block>(Block{std::move(points), PointBlockNode(positions)});
        block->paint(coloring);
        return block;
    }

    /// The loads want blocks of one tile at one level, whose points may be mixed in the file.
    void readTogether(std::span<Load> loads, const JqShared::CancelCallback& canceled) const
    {
        Require(DeVozIO::FileKey(path) == key, "文件已有改动，请重新加载这个点云。");
        const LoadFinder finder(loads);
        PointCloudPackageQueryRequest query{
            .packagePath = path, .level = loads.front().key.level, .maxPoints = 0};
        if (loads.size() > 1)
            query.pointFilter = [&](double x, double y) { return finder.find(x, y).has_value(); };
        auto result = DeVozWorkflow::PointCloudPackageWorkflow::Query(query.Over(finder.range()),
                                                                      {}, canceled);
        Require(result.success, result.message);
        if (loads.size() == 1) {
            loads.front().block = makeBlock(std::move(result.points));
            return;
        }
        std::vector<std::vector<PointCloudPackagePoint>> parts(loads.size());
        for (const PointCloudPackagePoint& point : result.points)
            parts[*finder.find(point.x, point.y)].push_back(point);
        result.points = {};
        for (std::size_t i = 0; i < loads.size(); ++i)
            loads[i].block = makeBlock(std::move(parts[i]));
    }

    /// Gives back those that it got to, at least one.
    std::vector<Load> readSome(std::vector<Load> loads,
                               const JqShared::CancelCallback& canceled) const
    {
        const QDeadlineTimer deadline(RunMs);
        auto next = loads.begin();
        do {
            const auto end =
                std::stable_partition(next, loads.end(), [first = *next](const Load& load) {
                    return load.tile == first.tile && load.key.level == first.key.level;
                });
            std::string error;
            if (!JqShared::Attempt(&error, [&] { readTogether({next, end}, canceled); }))
                std::for_each(next, end, [&](Load& load) { load.block = {}, load.error = error; });
            next = end;
        } while (next != loads.end() && !deadline.hasExpired() && !canceled());
        loads.erase(next, loads.end());
        return loads;
    }
};

} // namespace

struct JqcBlockStream::Impl {
    Impl(const PointCloudPackageInfo& info, std::uint16_t whiteIntensity,
         std::span<const PointCloudPackagePoint> sample)
        : source{info.path,
                 DeVozIO::FileKey(info.path),
                 DisplayOriginOf(info.Bounds()),
                 {JqAlgorithm::TrueColor, info.hasRgb, info.minZ, info.maxZ, whiteIntensity}},
          plan(info, sample)
    {
        loadTimer.setSingleShot(true);
        QObject::connect(&loadTimer, &QTimer::timeout, &job, [this] { start(); });
    }

    void start();
    void finish(const std::vector<Load>& loads, int colorMode);
    /// True when the picture has changed.
    bool applySelection();
    void notify() const
    {
        if (changedCallback)
            changedCallback();
    }

    BlockSource source;
    JlasBlockPlan plan;
    std::map<JlasBlockKey, std::shared_ptr<Block>> cache;
    osg::ref_ptr<osg::Group> root = MakePointBlockRoot();
    std::function<void()> changedCallback;
    std::uint64_t queryCount = 0;
    std::uint64_t switchCount = 0;
    std::uint64_t reshowCount = 0;
    QString lastError;
    QTimer loadTimer;
    JqShared::BackgroundJob job;
};

void JqcBlockStream::Impl::start()
{
    std::vector<Load> loads;
    for (const JlasBlockKey key : plan.missing(MostBlocksOfARun))
        loads.push_back({key, plan.tileOf(key.block), plan.bounds(key.block).Range()});
    if (loads.empty())
        return;
    job.start(
        [from = source, loads](const JqShared::JobControl& run) {
            return from.readSome(loads, run.canceled);
        },
        [this, mode = source.coloring.mode](const std::vector<Load>& done) { finish(done, mode); });
}

void JqcBlockStream::Impl::finish(const std::vector<Load>& loads, int colorMode)
{
    bool failed = false;
    for (const Load& load : loads) {
        ++queryCount;
        if (!load.block) {
            failed = true;
            lastError = ToQString(load.error);
            plan.addFailed(load.key);
            continue;
        }
        if (colorMode != source.coloring.mode)
            load.block->paint(source.coloring);
        cache.emplace(load.key, load.block);
        plan.addLoaded(load.key, load.block->points.size());
    }
    const bool changed = applySelection();
    start(); // the worker goes on while the frame is drawn
    if (changed || failed)
        notify();
}

bool JqcBlockStream::Impl::applySelection()
{
    const JlasBlockPlan::Changes changes = plan.apply();
    for (const auto& [index, from, to] : changes.switches) {
        if (from)
            root->removeChild(cache.at({index, *from})->node.node());
        if (to) {
            Block& block = *cache.at({index, *to});
            root->addChild(block.node.node());
            reshowCount += std::exchange(block.shownBefore, true);
            ++switchCount;
        }
    }
    for (const JlasBlockKey key : changes.evicted)
        cache.erase(key);
    return !changes.switches.empty();
}

JqcBlockStream::JqcBlockStream(const PointCloudPackageInfo& info, std::uint16_t whiteIntensity,
                               std::span<const PointCloudPackagePoint> sample)
    : m(std::make_unique<Impl>(info, whiteIntensity, sample))
{
}

JqcBlockStream::~JqcBlockStream() = default;

void JqcBlockStream::update(const osg::Matrixd& viewProjection, int width, int height,
                            double densityScale)
{
    PointCloudViewProjection matrix;
    std::copy_n(viewProjection.ptr(), matrix.size(), matrix.begin());
    m->plan.select(matrix, width, height, densityScale);
    if (isIdle())
        m->loadTimer.start(SettleMs);
    if (m->applySelection())
        m->notify();
}

void JqcBlockStream::setColorMode(int mode)
{
    if (std::exchange(m->source.coloring.mode, mode) == mode)
        return;
    std::vector<Block*> blocks;
    for (const auto& [key, block] : m->cache)
        blocks.push_back(block.get());
    JqShared::ParallelFor(blocks.size(), JqShared::HardwareThreads(),
                          [&](std::size_t i, unsigned) { blocks[i]->paint(m->source.coloring); });
    m->notify();
}

void JqcBlockStream::setChangedCallback(std::function<void()> callback)
{
    m->changedCallback = std::move(callback);
}

void JqcBlockStream::cancel()
{
    m->loadTimer.stop();
    m->plan.clearSelection();
    m->job.abandon();
    m->job.waitForFinished();
}

void JqcBlockStream::visitCachedPointsInRange(const MapExtent& range,
                                              const PointCloudVisitor& visitor,
                                              const PointCloudBoxFilter& mayMatter) const
{
    for (int index = 0; index < m->plan.blockCount(); ++index) {
        const auto level = m->plan.shownLevel(index);
        const PointCloudBounds& box = m->plan.bounds(index);
        if (!level || range.Misses(box.Range()) || (mayMatter && !mayMatter(box)))
            continue;
        for (const PointCloudPackagePoint& point : m->cache.at({index, *level})->points)
            if (range.Contains(point.x, point.y))
                visitor(point);
    }
}

osg::Group* JqcBlockStream::rootNode() const
{
    return m->root;
}

bool JqcBlockStream::isIdle() const
{
    return !m->job.isRunning() && !m->loadTimer.isActive();
}

QString JqcBlockStream::lastError() const
{
    return m->lastError;
}

std::uint64_t JqcBlockStream::cacheBytes() const
{
    return m->plan.cacheBytes();
}

std::uint64_t JqcBlockStream::queryCount() const
{
    return m->queryCount;
}

std::uint64_t JqcBlockStream::switchCount() const
{
    return m->switchCount;
}

std::uint64_t JqcBlockStream::reshowCount() const
{
    return m->reshowCount;
}

} // namespace Terrolan
