#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "GuardInPlace.h"
#include "files/FolderListing.h"
#include "flightlayers/FlightLayerWatch.h"
#include "flightlayers/SortieFiles.h"
#include "merge/ReviewFileHeader.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageProcessor.h"
#include "text/Utf8.h"
#include "trajectory/GpsWeekTime.h"

#include <QDir>

namespace DeVozIO {
namespace {

using namespace JqDomain;
using Stage = FlightLayerAnalysisStage;

bool IsUsable(const LasTileInfo& tile)
{
    return tile.file.hasGpsTime && !tile.spatialReference.IsEmpty();
}

/// The one named after the tiles' folder, or the only one; not valid when there is none to use.
PointCloudPackageInfo FolderPackage(const QStringList& packages, const QString& tileFolder)
{
    const QString ending = '/' + QFileInfo(FolderPackagePath(tileFolder)).fileName();
    auto chosen = std::ranges::find_if(
        packages, [&](const QString& path) { return path.endsWith(ending, Qt::CaseInsensitive); });
    if (packages.size() == 1)
        chosen = packages.begin();
    auto package = chosen == packages.end()
                       ? PointCloudPackageInfo()
                       : PointCloudPackageProcessor::InspectPackage(chosen->toStdString());
    package.valid &= Las::SpatialReference(package.coordinateReference).IsValid();
    return package;
}

/// Says where the package's sources lie now. False when the folder's clouds are no longer those
/// that it was built from.
bool FindSources(std::vector<JlasSourceRecord>& sources, const QStringList& clouds)
{
    if (clouds.isEmpty())
        return true; // the package may be all that is left
    std::vector<std::string> files;
    std::ranges::transform(clouds, std::back_inserter(files), &QString::toStdString);
    const auto [places, others] = MatchSources(sources, files);
    for (std::size_t i = 0; i < sources.size(); ++i) {
        if (!places[i].empty())
            sources[i].path = places[i];
        else if (HasSuffix(sources[i].path, "las"))
            return false;
    }
    return std::ranges::none_of(others, [](const std::string& path) {
        return IsUsable(ReadLasTileInfo(path)) && !IsReviewFile(path);
    });
}

/// What a merge left among the tiles holds their points a second time.
QStringList WithoutReviewFiles(const QStringList& clouds)
{
    QStringList tiles = clouds;
    tiles.removeIf([](const QString& path) { return IsReviewFile(path.toStdString()); });
    return tiles.isEmpty() ? clouds : tiles;
}

struct Tile {
    LasTileInfo info;
    MapExtent extent; // of its points
};

/// By a thin selection of the points: of each source the package keeps what its header claims.
std::vector<Tile> TilesOf(const PointCloudPackageInfo& package, const FlightLayerWatch& watch)
{
    std::vector<PointCloudBounds> extents(package.sources.size(), PointCloudBounds::Empty());
    const PointCloudPackageQueryRequest query{.packagePath = package.path, .maxPoints = 350000};
    for (const PointCloudPackagePoint& point :
         Succeeded(PointCloudPackageProcessor::Query(query.Over(package.Bounds().Range()), {},
                                                     watch.canceled))
             .points)
        if (point.sourceIndex < extents.size())
            extents[point.sourceIndex].Include(point.x, point.y, point.z);
    std::vector<Tile> tiles;
    const Las::SpatialReference system(package.coordinateReference);
    for (const JlasSourceRecord& source : package.sources) {
        const MapExtent found = extents[tiles.size()].Range();
        tiles.push_back({{source, system},
                         found.IsFinite() ? found
                                          : MapExtent{source.minEast, source.maxEast,
                                                      source.minNorth, source.maxNorth}});
    }
    return tiles;
}

constexpr double LongestBreak = 90; // between the files of one sortie

using Flight = std::tuple<double, double, std::string>; // an SBET file with its first and last time

/// A sortie that passes the week's end goes on in files that count from 0 again.
void PutWeeksEndInOrder(std::vector<Flight>& flights)
{
    using JqAlgorithm::GpsWeekSeconds;
    std::ranges::sort(flights);
    double latest = 0;
    for (const auto& [first, last, path] : flights)
        latest = std::max(latest, last);
    for (auto& [first, last, path] : flights) {
        if (first + GpsWeekSeconds > latest + LongestBreak)
            break;
        first += GpsWeekSeconds;
        last += GpsWeekSeconds;
        latest = std::max(latest, last);
    }
    std::ranges::sort(flights);
}

std::optional<std::string> SmrmsgCompanion(const QFileInfo& sbet)
{
    const QString name = sbet.completeBaseName().chopped(4) + "smrmsg.out";
    for (const QString& entry : sbet.dir().entryList(QDir::Files))
        if (entry.compare(name, Qt::CaseInsensitive) == 0)
            return sbet.dir().filePath(entry).toStdString();
    return {};
}

class Discovery {
public:
    Discovery(const FlightLayerWatch& watch, TerraProjectDiscoveryResult& result)
        : m_watch(watch), m_result(result)
    {
    }

