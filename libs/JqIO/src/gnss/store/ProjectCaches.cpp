#include "gnss/store/ProjectCaches.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/Sha256Digest.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqIO::Gnss {

using JqDomain::Gnss::Project;

namespace {

constexpr qint64 AttachmentBlockBytes = 1 << 20;

bool Holds(const std::string& path, const std::string& asset)
{
    return IsSqliteDatabaseFile(path) && CacheDatabase(path, false).HasAsset(asset);
}

bool WorkingCacheHolds(const Project& project, const std::string& asset)
{
    try {
        return Holds(project.workingCachePath, asset);
    } catch (const std::runtime_error&) {
        return false; // a broken temporary file must not hide what was saved
    }
}

std::string FindSavedCache(const Project& project, const std::string& asset)
{
    if (project.projectFilePath.empty())
        return {};
    const ProjectFolder folder(project);
    RequirePresentFolder(folder.Directory());
    for (const char* category : {"observations", "navigation"}) {
        const QString name = folder.CacheName(category, asset);
        if (std::string path = folder.Path(name).toStdString();
            folder.Owns(name) && Holds(path, asset))
            return path;
    }
    return Holds(project.projectFilePath, asset) ? project.projectFilePath : std::string();
}

bool IsSound(const Project& project, const std::string& attachment)
{
    return JqShared::Attempt(nullptr, [&] {
        CacheDatabase(ResolveObservationCache(project, attachment), false)
            .VerifyAsset(attachment, "attachment");
    });
}

void WriteAttachment(CacheDatabase& cache, const std::string& asset, QFile& file)
{
    for (int sequence = 0; !file.atEnd(); ++sequence) {
        const CacheBlock block{.sequence = sequence, .data = file.read(AttachmentBlockBytes)};
        Require(!block.data.isEmpty(), "附件读取失败");
        cache.WriteBlock(asset, "attachment", block);
    }
    cache.WriteAssetMetadata(asset,
                             {{"codec", AttachmentCodec}, {"name", QFileInfo(file).fileName()}});
}

} // namespace

void AttachWorkingCache(Project& project, const std::string& projectFilePath)
{
    const ProjectFolder folder(projectFilePath);
    project.projectFilePath = folder.FilePath().toStdString();
    project.workspaceHandle =
        CreateCacheWorkspace(project.projectFilePath, project.workingCachePath);
    project.workingDirectory = folder.Path("temp").toStdString();
}

std::string ResolveObservationCache(const Project& project, const std::string& asset)
{
    if (const auto own = project.independentCaches.find(asset);
        own != project.independentCaches.end()) {
        Require(CacheDatabase(own->second, false).HasAsset(asset),
                "独立工作缓存身份不匹配：" + asset);
        return own->second;
    }
    if (WorkingCacheHolds(project, asset))
        return project.workingCachePath;
    std::string saved = FindSavedCache(project, asset);
    Require(!saved.empty(), "工程内部缓存缺失，请重新导入：" + asset);
    return saved;
}

std::string ImportProjectAttachment(Project& project, const std::string& sourcePath)
{
    if (const auto known = project.cachedFiles.find(sourcePath);
        known != project.cachedFiles.end() && IsSound(project, known->second))
        return known->second;

    QFile file(ToQString(sourcePath));
    Require(file.open(QIODevice::ReadOnly), "无法导入工程附件：" + sourcePath);
    Sha256Digest hash;
    Require(hash.AddRest(file) && file.seek(0), "附件读取失败");
    const std::string asset = hash.HexDigest();

    EnsureProjectFolder(QFileInfo(ToQString(project.workingCachePath)).path());
    CacheDatabase cache(project.workingCachePath, true);
    cache.BeginTransaction();
    if (!cache.HasAsset(asset))
        WriteAttachment(cache, asset, file);
    cache.CommitTransaction();
    return project.cachedFiles[sourcePath] = asset;
}

void ExportProjectAttachment(const Project& project, const std::string& asset,
                             const std::string& targetPath)
{
    const CacheDatabase cache(ResolveObservationCache(project, asset), false);
    AtomicFile target(ToQString(targetPath));
    Require(target.isOpen(), "无法准备工程附件");
    cache.ReadBlocks(asset, "attachment", -WholeSpan, WholeSpan, [&](const CacheBlock& block) {
        Require(target.write(block.data) == block.data.size(), "工程附件准备失败");
    });
    Require(target.Commit(), "工程附件提交失败");
}

} // namespace JqIO::Gnss
