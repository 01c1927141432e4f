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
    QJsonObject metadata = source.ReadAssetMetadata(id);
    metadata["navigationOnly"] = true;
    metadata["blockCounts"] =
        QJsonObject{{"navigation", target.CopyBlocks(source, id, "navigation")}};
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

class CacheSaver {
public:
    CacheSaver(SaveContext& save, const Project& project, const SaveProgress& progress)
        : m_save(save), m_project(project), m_progress(progress)
    {
        // When someone has emptied "temp", what was saved before can still be saved again.
        if (IsSqliteDatabaseFile(project.workingCachePath))
            m_workingCache.emplace(project.workingCachePath, false);
    }

    void Save(const std::string& id, const Asset& asset)
    {
        const QString category = asset.isObservation ? "observations" : "navigation";
        const QString name = m_save.target.CacheName(category, id);
        Require(m_save.target.Owns(name), "工程内部缓存缺失，请重新导入：" + id);
        m_save.kept.insert(name);

        const bool isNew = m_project.independentCaches.contains(id) ||
                           (m_workingCache && m_workingCache->HasAsset(id));
        if (!isNew && m_save.inPlace && QFile::exists(m_save.target.Path(name)))
            return;
        const auto report = [&](const char* message, int percent) {
            if (m_progress)
                m_progress(asset.sourcePath.empty() ? id : asset.sourcePath, message, percent);
        };
        const auto reportCopied = [&](int percent) { report("正在保存工程缓存", percent); };
        report("正在校验待保存缓存", -1);
        const QString saved = m_save.source.Path(m_save.source.CacheName(category, id));
        if (isNew)
            Write(ResolveObservationCache(m_project, id), id, asset, name, reportCopied);
        else if (!m_save.inPlace && QFile::exists(saved))
            m_save.transaction.CopyInto(saved, name, reportCopied); // as it is, even if damaged
        else if (const std::string path = FindSaved(id); !path.empty())
            Write(path, id, asset, name, reportCopied);
        report("", 100);
    }

private:
    /// Empty when the asset is gone. That harms one file, and must not keep the rest from being
    /// saved.
    std::string FindSaved(const std::string& id) const
    {
        std::string path;
        (void)JqShared::Attempt(nullptr, [&] { path = ResolveObservationCache(m_project, id); });
        return path;
    }

    void Write(const std::string& path, const std::string& id, const Asset& asset,
               const QString& name, const PercentCallback& progress)
    {
        const CacheDatabase source(path, false);
        const std::string kind = NeededKind(asset, source.ReadAssetMetadata(id));
        if (m_project.independentCaches.contains(id)) {
            source.VerifyAsset(id, kind);
            if (kind != "navigation")
                return m_save.transaction.CopyInto(QString::fromStdString(path), name, progress);
        }
        progress(0);
        const QString scratch = m_save.transaction.NewScratchPath();
        ExtractAsset(source, id, kind, scratch);
        m_save.transaction.MoveInto(scratch, name);
        progress(100);
    }

    SaveContext& m_save;
    const Project& m_project;
    const SaveProgress& m_progress;
    std::optional<CacheDatabase> m_workingCache;
};

} // namespace

void WriteProjectCaches(SaveContext& save, const Project& project, const SaveProgress& progress)
{
    CacheSaver saver(save, project, progress);
    for (const auto& [id, asset] : CollectAssets(project))
        saver.Save(id, asset);
}

} // namespace JqIO::Gnss
