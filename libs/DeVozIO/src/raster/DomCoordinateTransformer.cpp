#include "raster/DomCoordinateTransformer.h"

#include "GuardInPlace.h"
#include "PlaneDeclaration.h"
#include "SamePath.h"
#include "files/SiblingPath.h"
#include "files/TextFile.h"
#include "files/WriteFailure.h"
#include "raster/PendingRaster.h"
#include "raster/RasterOutputs.h"
#include "raster/RasterSidecars.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace DeVozIO {

using namespace JqDomain;
using JqAlgorithm::T47PointChain;

namespace {

void RequireMoved(const JqDomain::T47TransformResult& moved)
{
    Require(moved.success, "T47 参数转换失败：" + moved.message);
}

void CheckOverwrite(const DomCoordinateTransformRequest& request)
{
    const QString output = ToQString(request.outputPath);
    for (const QString& path : OutputSidecarPaths(output) + QStringList(output))
        Require(request.overwrite || !QFileInfo::exists(path), "输出文件或旁路文件已存在");
}

void ProtectInputSidecars(const QString& input, const QString& output)
{
    for (const QString& suffix : WorldFileSuffixCandidates(input) + QStringList(".prj")) {
        const QString sidecar = JqIO::SiblingPath(input, suffix);
        for (const QString& written : OutputSidecarPaths(output))
            Require(!QFileInfo::exists(sidecar) || !IsSamePath(sidecar, written),
                    "输出旁路文件不能覆盖输入旁路文件");
    }
}

void CheckPaths(RasterTransformRun& run)
{
    const QString input = ToQString(run.request.inputPath);
    const QString output = ToQString(run.request.outputPath);
    Require(!input.isEmpty(), "输入文件路径为空");
    Require(!output.isEmpty(), "输出文件路径为空");
    Require(QFileInfo(input).isFile(), "输入文件不存在");
    run.result.inputFound = true;
    Require(!IsSamePath(input, output), "输出文件不能与输入文件相同");
    ProtectInputSidecars(input, output);
    Require(!OutputDriverName(output).empty(), "当前仅支持输出为 tif、tiff、png、jpg 或 jpeg");
    Require(JqIO::EnsureParentDirectory(output), "无法创建输出目录");
    CheckOverwrite(run.request);
}

/// GDAL reads most world files itself, and then lists them after the raster.
bool UsesWorldFile(GDALDataset& dataset)
{
    const CPLStringList files(dataset.GetFileList());
    for (int i = 1; i < files.size(); ++i)
        if (const QString name = QString(files[i]).toLower();
            name.endsWith('w') || name.endsWith(".wld"))
            return true;
    return false;
}

/// A single band is unpacked on all cores. Several bands share their blocks in the file, which
/// would then be unpacked again for each.
JqGdal::Dataset OpenForAllCores(const std::string& path)
{
    JqGdal::Dataset source = JqGdal::OpenRaster(path);
    if (!source || source->GetRasterCount() > 1)
        return source;
    const CPLConfigOptionSetter allCores("GDAL_NUM_THREADS", "ALL_CPUS", false);
    return JqGdal::OpenRaster(path);
}

void OpenSource(RasterTransformRun& run)
{
    const QString input = ToQString(run.request.inputPath);
    run.source = OpenForAllCores(run.request.inputPath);
    Require(run.source, "无法打开输入文件");

    RasterPlacement& placement = run.placement;
    if (run.source->GetGeoTransform(placement.source.data()) == CE_None) {
        run.result.geoTransformFromDataset = !UsesWorldFile(*run.source);
    } else {
        const auto found = FindInputWorldFile(input);
        Require(found, "输入文件缺少地理变换信息");
        placement.source = *found;
    }
    run.result.geoTransformFromWorldFile = !run.result.geoTransformFromDataset;
    placement.output = placement.source;

    placement.projectionWkt = DeclaredRasterSystem(*run.source, input);
    run.result.projectionFromPrjFile = !placement.projectionWkt.empty() &&
                                       placement.projectionWkt != run.source->GetProjectionRef();
    Require(run.source->GetRasterXSize() > 0 && run.source->GetRasterYSize() > 0 &&
                run.source->GetRasterCount() > 0,
            "输入影像尺寸或波段数量无效");
}

/// The grid through three transformed corners; it is rotated as they are.
GeoTransform OutputGrid(const T47PointChain& chain, const GeoTransform& source, int width,
                        int height)
{
    const auto corner = [&](int column, int row) {
        const auto [east, north] = ApplyGeoTransform(source, column, row);
        const auto moved = chain.TransformPointForward(east, north, 0);
        RequireMoved(moved);
        return RasterPoint{moved.x, moved.y};
    };
    const RasterPoint origin = corner(0, 0), right = corner(width, 0), below = corner(0, height);
    return {origin.x, (right.x - origin.x) / width, (below.x - origin.x) / height,
            origin.y, (right.y - origin.y) / width, (below.y - origin.y) / height};
}

void PlaceInTargetPlane(RasterTransformRun& run)
{
    const DomCoordinateTransformRequest& request = run.request;
    RasterPlacement& placement = run.placement;
    const int width = run.source->GetRasterXSize(), height = run.source->GetRasterYSize();
    RequirePlaneCoordinates(placement.source, width, height);
    run.result.t47Applied = true;
    const auto meridian = JqAlgorithm::T47CentralMeridian(request.parameters);
    SourceCoordinates source = request.source;
    if (source.centralMeridian == 0)
        source.centralMeridian = meridian.value_or(0);
    const T47PointChain& chain = placement.chain.emplace(request.parameters, source);
    RequireSourcePlane(placement.projectionWkt, request.parameters, source);
    placement.projectionWkt =
        meridian ? DeclaredPlane(JqAlgorithm::TargetPlane(request.parameters, source)) : "";
    run.result.targetProjectionBuilt = !placement.projectionWkt.empty();

    placement.output = OutputGrid(chain, placement.source, width, height);
    // A warp whose points all fail would give a blank image and call it a success.
    const RasterPoint centre = ApplyGeoTransform(placement.output, width / 2.0, height / 2.0);
    if (placement.NeedsWarp())
        RequireMoved(chain.TransformPointInverse(centre.x, centre.y, 0));
}

struct OutputKind {
    void (*write)(RasterTransformRun&, const QString&);
    const char* writeFailure;
    const char* transformed = "DOM 坐标转换完成";
    const char* copied = "DOM 文件复制完成（未应用 T47 坐标转换）";
};

OutputKind ChooseOutput(const RasterTransformRun& run)
{
    const std::string driver = OutputDriverName(ToQString(run.request.outputPath));
    Require(GetGDALDriverManager()->GetDriverByName(driver.c_str()), "无法获取输出驱动");
    if (run.placement.chain && run.request.elevationMode) {
        Require(driver == "GTiff", "DEM/DSM 输出当前仅支持 tif 或 tiff");
        return {WriteElevation, "写入 DEM 数据失败"};
    }
    if (driver == "PNG")
        return {WritePng, "无法创建 PNG 输出文件", "DOM 坐标转换完成（8 位单通道 PNG）",
                "DOM 文件复制完成（8 位单通道 PNG，未应用 T47 坐标转换）"};
    if (driver == "JPEG")
        return {WriteJpeg, "无法创建 JPEG 输出文件"};
    return {WriteOrthophoto, "写入 DOM 数据失败"};
}

void WriteOutput(RasterTransformRun& run)
{
    const OutputKind kind = ChooseOutput(run);
    const QString outputPath = ToQString(run.request.outputPath);
    PendingRaster output(outputPath);
    JqIO::WriteTo(outputPath, [&] { kind.write(run, output.Path()); });
    run.ThrowIfCanceled();
    CheckOverwrite(run.request); // the writing may have taken an hour
    output.Commit(run.placement, kind.writeFailure);

    DomCoordinateTransformResult& result = run.result;
    const QStringList sidecars = OutputSidecarPaths(outputPath);
    result.worldFilePath = sidecars[0].toStdString();
    if (!run.placement.projectionWkt.empty())
        result.projectionFilePath = sidecars[1].toStdString();
    result.message = run.placement.chain ? kind.transformed : kind.copied;
    if (!run.remark.empty())
        result.message += "；" + run.remark;
    const int units = result.totalBlocks > 0 ? result.totalBlocks : 100;
    run.ReportProgress(100, "finish", "处理完成", units, units);
}

} // namespace

std::string DomCoordinateTransformer::DeclaredSystem(const std::string& path)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const JqGdal::Dataset raster = JqGdal::OpenRaster(path);
    return raster ? DeclaredRasterSystem(*raster, ToQString(path)) : "";
}

DomCoordinateTransformResult
DomCoordinateTransformer::Transform(const DomCoordinateTransformRequest& request,
                                    DomProgressCallback progress, JqShared::CancelCallback canceled)
{
    DomCoordinateTransformResult result{.inputPath = request.inputPath,
                                        .outputPath = request.outputPath};
    GuardInPlace(result, [&] {
        RasterTransformRun run{request, result, std::move(progress), std::move(canceled)};
        run.ThrowIfCanceled(); // when a batch is stopped, hundreds may still be waiting
        CheckPaths(run);
        run.ReportProgress(2, "prepare", "开始读取输入文件");
        OpenSource(run);
        if (request.parametersLoaded && request.parameters.IsUsable())
            PlaceInTargetPlane(run);
        run.ThrowIfCanceled();
        WriteOutput(run);
    });
    return result;
}

} // namespace DeVozIO
