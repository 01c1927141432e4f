#include "osgb/OsgbTransformService.h"

#include "MeridianPlan.h"
#include "SamePath.h"
#include "files/AtomicFile.h"
#include "files/FileCopy.h"
#include "files/FolderListing.h"
#include "jobs/ParallelFor.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbTileTransform.h"
#include "text/Utf8.h"

#include <QDir>
#include <QTemporaryDir>

#include <mutex>

namespace DeVozService {
namespace {

using namespace JqDomain;
using JqAlgorithm::T47PointChain;
using JqShared::CancelCallback;

CoordinatePoint ComputeTransformedOrigin(const CoordinatePoint& origin, const T47PointChain& chain)
{
    const auto moved = chain.TransformPointForward(origin.x, origin.y, origin.z);
    Require(moved.success, "SRSOrigin 转换失败，" + moved.message);
    return {moved.x, moved.y, moved.z};
}

QString OutputPathOf(const QString& input, const OsgbTransformRequest& request)
{
    return QDir(ToQString(request.outputRoot))
        .filePath(QDir(ToQString(request.dataset.root)).relativeFilePath(input));
}

QString OutputMetadataPath(const OsgbTransformRequest& request)
{
    return OutputPathOf(ToQString(request.dataset.metadataPath), request);
}

void PrepareOutputFolder(const OsgbTransformRequest& request)
{
    QSet<QString> tiles;
    for (const std::string& tile : request.dataset.osgbFiles)
        tiles << QDir(ToQString(request.dataset.root))
                     .relativeFilePath(ToQString(tile))
                     .toCaseFolded();
    const QString input = DeVozIO::SamePathKey(ToQString(request.dataset.root)) + '/';
    const QString output = DeVozIO::SamePathKey(ToQString(request.outputRoot)) + '/';
    // With the input below the output, a tile can land inside the input.
    const auto landsInInput = [&](const QString& tile) {
        return (output + tile).startsWith(input);
    };
    Require(!output.startsWith(input) && std::ranges::none_of(tiles, landsInInput),
            "输出目录不能与输入目录相同或位于输入目录内");
    Require(QDir().mkpath(ToQString(request.outputRoot)), "无法创建输出目录");
}

SourceCoordinates SourceOf(const OsgbTransformRequest& request)
{
    return {request.sourceCentralMeridian, request.sourcePlane};
}

void LogPlan(const OsgbTransformRequest& request, const OsgbRunListener& listener)
{
    const OsgbDatasetScan& dataset = request.dataset;
    for (const std::string& line : MeridianPlanLines(request.parameters, SourceOf(request)))
        listener.Log(line);
    listener.Log("输出保留原SRS投影信息");
    listener.Log("已开始处理，OSGB=" + std::to_string(dataset.osgbFiles.size()) +
                 "，根文件=" + (dataset.rootFiles.empty() ? "-" : dataset.rootFiles.front()));
}

/// JSON files are indexes that hold the old coordinates, so they stay behind.
void CopyAuxiliaryFiles(const OsgbTransformRequest& request, const OsgbRunListener& listener,
                        const CancelCallback& canceled)
{
    bool complete = true;
    for (const QString& path : JqIO::ListFilesInTree(ToQString(request.dataset.root))) {
        JqShared::ThrowIfCanceled(canceled);
        if (const QString suffix = QFileInfo(path).suffix().toLower();
            suffix == "osgb" || suffix == "json" || path == ToQString(request.dataset.metadataPath))
            continue;
        const QString target = OutputPathOf(path, request);
        if (!JqIO::EnsureParentDirectory(target) || !JqIO::CopyReplacing(path, target)) {
            listener.Log("复制附属文件失败，" + path.toStdString());
            complete = false;
        }
    }
    if (!complete)
        listener.Log("附属文件复制不完整");
}

OsgbTransformResult ConvertTiles(const OsgbTransformRequest& request,
                                 const DeVozIO::OsgbTileMove& move, const OsgbRunListener& listener,
                                 const CancelCallback& canceled)
{
    const auto& tiles = request.dataset.osgbFiles;
    OsgbTransformResult result;
    std::mutex counting;
    JqShared::ParallelFor(
        tiles.size(), JqShared::HardwareThreads(), [&](std::size_t index, unsigned) {
            JqShared::ThrowIfCanceled(canceled);
            const std::string target = OutputPathOf(ToQString(tiles[index]), request).toStdString();
            std::string error;
            const bool converted = JqShared::Attempt(
                &error, [&] { DeVozIO::ConvertOsgbTile(tiles[index], target, move); });
            const std::lock_guard lock(counting);
            ++(converted ? result.succeededCount : result.failedCount);
            if (!converted)
                listener.Log(error);
            listener.Progress((result.succeededCount + result.failedCount) * 100ll / tiles.size());
        });
    result.success = result.failedCount == 0;
    result.message =
        QString(result.success ? "处理完成，成功=%1，失败=%2" : "处理失败，成功=%1，失败=%2")
            .arg(result.succeededCount)
            .arg(result.failedCount)
            .toStdString();
    return result;
}

OsgbTransformResult WriteModel(const OsgbTransformRequest& request,
                               const DeVozIO::OsgbTileMove& move, const OsgbRunListener& listener,
                               const CancelCallback& canceled)
{
    // First of all: without their origin the tiles would be of no use.
    DeVozIO::RewriteOsgbMetadata(ToQString(request.dataset.metadataPath),
                                 OutputMetadataPath(request), move.targetOrigin);
    CopyAuxiliaryFiles(request, listener, canceled);
    return ConvertTiles(request, move, listener, canceled);
}

/// The metadata goes first and comes back last, so that a half-replaced model can't be opened.
void MoveModel(const OsgbTransformRequest& from, const OsgbTransformRequest& to)
{
    const QDir source(ToQString(from.outputRoot)), target(ToQString(to.outputRoot));
    const QString metadata = QFileInfo(OutputMetadataPath(from)).absoluteFilePath();
    QStringList files = JqIO::ListFilesInTree(source.path());
    files.removeOne(metadata);
    Require(QFile::remove(OutputMetadataPath(to)),
            "无法换入 metadata.xml，" + OutputMetadataPath(to));
    for (const QString& file : files << metadata) {
        const QString path = target.filePath(source.relativeFilePath(file));
        Require(JqIO::EnsureParentDirectory(path) && JqIO::ReplaceFile(file, path),
                "无法换入转换成果，" + path);
    }
}

/// Old tiles count from the old origin, so an earlier result is replaced whole or not at all.
OsgbTransformResult ReplaceModel(const OsgbTransformRequest& request,
                                 const DeVozIO::OsgbTileMove& move, const OsgbRunListener& listener,
                                 const CancelCallback& canceled)
{
    const QTemporaryDir folder(QDir(ToQString(request.outputRoot)).filePath(".pending-XXXXXX"));
    Require(folder.isValid(), "无法创建输出目录");
    OsgbTransformRequest pending = request;
    pending.outputRoot = folder.path().toStdString();
    listener.Log("输出目录已有模型，全部瓦片转换成功后才会替换");
    const OsgbTransformResult result = WriteModel(pending, move, listener, canceled);
    if (result.success)
        MoveModel(pending, request);
    return result;
}

} // namespace

OsgbTransformResult OsgbTransformService::Transform(const OsgbTransformRequest& request,
                                                    const OsgbRunListener& listener,
                                                    const CancelCallback& canceled)
{
    return Guarded<OsgbTransformResult>([&] {
        const OsgbDatasetScan& dataset = request.dataset;
        const T47PointChain chain(request.parameters, SourceOf(request));
        const DeVozIO::OsgbTileMove move{chain, dataset.origin,
                                         ComputeTransformedOrigin(dataset.origin, chain)};
        PrepareOutputFolder(request);
        LogPlan(request, listener);
        return QFile::exists(OutputMetadataPath(request))
                   ? ReplaceModel(request, move, listener, canceled)
                   : WriteModel(request, move, listener, canceled);
    });
}

} // namespace DeVozService
