#include "Errors.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectSaveSteps.h"

#include <QFile>

#include <optional>

namespace JqIO::Gnss {

using JqDomain::Gnss::Project;

namespace {

struct Asset {
    std::string sourcePath; // what progress reports call it
    bool isObservation = false;
};

std::map<std::string, Asset> CollectAssets(const Project& project)
{
    std::map<std::string, Asset> assets;
    for (const auto& file : project.files) {
        Require(!file.cacheId.empty(), "观测尚未缓存");
        assets.try_emplace(file.cacheId, Asset{file.path, true});
    }
    for (const auto& [path, id] : project.cachedFiles)
        assets.try_emplace(id, Asset{path, false});
    return assets;
}

/// The kind of block that the project needs of an asset.
std::string NeededKind(const Asset& asset, const QJsonObject& metadata)
{
    if (asset.isObservation)
        return "observations";
    return metadata["codec"] == AttachmentCodec ? "attachment" : "navigation";
}

/// A raw file that only serves as a navigation source leaves its observations behind.
void CopyNavigationOnly(const CacheDatabase& source, CacheDatabase& target, const std::string& id)
{
    int count = 0;
    source.ReadBlocks(id, "navigation", -WholeSpan, WholeSpan, [&](const CacheBlock& block) {
        target.WriteBlock(id, "navigation", block);
        ++count;
    });
    QJsonObject metadata = source.ReadAssetMetadata(id);
    metadata["navigationOnly"] = true;
    metadata["blockCounts"] = QJsonObject{{"navigation", count}};
    target.WriteAssetMetadata(id, metadata);
}

void ExtractAsset(const CacheDatabase& source, const std::string& id, const std::string& kind,
                  const QString& path)
{
    CacheDatabase target(path.toStdString(), CacheDatabase::Scratch());
    target.BeginTransaction();
    if (kind == "navigation")
        CopyNavigationOnly(source, target, id);
    else
        target.CopyAsset(source, id);
    target.CommitTransaction();
}

void WriteCache(SaveContext& save, const Project& project, const std::string& id,
                const Asset& asset, const QString& name, const SaveProgress& progress)
{
    const auto report = [&](const char* message, int percent) {
        if (progress)
            progress(asset.sourcePath.empty() ? id : asset.sourcePath, message, percent);
    };
    const auto reportCopied = [&](int percent) { report("正在保存工程缓存", percent); };

    report("正在校验待保存缓存", -1);
    const std::string sourcePath = ResolveObservationCache(project, id);
    const CacheDatabase source(sourcePath, false);
    const std::string kind = NeededKind(asset, source.ReadAssetMetadata(id));
    const bool independent = project.independentCaches.contains(id);
    if (independent)
        source.VerifyAsset(id, kind);

    if (independent && kind != "navigation") {
        save.transaction.CopyInto(QString::fromStdString(sourcePath), name, reportCopied);
    } else {
        reportCopied(0);
        const QString scratch = save.transaction.ScratchPath("asset.jqcache");
        ExtractAsset(source, id, kind, scratch);
        save.transaction.MoveInto(scratch, name);
        reportCopied(100);
    }
    report("结束", 100);
}

} // namespace

void WriteProjectCaches(SaveContext& save, const Project& project, const SaveProgress& progress)
{
    // When someone has emptied "temp", what was saved before can still be saved again.
    std::optional<CacheDatabase> workingCache;
    if (IsSqliteDatabaseFile(project.workingCachePath))
        workingCache.emplace(project.workingCachePath, false);

    for (const auto& [id, asset] : CollectAssets(project)) {
        const QString name =
            save.target.CacheName(asset.isObservation ? "observations" : "navigation", id);
        Require(save.target.Owns(name), "工程内部缓存缺失，请重新导入：" + id);
        save.kept.insert(name);

        const QString path = save.target.Path(name);
        if (!QFile::exists(path) || project.independentCaches.contains(id) ||
            (workingCache && workingCache->HasAsset(id)))
            WriteCache(save, project, id, asset, name, progress);
        else if (!CacheDatabase(path.toStdString(), false).HasAsset(id))
            ThrowRuntimeError("已有缓存内容不匹配：" + path);
    }
}

} // namespace JqIO::Gnss
