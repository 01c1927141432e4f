// Packages named .jdem, .jdom and .jlas load, in upper case and under Chinese names too. The same
// bytes under the old suffixes .jqt, .jqf and .jqc are refused.
#include "selftest/Scenarios.h"

#include "GdalDataset.h"
#include "GdalSetup.h"
#include "raster/RasterPackageWorkflow.h"
#include "selftest/CloudChecks.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "workbench/Controllers.h"

#include <QDir>
#include <QTemporaryDir>
#include <ogr_spatialref.h>

namespace Terrolan {

namespace {

void PackElevation(const QString& raster, const QString& package)
{
    const QDir folder = QFileInfo(package).dir();
    folder.mkpath("work");
    const auto convertInto = [&](const QString& target) {
        JqDomain::TifToJqtConversionRequest request;
        request.sourceTifPath = raster.toStdString();
        request.targetPath = target.toStdString();
        request.targetProfile = JqDomain::PlanarLosslessProfile;
        request.workspaceDirectory = folder.filePath("work").toStdString();
        return DeVozWorkflow::LocalTerrainConversionWorkflow::ConvertTifToJqt(request, {}, {});
    };
    Require(!convertInto(folder.filePath("rejected.jqt")).success, "旧高程后缀仍可写出");
    const auto result = convertInto(package);
    Require(result.success, result.message);
}

void PackImage(const QString& raster, const QString& package)
{
    const auto result = DeVozWorkflow::RasterPackageWorkflow().Build(
        {.source = raster.toStdString(), .target = package.toStdString()});
    Require(result.success, result.message);
}

struct RasterKind {
    const char* rasterName;
    int bands;
    GDALDataType type;
    LayerKind planarKind;
    bool (ProjectedRasterController::*loadProjected)(const QString& path);
    void (*pack)(const QString& raster, const QString& package);
    const char* packageName;
    const char* packageNotLoaded;
    const char* legacyName;
};

/// The elevation comes first: the projected view drapes an image over it.
constexpr RasterKind Kinds[] = {
    {"中文高程.tif", 1, GDT_Float32, LayerKind::Dsm, &ProjectedRasterController::loadProjectedDsm,
     PackElevation, "中文高程.JDEM", "JDEM 投影三维加载失败", "legacy.jqt"},
    {"中文影像.tif", 3, GDT_Byte, LayerKind::Dom, &ProjectedRasterController::loadProjectedDom,
     PackImage, "中文影像.JDOM", "JDOM 投影三维加载失败", "legacy.jqf"},
};

/// 32 x 32 pixels of 1 m in UTM zone 50N; band k holds 100 + k.
void WriteSampleRaster(const QString& path, const RasterKind& kind)
{
    JqGdal::InitializeGdalOnce();
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName("GTiff");
    Require(driver, "GTiff 驱动不可用");
    JqGdal::Dataset raster(driver->Create(qUtf8Printable(path), 32, 32, kind.bands, kind.type, {}));
    const auto fill = [&] {
        double place[] = {500000, 1, 0, 3000032, 0, -1};
        raster->SetGeoTransform(place);
        OGRSpatialReference system;
        system.importFromEPSG(32650);
        raster->SetSpatialRef(&system);
        for (int band = 1; band <= kind.bands; ++band)
            raster->GetRasterBand(band)->Fill(100 + band);
        return JqGdal::CloseWritten(std::move(raster));
    };
    Require(raster && fill(), "无法创建栅格样例");
}

void CheckRasterSuffixes(Controllers& controllers, const QDir& folder, const RasterKind& kind)
{
    const auto loadsPlanar = [&](const QString& path) {
        return controllers.planarRasters.loadPlanarImageLayer(path, kind.planarKind, "format_test");
    };
    const auto loadsProjected = std::bind_front(kind.loadProjected, &controllers.projectedRasters);

    const QString raster = folder.filePath(kind.rasterName);
    WriteSampleRaster(raster, kind);
    Require(loadsPlanar(raster) && loadsProjected(raster), "中文原始 TIFF 二维或三维加载失败");

    const QString package = folder.filePath(kind.packageName);
    kind.pack(raster, package);
    Require(loadsProjected(package), kind.packageNotLoaded);
    Require(loadsPlanar(package), "新栅格后缀二维加载失败");

    const QString legacy = folder.filePath(kind.legacyName);
    Require(QFile::copy(package, legacy) && !loadsPlanar(legacy) && !loadsProjected(legacy),
            "旧栅格后缀仍被接受");
}

void CheckPointCloudSuffixes(const SelfTestRun& run, const QDir& folder)
{
    const auto loads = [&](const QString& path) {
        const auto& clouds = run.controllers.pointClouds.projectedPointClouds();
        const std::size_t before = clouds.size();
        return run.controllers.pointClouds.load({path}, ViewKind::Projected) &&
               WaitForPointCloudLoadIdle(run) && clouds.size() > before;
    };
    const QString package = folder.filePath("points.JLAS");
    PackCloud(run.firstSample(), package);
    Require(loads(package), "JLAS 投影三维加载失败");

    const QString legacy = folder.filePath("legacy.jqc");
    Require(QFile::copy(package, legacy) && !loads(legacy), "旧点云后缀仍被接受");
}

} // namespace

void RunFormatExtensionScenario(const SelfTestRun& run)
{
    const QTemporaryDir folder;
    Require(folder.isValid() && !run.samples.isEmpty(), "缺少后缀测试目录或 LAS 样例");
    for (const RasterKind& kind : Kinds)
        CheckRasterSuffixes(run.controllers, folder.path(), kind);
    CheckPointCloudSuffixes(run, folder.path());
}

} // namespace Terrolan
