#include "gnss/import/CacheAssets.h"
#include "gnss/import/ObservationCaches.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "text/Utf8.h"

#include <QDebug>
#include <QFileInfo>

#include <set>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

constexpr unsigned VerifyThreads = 4;

/// Asset id -> metadata; that of a missing or damaged cache is empty.
using StoredAssets = std::map<std::string, QJsonObject>;

std::map<std::string, std::set<std::string>> NeededKinds(const Project& project)
{
    std::map<std::string, std::set<std::string>> kinds;
    for (const ObservationFile& file : project.files)
        if (!file.cacheId.empty())
            kinds[file.cacheId].insert(RequiredBlockKind(&file));
    for (const std::string& path : project.navigationFiles)
        if (const auto cached = project.cachedFiles.find(path); cached != project.cachedFiles.end())
            kinds[cached->second].insert(RequiredBlockKind(nullptr));
    return kinds;
}

StoredAssets VerifyAssets(const Project& project, const ImportReporter& reporter)
{
    const auto needed = NeededKinds(project);
    StoredAssets assets;
    for (const auto& [id, kinds] : needed)
        assets[id];

    std::mutex mutex;
    int verified = 0;
    const int total = int(needed.size());
    const auto stopIfCanceled = [&] {
        const std::lock_guard lock(mutex);
        JqShared::ThrowIfCanceled(reporter.Cancel(), "打开已取消");
    };
    ForEachOnThreads(needed.size(), VerifyThreads, "工程缓存校验发生未知错误", [&](std::size_t i) {
        stopIfCanceled();
        const auto& [id, kinds] = *std::next(needed.begin(), std::ptrdiff_t(i));
        std::string damage;
        if (!JqShared::Attempt(&damage, [&] {
                const CacheDatabase cache(ResolveObservationCache(project, id), false);
                cache.VerifyAsset(id, std::vector(kinds.begin(), kinds.end()), stopIfCanceled);
                assets.at(id) = cache.ReadAssetMetadata(id);
            })) {
            stopIfCanceled();
            qWarning().noquote() << ToQString(id + "：" + damage);
        }

        const std::lock_guard lock(mutex);
        ++verified;
        reporter({.text = "正在校验工程缓存", .percent = verified * 100 / total});
    });
    return assets;
}

bool IsUsable(const StoredAssets& assets, const std::string& id, const ObservationFile* file)
{
    Require(!id.empty(), "工程内部缓存身份缺失，请显式重新导入观测或星历");
    return IsReadableCache(assets.at(id), file);
}

/// What the file's row says; empty when all that it needs is sound.
std::string DamageOf(const ObservationFile& file, const std::set<std::string>& damagedPaths)
{
    if (damagedPaths.contains(file.path))
        return DamagedCacheText;
    for (const std::string& path : file.navigation)
        if (damagedPaths.contains(path))
            return "星历" + std::string(DamagedCacheText) + "：" +
                   QFileInfo(ToQString(path)).fileName().toStdString();
    return {};
}

} // namespace

void VerifyObservationCaches(Project& project, const ImportReporter& reporter)
{
    const StoredAssets assets = VerifyAssets(project, reporter);
    std::set<std::string> seen;
    std::set<std::string> damagedPaths;
    for (ObservationFile& file : project.files) {
        if (!seen.insert(file.path).second) {
            file.cacheId = project.cachedFiles[file.path];
            continue;
        }
        if (!IsUsable(assets, file.cacheId, &file))
            damagedPaths.insert(file.path);
        project.cachedFiles[file.path] = file.cacheId;
    }
    for (const std::string& path : project.navigationFiles)
        if (seen.insert(path).second && !IsUsable(assets, project.cachedFiles[path], nullptr))
            damagedPaths.insert(path);

    for (ObservationFile& file : project.files) {
        if (const std::string damage = DamageOf(file, damagedPaths); !damage.empty())
            file.status = damage;
        else if (HasDamagedCache(file))
            ApplyCacheMetadata(file, assets.at(file.cacheId), false);
    }
}

} // namespace JqService::Gnss
