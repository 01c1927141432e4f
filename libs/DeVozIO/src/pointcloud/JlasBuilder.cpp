#include "pointcloud/PointCloudPackageProcessor.h"

#include "BlockCompression.h"
#include "Errors.h"
#include "LasReader.h"
#include "LasSpatialReference.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "jobs/ParallelInOrder.h"
#include "pointcloud/JlasChunkSpool.h"
#include "pointcloud/JlasMetadata.h"
#include "pointcloud/JlasReader.h"
#include "pointcloud/LasSources.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QStorageInfo>

#include <filesystem>
#include <optional>

namespace DeVozIO {

using namespace JqDomain;
using Stage = PointCloudPackageProgress::Stage;

namespace {

/// What the headers of all sources say together.
struct SourceSet {
    std::vector<JlasSourceRecord> records;
    std::vector<MapExtent> extents; // one a source
    Las::SpatialReference reference;
    PointCloudBounds extent = PointCloudBounds::Empty();
    std::uint64_t pointCount = 0;
    std::uint64_t fileBytes = 0;
    std::uint32_t flags = 0;
};

bool AreAlike(const Las::SpatialReference& a, const Las::SpatialReference& b)
{
    return a.Wkt() == b.Wkt() || (!a.IsEmpty() && !b.IsEmpty() && a.IsSame(b));
}

/// The package at the path, if it is sound and was built from exactly these files.
std::optional<PointCloudPackageInfo> ReusablePackage(const std::string& path,
                                                     const SourceSet& sources)
{
    PointCloudPackageInfo info;
    if (JqShared::Attempt(nullptr, [&] { info = ReadJlasPackage(path).info; }) &&
        info.sources == sources.records)
        return info;
    return {};
}

/// A volume that doesn't tell is given a try.
bool HasRoom(const QString& folder, double bytes)
{
    constexpr double margin = 512 << 20;
    std::error_code error;
    const auto space = std::filesystem::space(folder.toStdString(), error);
    return error || space.capacity == 0 || double(space.available) >= bytes + margin;
}

/// Whether a grid laid over the stated extent serves the points: it holds them all, and they don't
/// crowd in a corner of it.
bool Suits(const MapExtent& stated, const MapExtent& points)
{
    return stated.Contains(points) && stated.Width() <= 2 * points.Width() + 10 &&
           stated.Height() <= 2 * points.Height() + 10;
}

void RequireDiskSpace(const SourceSet& sources, const QString& spoolFolder,
                      const QString& outputFolder)
{
    // The coarser levels add a third.
    const double spooled = double(sources.pointCount) * sizeof(JlasPointRecord) * 4 / 3;
    Require(HasRoom(spoolFolder, spooled),
            QString("临时文件夹所在磁盘空间不足：至少需要 %1 GiB。位置：%2")
                .arg(spooled / 0x1p30, 0, 'f', 1)
                .arg(spoolFolder));
    const double packed = std::min(2.0 * double(sources.fileBytes), spooled);
    const bool onOneDisk =
        QStorageInfo(spoolFolder).device() == QStorageInfo(outputFolder).device();
    Require(HasRoom(outputFolder, onOneDisk ? spooled + packed : packed),
            "磁盘空间不足，无法写入 JLAS。位置：" + outputFolder);
}

QString PrepareSpoolFolder(const std::string& temporaryDirectory, const QString& outputFolder)
{
    const QString folder = ToQString(CleanCloudPath(temporaryDirectory));
    Require(QDir().mkpath(folder.isEmpty() ? outputFolder : folder),
            "无法创建 JLAS 临时目录：" + folder);
    return folder.isEmpty() ? outputFolder : folder;
}

bool Append(QFile& file, const void* data, std::size_t size)
{
    return file.write(static_cast<const char*>(data), size) == qint64(size);
}

class PackageBuild {
public:
    PackageBuild(const PointCloudPackageBuildRequest& request,
                 const PointCloudPackageProgressCallback& progress,
                 const JqShared::CancelCallback& canceled)
        : m_request(request), m_progress(progress), m_canceled(canceled),
          m_output(CleanCloudPath(request.outputPath))
    {
    }

    PointCloudPackageBuildResult Run();

private:
    void ThrowIfCanceled() const
    {
        JqShared::ThrowIfCanceled(m_canceled, "JLAS 点云集合包构建已取消。");
    }

    void ScanPackageSources();
    void Build();
    void SpoolPoints(JlasChunkSpool& spool, bool again);
    void WritePackage(const JlasChunkSpool& spool) const;
    std::vector<JlasIndexEntry> WriteBlocks(const JlasChunkSpool& spool, QFile& file) const;

