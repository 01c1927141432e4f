#include "gnss/import/CacheAssets.h"
#include "gnss/import/ObservationCaches.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"

#include <set>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

constexpr unsigned VerifyThreads = 4;

struct StoredAsset {
    std::set<std::string> kinds;
    QJsonObject metadata;
};
using StoredAssets = std::map<std::string, StoredAsset>;

StoredAssets ListAssets(const Project& project)
{
    StoredAssets assets;
    for (const ObservationFile& file : project.files)
        if (!file.cacheId.empty())
            assets[file.cacheId].kinds.insert(RequiredBlockKind(&file));
    for (const std::string& path : project.navigationFiles)
        if (const auto cached = project.cachedFiles.find(path); cached != project.cachedFiles.end())
            assets[cached->second].kinds.insert(RequiredBlockKind(nullptr));
    return assets;
}

void VerifyAssets(const Project& project, StoredAssets& assets, const ImportReporter& reporter)
{
    std::mutex mutex;
    int verified = 0;
    const int total = int(assets.size());
    const auto stopIfCanceled = [&] {
        const std::lock_guard lock(mutex);
        JqShared::ThrowIfCanceled(reporter.Cancel(), "打开已取消");
    };
    ForEachOnThreads(assets.size(), VerifyThreads, "工程缓存校验发生未知错误", [&](std::size_t i) {
        stopIfCanceled();
        auto& [id, asset] = *std::next(assets.begin(), std::ptrdiff_t(i));
        const CacheDatabase cache(ResolveObservationCache(project, id), false);
        cache.VerifyAsset(id, std::vector(asset.kinds.begin(), asset.kinds.end()), stopIfCanceled);
        asset.metadata = cache.ReadAssetMetadata(id);

        const std::lock_guard lock(mutex);
        ++verified;
        reporter.Report(verified, total, {}, "正在校验工程缓存", verified * 100 / total);
    });
}

void RequireReadable(const StoredAssets& assets, const std::string& id, const ObservationFile* file)
{
    Require(!id.empty(), "工程内部缓存身份缺失，请显式重新导入观测或星历");
    Require(IsReadableCache(assets.at(id).metadata, file),
            "工程内部缓存版本不兼容，请显式重新导入；未读取外部源文件");
}

} // namespace

void VerifyObservationCaches(Project& project, const ImportReporter& reporter)
{
    StoredAssets assets = ListAssets(project);
    VerifyAssets(project, assets, reporter);

    std::set<std::string> seen;
    for (ObservationFile& file : project.files) {
        reporter.ThrowIfCanceled();
        if (seen.insert(file.path).second) {
            RequireReadable(assets, file.cacheId, &file);
            project.cachedFiles[file.path] = file.cacheId;
        } else {
            file.cacheId = project.cachedFiles[file.path];
        }
    }
    for (const std::string& path : project.navigationFiles)
        if (seen.insert(path).second)
            RequireReadable(assets, project.cachedFiles[path], nullptr);
}

} // namespace JqService::Gnss