    void FindTiles(const QStringList& clouds, const QStringList& packages)
    {
        const QString folder = ToQString(m_result.folderPath);
        auto package = FolderPackage(packages, JqIO::CommonParentDirectory(clouds, folder));
        if (package.valid && !FindSources(package.sources, clouds)) {
            m_result.outdatedPackage = package.path;
            package.valid = false;
        }
        if (package.valid) {
            QStringList paths;
            for (const Tile& tile : TilesOf(package, m_watch))
                if (TakeTile(tile))
                    paths << ToQString(tile.info.file.path);
            m_result.projectRoot = JqIO::CommonParentDirectory(paths, folder).toStdString();
            m_result.warnings.push_back("已复用目录 JLAS 的来源元数据，未逐个读取 LAS 头信息。");
        } else {
            Require(!clouds.isEmpty(), "所选目录及其子目录中没有找到 *.las 点云或可复用的 JLAS。");
            m_result.projectRoot = JqIO::CommonParentDirectory(clouds, folder).toStdString();
            ReadHeaders(WithoutReviewFiles(clouds));
        }
        Require(!m_tiles.empty(), "没有可用于航迹匹配的点云瓦片。");
        if (std::ranges::any_of(m_tiles,
                                [](const Tile& tile) { return tile.info.projectionConflict; }))
            m_result.warnings.push_back(
                "LAS 的 GeoTIFF/EPSG 标识与 WKT 投影参数冲突，已优先采用 WKT。");
    }

    void GroupIntoSorties(const QStringList& sbetFiles)
    {
        std::vector<Flight> flights;
        for (const QString& path : sbetFiles) {
            m_watch.Poll();
            const auto [first, end] = ReadSbetTimeRange(path.toStdString());
            const double last = JqAlgorithm::AlignToWeek(end, first);
            Require(std::isfinite(last - first) && first <= last, "SBET 时间范围无效：" + path);
            flights.emplace_back(first, last, path.toStdString());
        }
        PutWeeksEndInOrder(flights);
        auto& sorties = m_result.sorties;
        for (const auto& [first, last, path] : flights) {
            const QFileInfo file(ToQString(path));
            if (sorties.empty() || first > sorties.back().endGpsTime + LongestBreak)
                sorties.push_back({.id = file.completeBaseName().toStdString(),
                                   .startGpsTime = first,
                                   .endGpsTime = last});
            TerraSortie& sortie = sorties.back();
            sortie.label = sortie.id + (sortie.sbetFiles.empty() ? "" : "（含重叠航迹分段）");
            sortie.endGpsTime = std::max(sortie.endGpsTime, last);
            sortie.sbetFiles.push_back(path);
            if (const auto accuracy = SmrmsgCompanion(file))
                sortie.smrmsgFiles.push_back(*accuracy);
        }
    }

    void MatchTilesToSorties()
    {
        m_watch.Report({Stage::IdentifyStrips, 28, "正在投影各架次航迹并筛选空间候选瓦片..."});
        const auto reach = ReadTracks();
        for (std::size_t done = 0; const auto& [tile, extent] : m_tiles) {
            m_watch.Poll();
            for (std::size_t i = 0; i < reach.size(); ++i)
                if (!reach[i].Range().Misses(extent))
                    AddTileTo(m_result.sorties[i], tile);
            ++done;
            m_watch.Report({Stage::CheckInput, int(35 + 60 * done / m_tiles.size()),
                            "正在建立架次—空间瓦片索引...", done, m_tiles.size()});
        }
        for (const TerraSortie& sortie : m_result.sorties)
            if (sortie.lasFiles.empty())
                m_result.warnings.push_back("架次没有匹配到点云瓦片：" + sortie.id);
    }

private:
    static void AddTileTo(auto& owner, const LasTileInfo& tile)
    {
        owner.lasFiles.push_back(tile.file.path);
        owner.totalPoints += tile.file.pointCount;
        owner.totalBytes += tile.file.fileBytes;
    }