    const PointCloudPackageBuildRequest& m_request;
    const PointCloudPackageProgressCallback& m_progress;
    const JqShared::CancelCallback& m_canceled;
    const std::string m_output;
    SourceSet m_sources;
    std::uint64_t m_outsideHeaders = 0; // beyond the extent that their own file's header states
};

PointCloudPackageBuildResult PackageBuild::Run()
{
    ReportProgress(m_progress, Stage::CheckingSources, 1, "正在检查多个 LAS/LAZ 源文件...");
    ScanPackageSources();
    Require(IsJlasPath(m_output), "JLAS 输出文件必须使用 .jlas扩展名。");
    if (const auto info = ReusablePackage(m_output, m_sources)) {
        const std::string message = "源文件未变化，已复用现有 JLAS 点云集合包。";
        ReportProgress(m_progress, Stage::Finished, 100, message);
        return {.success = true, .reused = true, .info = *info, .message = message};
    }

    Build();
    const PointCloudPackageInfo info = ReadJlasPackage(m_output).info;
    std::string message = QString("JLAS 构建完成：合并 %1 个 LAS/LAZ，写入 %2 个点、%3 层金字塔。")
                              .arg(info.sources.size())
                              .arg(info.pointCount)
                              .arg(info.levels.size())
                              .toStdString();
    message += OutsideHeadersText(m_outsideHeaders);
    ReportProgress(m_progress, Stage::Finished, 100, message, info.pointCount, info.pointCount);
    return {.success = true, .info = info, .message = message};
}

void PackageBuild::ScanPackageSources()
{
    const std::size_t count = m_request.sourceFiles.size();
    Require(count > 0, "请至少选择一个 LAS/LAZ 点云源文件。");
    Require(count <= UINT16_MAX, "单个 JLAS 的源文件数量不能超过 65535 个。");
    for (std::size_t i = 0; i < count; ++i) {
        ThrowIfCanceled();
        const auto [record, header] = ScanPackageSource(m_request.sourceFiles[i]);
        Las::Reader{record.path}; // notices a cut file now, and not when its turn comes
        const Las::SpatialReference reference = Las::ReadSpatialReference(header);
        if (i == 0)
            m_sources.reference = reference;
        Require(AreAlike(m_sources.reference, reference),
                "多个点云源文件的坐标参考不一致：" + record.path);

        m_sources.records.push_back(record);
        m_sources.extents.push_back(ExtentOf(header).Range());
        if (record.pointCount > 0) // an empty file states the extent 0, far from all others
            m_sources.extent.Include(ExtentOf(header));
        m_sources.pointCount += std::min(record.pointCount, UINT64_MAX - m_sources.pointCount);
        m_sources.fileBytes += record.fileBytes;
        m_sources.flags |=
            record.hasGpsTime * JlasGpsTimeFlag | header.layout.format.HasColor() * JlasRgbFlag;
        ReportProgress(m_progress, Stage::CheckingSources, int(1 + 4 * (i + 1) / count),
                       "正在检查多个 LAS/LAZ 源文件及坐标参考...");
    }
}

void PackageBuild::Build()
{
    Require(m_sources.pointCount > 0, "多个点云源文件中没有可写入 JLAS 的点。");
    const QString outputFolder = QFileInfo(ToQString(m_output)).absolutePath();
    Require(QDir().mkpath(outputFolder), "无法创建 JLAS 输出目录：" + outputFolder);
    const QString spoolFolder = PrepareSpoolFolder(m_request.temporaryDirectory, outputFolder);
    RequireDiskSpace(m_sources, spoolFolder, outputFolder);

    // The headers say where to lay the tiles. When the points lie elsewhere, they are read again.
    std::optional<JlasChunkSpool> spool;
    for (bool again = false; !spool; again = true) {
        const QString path = spoolFolder + "/jqc-build-" + JqShared::NewUuid();
        spool.emplace(path.toStdString(),
                      JqAlgorithm::PlanPackageLevels(m_sources.pointCount, m_sources.extent.Range(),
                                                     m_request),
                      m_request.chunkPointLimit);
        JqIO::WriteTo(path, [&] { SpoolPoints(*spool, again); });
        Require(!spool->Chunks().empty(), "多个点云源中没有有限坐标点可以写入 JLAS。");
        const PointCloudBounds points = spool->Bounds();
        m_sources.extent.minZ = points.minZ;
        m_sources.extent.maxZ = points.maxZ;
        if (!again && !Suits(m_sources.extent.Range(), points.Range())) {
            m_sources.extent = points;
            spool.reset();
        }
    }
    WritePackage(*spool);
}

void PackageBuild::SpoolPoints(JlasChunkSpool& spool, bool again)
{
    const std::uint64_t total = m_sources.pointCount;
    std::uint64_t sequence = 0;
    const auto report = [&] {
        ReportProgress(m_progress, Stage::Tiling,
                       again ? 70 : 5 + int(65.0 * double(sequence) / double(total)),
                       again ? "文件头的范围与点不符，正在按点的坐标重新分块..."
                             : "正在把多个 LAS/LAZ 流式写入 JLAS 空间分块...",
                       sequence, total);
    };
    report();
    m_outsideHeaders = 0;
    for (std::size_t source = 0; source < m_sources.records.size(); ++source) {
        ThrowIfCanceled();
        StreamLasBlocks(m_sources.records[source].path, [&](const Las::PointBlock& block) {
            ThrowIfCanceled();
            for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
                if (const JlasPointRecord point = RecordOf(block, i, source); IsFinite(point)) {
                    spool.Append(point, sequence);
                    m_outsideHeaders += !m_sources.extents[source].Contains(point.x, point.y);
                }
                if (++sequence % 1'000'000 == 0 || sequence == total)
                    report();
            }
        });
    }
    spool.Finish();
}

void PackageBuild::WritePackage(const JlasChunkSpool& spool) const
{
    const std::vector<JlasLevelRecord> levels = spool.Levels();
    const QByteArray metadata =
        BuildPackageMetadata({.coordinateReference = m_sources.reference.Wkt(),
                              .sources = m_sources.records,
                              .levels = levels});
    JlasHeader header{
        .flags = m_sources.flags,
        .levelCount = std::uint32_t(levels.size()),
        .pointCount = levels.front().pointCount,
        .metadataOffset = sizeof(JlasHeader),
        .metadataLength = std::uint64_t(metadata.size()),
        .dataOffset = sizeof(JlasHeader) + metadata.size(),
        .indexEntryCount = spool.Chunks().size(),
        .extent = m_sources.extent,
    };

    JqIO::AtomicFile file(ToQString(m_output));
    Require(file.isOpen(), "无法创建 JLAS 输出文件：" + m_output);
    JqIO::WriteTo(ToQString(m_output), [&] {
        const char placeholder[sizeof header] = {};
        Require(Append(file, placeholder, sizeof placeholder), "JLAS 文件头占位写入失败。");
        Require(header.metadataLength <= JlasMostMetadataBytes &&
                    Append(file, metadata.data(), metadata.size()),
                "JLAS 元数据写入失败。");
        const std::vector<JlasIndexEntry> index = WriteBlocks(spool, file);
        header.indexOffset = file.pos();
        Require(Append(file, index.data(), std::span(index).size_bytes()),
                "JLAS 空间索引写入失败。");
        ThrowIfCanceled();
        Require(file.seek(0) && Append(file, &header, sizeof header) && file.Commit(),
                "JLAS 原子提交失败，未替换现有有效文件。");
    });
}

std::vector<JlasIndexEntry> PackageBuild::WriteBlocks(const JlasChunkSpool& spool,
                                                      QFile& file) const
{
    struct Slot {
        std::vector<JlasPointRecord> points;
        std::vector<std::uint8_t> packed;
    };
    const std::vector<PackageChunk>& chunks = spool.Chunks();
    std::uint64_t largest = 0;
    for (const PackageChunk& chunk : chunks)
        largest = std::max(largest, chunk.entry.pointCount);
    std::vector<Slot> work(SlotsFor(2 * largest * sizeof(JlasPointRecord)));

    std::vector<JlasIndexEntry> index;
    JqShared::ParallelInOrder(
        chunks.size(), work.size(),
        [&](std::size_t i, unsigned slot) {
            auto& [points, packed] = work[slot];
            spool.Read(chunks[i], points);
            CompressZstd(BytesOf(points), packed);
        },
        [&](std::size_t i, unsigned slot) {
            ThrowIfCanceled();
            const auto& packed = work[slot].packed;
            JlasIndexEntry& entry = index.emplace_back(chunks[i].entry);
            entry.blockOffset = file.pos();
            entry.compressedSize = packed.size();
            entry.rawSize = entry.pointCount * sizeof(JlasPointRecord);
            Require(Append(file, packed.data(), packed.size()), "JLAS 压缩空间块写入失败。");
            ReportProgress(m_progress, Stage::Compressing, int(70 + 27 * (i + 1) / chunks.size()),
                           "正在压缩空间块并组装单个 JLAS 文件...", i + 1, chunks.size());
        });
    return index;
}

} // namespace

PointCloudPackageBuildResult
PointCloudPackageProcessor::EnsurePackage(const PointCloudPackageBuildRequest& request,
                                          PointCloudPackageProgressCallback progress,
                                          JqShared::CancelCallback canceled)
{
    return Guarded<PointCloudPackageBuildResult>(
        [&] { return PackageBuild(request, progress, canceled).Run(); });
}

} // namespace DeVozIO
