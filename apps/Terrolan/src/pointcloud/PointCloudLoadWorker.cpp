#include "pointcloud/PointCloudLoadWorker.h"

#include "pointcloud/LasConversionService.h"
#include "pointcloud/LasSources.h"
#include "text/NameList.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

namespace Terrolan {

using JqShared::CancelCallback;
using JqShared::ProgressCallback;

namespace {

void LoadPackage(const PointCloudLoadWorker& load, const ProgressCallback& progress,
                 const CancelCallback& canceled, PointCloudLayer& layer)
{
    layer.packageData =
        std::make_shared<PointCloudData>(load.sources.front(), load.colorMode, progress, canceled);
    layer.system = layer.packageData->info().coordinateReference;
    if (load.withWholeView)
        layer.packageData->loadWholeView(canceled);
}

void LoadIntoMemory(const PointCloudLoadWorker& load, const ProgressCallback& progress,
                    const CancelCallback& canceled, PointCloudLayer& layer)
{
    std::vector<std::string> paths;
    for (const QString& source : load.sources)
        paths.push_back(source.toStdString());
    layer.directStore = std::make_shared<DeVozIO::DirectLasLodStore>(std::move(paths));
    // The resident display reports the last tenth.
    const auto storeProgress = [&](int percent, const std::string& text) {
        JqShared::ReportProgress(progress, percent * 90 / 100, text);
    };
    if (std::string error; !layer.directStore->Build(storeProgress, canceled, &error))
        ThrowRuntimeError(error);

    layer.directData = std::make_shared<DirectLasPointCloudData>(*layer.directStore, load.colorMode,
                                                                 progress, canceled);
    (void)JqShared::Attempt(nullptr, [&] {
        layer.system = DeVozService::LasConversionService::DeclaredSystem(
            layer.directStore->Sources().front());
    });
}

/// The names of the sources that were written after the package: again, or only as copies. Each may
/// lie beside it.
std::vector<std::string> NewerSources(const PointCloudData& package)
{
    const QFileInfo packed(package.sourcePath());
    const auto& sources = package.info().sources;
    std::vector<std::string> files;
    for (const auto& source : sources) {
        QFileInfo file(packed.dir(), QFileInfo(ToQString(source.path)).fileName());
        if (!file.exists())
            file.setFile(ToQString(source.path));
        if (file.exists() && file.lastModified() > packed.lastModified())
            files.push_back(ToUtf8StdString(file.filePath()));
    }
    std::vector<std::string> names;
    for (const std::string& path : DeVozIO::MatchSources(sources, files).others)
        names.push_back(ToUtf8StdString(QFileInfo(ToQString(path)).fileName()));
    return names;
}

QStringList RemarksOn(const PointCloudLayer& layer)
{
    QStringList remarks;
    if (layer.packageData) {
        if (const auto newer = NewerSources(*layer.packageData); !newer.empty())
            remarks << QString("%1 比点云包新，显示的是打包时的点；"
                               "如果打包之后改动过，请再做一次“点云分层转换”。")
                           .arg(ToQString(JqShared::ListNames(newer, "个")));
    }
    if (layer.packageData ? layer.packageData->isColourEmpty() : layer.directStore->IsColourEmpty())
        remarks << "点云的颜色值全为 0，真彩色改按高程着色。";
    if (layer.directStore && layer.directStore->PointsOutsideHeaders() > 0)
        remarks << ToQString(
            DeVozIO::OutsideHeadersText(layer.directStore->PointsOutsideHeaders()));
    return remarks;
}

} // namespace

PointCloudLoadResult PointCloudLoadWorker::run(const ProgressCallback& progress,
                                               const CancelCallback& canceled) const
{
    auto result = Guarded<PointCloudLoadResult>([&]() -> PointCloudLoadResult {
        std::set<std::string> fileKeys;
        for (const QString& source : sources)
            fileKeys.insert(DeVozIO::FileKey(source.toStdString()));
        auto layer = shown;
        if (!layer || layer->fileKeys != fileKeys) {
            layer = std::make_shared<PointCloudLayer>();
            layer->fileKeys = fileKeys;
            const bool isPackage = DeVozIO::IsJlasPath(sources.front().toStdString());
            (isPackage ? LoadPackage : LoadIntoMemory)(*this, progress, canceled, *layer);
        }
        return {.success = true, .remarks = RemarksOn(*layer), .layer = layer};
    });
    result.canceled = !result.success && canceled && canceled();
    return result;
}

} // namespace Terrolan
