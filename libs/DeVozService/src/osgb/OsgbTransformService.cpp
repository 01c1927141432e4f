#include "osgb/OsgbTransformService.h"

#include "MeridianPlan.h"
#include "PlaneDeclaration.h"
#include "files/AtomicFile.h"
#include "files/FileCopy.h"
#include "files/WriteFailure.h"
#include "jobs/ParallelFor.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbDeclaredPlace.h"
#include "osgb/OsgbOutputFolder.h"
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

/// The declared system of the moved model. Throws when the model can't lie where the user says.
std::string CheckSrs(const OsgbTransformRequest& request)
{
    const std::string& srs = request.dataset.srs;
    Require(!DeVozIO::IsLocalOsgbSystem(srs),
            "模型在局部坐标系 " + srs + " 中，不在高斯平面上，不能转换");
    DeVozIO::RequireSourcePlane(srs, request.parameters, request.source);
    const std::string after = DeVozIO::DeclarationAfter(srs, request.parameters, request.source);
    return after == srs ? srs : DeVozIO::ShortestDeclaration(after);
}

void LogPlan(const OsgbTransformRequest& request, const std::string& outputSrs,
             const OsgbRunListener& listener)
{
    const OsgbDatasetScan& dataset = request.dataset;
    for (const std::string& line : MeridianPlanLines(request.parameters, request.source))
        listener.Log(line);
    listener.Log(HeightPlanLine(request.parameters));
    listener.Log(outputSrs == dataset.srs ? "输出保留原SRS投影信息"
                                          : "输出投影信息改为 " + DeVozIO::SystemName(outputSrs));
    listener.Log("已开始处理，OSGB=" + std::to_string(dataset.osgbFiles.size()) +
                 "，根文件=" + (dataset.rootFiles.empty() ? "-" : dataset.rootFiles.front()));
}

void CopyAuxiliaryFiles(const OsgbTransformRequest& request, const OsgbRunListener& listener,
                        const CancelCallback& canceled)
{
    bool complete = true;
    for (const QString& path : FindAuxiliaryFiles(request)) {
        JqShared::ThrowIfCanceled(canceled);
        const QString target = OutputPathOf(path, request);
        if (!JqIO::EnsureParentDirectory(target) || !JqIO::CopyReplacing(path, target)) {
            listener.Error("复制附属文件失败，" + path.toStdString());
            complete = false;
        }
    }
    if (!complete)
        listener.Log("附属文件复制不完整");
}

void SaveTile(const std::string& bytes, const QString& path)
{
    Require(JqIO::EnsureParentDirectory(path), "无法创建输出子目录，" + QFileInfo(path).path());
    JqIO::WriteTo(path, [&] {
        Require(JqIO::SaveFile(path, bytes) == JqIO::SaveOutcome::Saved, "写出失败，" + path);
    });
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
            std::string bytes, error;
            const bool isSound = JqShared::Attempt(
                &error, [&] { bytes = DeVozIO::ConvertOsgbTile(tiles[index], move); });
            if (isSound) // a full disk ends the run: going on for hours would save nothing
                SaveTile(bytes, OutputPathOf(ToQString(tiles[index]), request));
            const std::lock_guard lock(counting);
            ++(isSound ? result.succeededCount : result.failedCount);
            if (!isSound)
                listener.Error(error);
            listener.Progress((result.succeededCount + result.failedCount) * 100ll / tiles.size());
        });
    // What a damaged tile leaves out no other run could convert either.
    result.success = result.succeededCount > 0;
    result.message =
        QString(result.success ? "处理完成，成功=%1，失败=%2" : "处理失败，成功=%1，失败=%2")
            .arg(result.succeededCount)
            .arg(result.failedCount)
            .toStdString();
    return result;
}

/// Builds the model beside its place: a part of one would look whole, and old tiles count from the
/// old origin. So a model arrives whole or not at all.
OsgbTransformResult BuildModel(const OsgbTransformRequest& request,
                               const DeVozIO::OsgbTileMove& move, const std::string& outputSrs,
                               const QStringList& replaced, const OsgbRunListener& listener,
                               const CancelCallback& canceled)
{
    const QTemporaryDir folder(PendingFolderTemplate(ToQString(request.outputRoot)));
    Require(folder.isValid(), "无法创建输出目录");
    OsgbTransformRequest pending = request;
    pending.outputRoot = folder.path().toStdString();
    DeVozIO::RewriteOsgbMetadata(ToQString(request.dataset.metadataPath),
                                 OutputMetadataPath(pending), move.targetOrigin, outputSrs);
    CopyAuxiliaryFiles(pending, listener, canceled);
    const OsgbTransformResult result = ConvertTiles(pending, move, listener, canceled);
    if (result.success)
        SwapInModel(pending, request, replaced);
    return result;
}

} // namespace

OsgbTransformResult OsgbTransformService::Transform(const OsgbTransformRequest& request,
                                                    const OsgbRunListener& listener,
                                                    const CancelCallback& canceled)
{
    return Guarded<OsgbTransformResult>([&] {
        const OsgbDatasetScan& dataset = request.dataset;
        const std::string outputSrs = CheckSrs(request);
        const T47PointChain chain(request.parameters, request.source);
        const DeVozIO::OsgbTileMove move{chain, dataset.origin,
                                         ComputeTransformedOrigin(dataset.origin, chain)};
        const QStringList replaced = FindReplacedFiles(request);
        Require(replaced.isEmpty() || request.mayReplace, "输出目录已有文件，未允许替换");
        Require(QDir().mkpath(ToQString(request.outputRoot)), "无法创建输出目录");
        const OutputFolderLock lock(ToQString(request.outputRoot));
        LogPlan(request, outputSrs, listener);
        if (!replaced.isEmpty())
            listener.Log("输出目录已有模型，转换完成后才会替换");
        return BuildModel(request, move, outputSrs, replaced, listener, canceled);
    });
}

} // namespace DeVozService