    bool TakeTile(const Tile& tile)
    {
        if (!IsUsable(tile.info)) {
            m_result.warnings.push_back("跳过缺少 GPS Time 或坐标系的点云瓦片：" +
                                        tile.info.file.path);
            return false;
        }
        AddTileTo(m_result, m_tiles.emplace_back(tile).info);
        return true;
    }

    void ReadHeaders(const QStringList& clouds)
    {
        for (std::uint64_t done = 1, count = clouds.size(); done <= count; ++done) {
            const std::string path = clouds[done - 1].toStdString();
            const auto [extent, headerIsWrong] = ReadCloudExtent(path, m_watch.canceled);
            if (headerIsWrong)
                m_result.warnings.push_back("文件头范围与点不符，已按点的坐标确定范围：" + path);
            if (TakeTile({ReadLasTileInfo(path), extent}))
                m_watch.Report({Stage::CheckInput, int(5 + 20 * done / count),
                                "正在读取点云瓦片头信息...", done, count});
        }
    }

    /// Returns the ground that each sortie's scanner can have reached.
    std::vector<PointCloudBounds> ReadTracks()
    {
        constexpr double Range = 750;
        const SbetToCloudTransform transform(m_tiles.front().info.spatialReference);
        std::vector<PointCloudBounds> reach(m_result.sorties.size(), PointCloudBounds::Empty());
        for (int index = 0, file = 0; const TerraSortie& sortie : m_result.sorties) {
            for (const std::string& path : sortie.sbetFiles) {
                for (const auto& point :
                     ReadAlignedTrack(path, sortie.startGpsTime, transform, m_watch.canceled)) {
                    const auto [x, y] = point.at;
                    reach[index].Include({x - Range, x + Range, y - Range, y + Range});
                    m_result.trackPoints.push_back(
                        {point.time, x, y, point.height, -1, file, index});
                }
                ++file;
            }
            ++index;
        }
        return reach;
    }

    const FlightLayerWatch& m_watch;
    TerraProjectDiscoveryResult& m_result;
    std::vector<Tile> m_tiles;
};

} // namespace

TerraProjectDiscoveryResult
FlightLayerAnalysisProcessor::DiscoverProject(const std::string& folderPath,
                                              FlightLayerProgressCallback progress,
                                              JqShared::CancelCallback canceled) const
{
    const FlightLayerWatch watch{std::move(progress), std::move(canceled)};
    TerraProjectDiscoveryResult result{.folderPath = folderPath};
    GuardInPlace(result, {.canceled = "智图项目发现已取消。"}, [&] {
        watch.Report({Stage::CheckInput, 1, "正在递归搜索 LAS、JLAS 和 SBET 文件..."});
        watch.Poll();
        const QString folder = ToQString(AbsoluteCloudPath(result.folderPath));
        Require(QFileInfo(folder).isDir(), "所选目录不存在：" + folder);
        const QStringList files = JqIO::ListFilesInTree(folder, Qt::CaseInsensitive);
        const QStringList clouds = JqIO::FilterBySuffix(files, "las"),
                          packages = JqIO::FilterBySuffix(files, "jlas");
        QStringList trajectories = files;
        trajectories.removeIf(
            [](const QString& path) { return !path.endsWith("sbet.out", Qt::CaseInsensitive); });
        watch.Report(
            {Stage::CheckInput, 5,
             QString("文件搜索完成：LAS %1 个、JLAS %2 个、SBET %3 个；正在检查点云来源...")
                 .arg(clouds.size())
                 .arg(packages.size())
                 .arg(trajectories.size())
                 .toStdString()});
        Require(!trajectories.isEmpty(), "所选目录及其子目录中没有找到 *sbet.out 航迹。");
        result.folderPath = folder.toStdString();
        result.trajectoryRoot = JqIO::CommonParentDirectory(trajectories, folder).toStdString();
        std::ranges::transform(packages, std::back_inserter(result.jlasFiles),
                               &QString::toStdString);

        Discovery discovery(watch, result);
        discovery.FindTiles(clouds, packages);
        discovery.GroupIntoSorties(trajectories);
        discovery.MatchTilesToSorties();
        result.message = QString("智图项目发现完成：%1 个点云瓦片，%2 个 JLAS，%3 个实际架次。")
                             .arg(result.lasFiles.size())
                             .arg(packages.size())
                             .arg(result.sorties.size())
                             .toStdString();
        watch.Report({Stage::CheckInput, 100, result.message});
    });
    return result;
}

} // namespace DeVozIO
