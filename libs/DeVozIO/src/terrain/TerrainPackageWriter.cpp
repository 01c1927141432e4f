#include "terrain/TerrainPackageWriter.h"

#include "app/RandomAccessFile.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "jobs/ParallelFor.h"
#include "jobs/ParallelInOrder.h"
#include "terrain/TerrainConversionRun.h"
#include "terrain/TerrainPackageFormat.h"
#include "terrain/TerrainTileCodec.h"
#include "text/Utf8.h"

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr std::size_t TilesEncodedAtOnce = 512;
constexpr char NotWritable[] = "jqt 文件无法写入";

/// Consecutive tiles; offsets count from the start of `payloads`.
struct EncodedRun {
    std::vector<TerrainTileIndexEntry> entries;
    ByteBlock payloads;
};

EncodedRun EncodeRun(const TifToJqtConversionRequest& request, const TerrainTileSource& tiles,
                     std::size_t first)
{
    EncodedRun run;
    for (std::size_t i = first; i < std::min(first + TilesEncodedAtOnce, tiles.count); ++i) {
        auto [entry, payload] = EncodeTerrainTile(request.dataType, request.compression,
                                                  tiles.at(i), request.fineEncoding);
        CompressTilePayload(request.compression, payload);
        entry.dataOffset = run.payloads.size();
        entry.dataSize = payload.size();
        run.entries.push_back(entry);
        run.payloads.insert(run.payloads.end(), payload.begin(), payload.end());
    }
    return run;
}

} // namespace

unsigned ParallelWorkerCount(std::size_t tasks)
{
    return unsigned(std::clamp<std::size_t>(tasks, 1, std::min(JqShared::HardwareThreads(), 8u)));
}

void WriteContent(JqShared::RandomAccessFile& file, const TifToJqtConversionRequest& request,
                  const GeoBounds& extent, const TerrainTileSource& tiles,
                  const TileWriteProgress& progress, const JqShared::CancelCallback& canceled)
{
    const auto report = [&](std::size_t done, const char* text) {
        if (progress)
            progress(done, tiles.count, text);
    };
    TerrainPackageHeader header{.sampleCount = request.tileSampleCount,
                                .dataType = request.dataType,
                                .compression = request.compression,
                                .minLod = request.minLod,
                                .maxLod = request.maxLod,
                                .extent = extent,
                                .tileCount = tiles.count};
    header.dataOffset += tiles.count * sizeof(TerrainTileIndexEntry);
    Require(file.Write(0, &header, sizeof header), "GeoIO 处理失败");
    std::vector<TerrainTileIndexEntry> index(tiles.count);
    if (!index.empty())
        report(0, "正在预留 jqt 索引区");
    Require(file.Write(header.indexOffset, index), "jqt 索引占位写入失败");

    report(0, "正在写入 jqt 瓦片数据");
    std::uint64_t end = header.dataOffset;
    std::size_t done = 0;
    const std::size_t runs = (tiles.count + TilesEncodedAtOnce - 1) / TilesEncodedAtOnce;
    std::vector<EncodedRun> encoded(ParallelWorkerCount(runs));
    JqShared::ParallelInOrder(
        runs, encoded.size(),
        [&](std::size_t run, unsigned slot) {
            JqShared::ThrowIfCanceled(canceled, UserCanceledText);
            encoded[slot] = EncodeRun(request, tiles, run * TilesEncodedAtOnce);
        },
        [&](std::size_t, unsigned slot) {
            const EncodedRun& run = encoded[slot];
            Require(file.Write(end, run.payloads), "jqt 高程数据写入失败");
            for (const TerrainTileIndexEntry& entry : run.entries) {
                index[done] = entry;
                index[done++].dataOffset += end;
                if (100 * done / tiles.count != 100 * (done - 1) / tiles.count)
                    report(done, "");
            }
            end += run.payloads.size();
        });

    report(done, "已写入 jqt 瓦片数据，正在回写索引");
    Require(file.Write(header.indexOffset, index), "jqt 索引写入失败");
    Require(file.FlushAndClose(), "jqt 文件长度收口失败");
}

void WriteTerrainPackage(const TifToJqtConversionRequest& request, const GeoBounds& extent,
                         const TerrainTileSource& tiles, const TileWriteProgress& progress,
                         const JqShared::CancelCallback& canceled)
{
    JqIO::PendingFile target(ToQString(request.targetPath));
    JqShared::RandomAccessFile file;
    Require(file.CreateNew(ToUtf8StdString(target.Path())), NotWritable);

    JqIO::WriteTo(target.Path(),
                  [&] { WriteContent(file, request, extent, tiles, progress, canceled); });
    JqShared::ThrowIfCanceled(canceled, UserCanceledText);
    Require(target.Commit(), NotWritable);
}

} // namespace DeVozIO
