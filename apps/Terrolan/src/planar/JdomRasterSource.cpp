#include "Errors.h"
#include "app/Log.h"
#include "jobs/ParallelFor.h"
#include "levelstore/MapUnits.h"
#include "levelstore/RasterLevelStore.h"
#include "planar/PlanarRasterSource.h"
#include "raster/JdomPackageFile.h"

#include <climits>

namespace Terrolan {

namespace {

class JdomRasterSource final : public PlanarRasterSource {
public:
    explicit JdomRasterSource(const std::string& path)
    {
        try {
            m_package.OpenRead(path);
        } catch (...) {
            ThrowRuntimeError("JDOM 打开失败：" + JqShared::CurrentErrorText());
        }
        const JqRaster::JdomDescription& info = m_package.info();
        const JqDomain::GeoTransform& place = info.geoTransform;
        Require(std::max(info.width, info.height) <= INT_MAX && JqDomain::IsNorthUp(place) &&
                    !info.levels.empty(),
                "JDOM 尺寸或仿射方向不受平面视图支持");
        m_system = info.projectionWkt;
        RequireMetres(m_system, place, int(info.width), int(info.height));
        for (const JqRaster::JdomLevel& level : info.levels)
            m_levels.push_back({int(level.index), int(level.width), int(level.height), place[0],
                                place[3], place[1] * level.scale, place[5] * level.scale});
        JqShared::Log::WriteLog(QString("JDOM 打开成功：%1×%2，%3 层，%4 图块")
                                    .arg(info.width)
                                    .arg(info.height)
                                    .arg(info.levels.size())
                                    .arg(info.tileCount));
    }

    bool beginsCoarse() const override { return false; }

    std::optional<TexturePlan> planTexture(const MapViewport& view) const override
    {
        return PlanTileTexture(m_levels, view, tileSize());
    }

    std::optional<TexturePlan> planCoarseTexture(const MapViewport&) const override
    {
        return PlanCoarseTiles(m_levels, 2048);
    }

    osg::ref_ptr<osg::Image> read(const TexturePlan& plan, int,
                                  const std::atomic<bool>& cancel) override
    {
        const osg::ref_ptr image = MakeTextureImage(plan.width, plan.height);
        const int size = tileSize();
        const int columns = (plan.width + size - 1) / size;
        const int rows = (plan.height + size - 1) / size;
        std::vector<JqRaster::RgbImage> tiles(JqShared::HardwareThreads());
        JqShared::ParallelFor(
            columns * rows, tiles.size(), [&](std::size_t index, unsigned worker) {
                Require(!cancel, ReadCanceledText);
                const int left = int(index) % columns * size;
                const int top = int(index) / columns * size;
                m_package.ReadTileRgb(plan.level.index, (plan.window.x + left) / size,
                                      (plan.window.y + top) / size, tiles[worker]);
                copyTile(tiles[worker], *image, left, top);
            });
        return image;
    }

    QString describeStart(const TexturePlan& plan) const override
    {
        return "二维 JDOM 后台读取已启动：" + describe(plan);
    }

    QString describeEnd(const TexturePlan& plan, qint64 elapsedMs) const override
    {
        return QString("二维 JDOM 后台读取完成：%1 耗时=%2ms").arg(describe(plan)).arg(elapsedMs);
    }

    QString describeFailure(const QString& message) const override
    {
        return QString("二维 JDOM 后台读取失败：%1").arg(message);
    }

private:
    int tileSize() const { return int(m_package.info().tileSize); }

    static QString describe(const TexturePlan& plan)
    {
        return QString("层级=%1 纹理=%2x%3").arg(plan.level.index).arg(plan.width).arg(plan.height);
    }

    static void copyTile(const JqRaster::RgbImage& tile, osg::Image& image, int left, int top)
    {
        const int width = std::min(int(tile.width), image.s() - left);
        const int height = std::min(int(tile.height), image.t() - top);
        for (int row = 0; row < height; ++row) {
            const std::uint8_t* from = tile.Row(row);
            osg::Vec4ub* to = &TexelsOf(image)[std::size_t(top + row) * image.s() + left];
            for (int column = 0; column < width; ++column, from += 3)
                to[column] = {from[0], from[1], from[2], 255};
        }
    }

    JqRaster::JdomPackageFile m_package;
};

} // namespace

std::unique_ptr<PlanarRasterSource> OpenJdomSource(const std::string& path)
{
    return std::make_unique<JdomRasterSource>(path);
}

} // namespace Terrolan
