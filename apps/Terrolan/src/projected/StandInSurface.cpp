#include "projected/StandInSurface.h"

#include "Errors.h"
#include "app/Log.h"
#include "levelstore/PictureReader.h"
#include "projected/SurfaceComposition.h"
#include "text/Utf8.h"

namespace Terrolan {

using JqShared::Log;

namespace {

QSize HalvedToFit(const ImageLayerEntry& layer, int limit)
{
    QSize size(layer.width, layer.height);
    while (std::max(size.width(), size.height()) > limit)
        size = {size.width() / 2, size.height() / 2};
    return size.expandedTo({2, 2});
}

/// Throws the warning that explains why there is none.
void AddMesh(ImageLayerEntry& layer)
{
    const QString path = ToQString(layer.name);
    const QSize size = HalvedToFit(layer, 512);
    Log::WriteLog(QString("投影三维 DSM 调试：文件=%1 网格=%2x%3 原始=%4x%5")
                      .arg(path, QString::number(size.width()), QString::number(size.height()),
                           QString::number(layer.width), QString::number(layer.height)));
    HeightGrid grid(layer.extent, size.width(), size.height());
    std::string error;
    const bool read = JqShared::Attempt(&error, [&] { SampleElevation(layer, grid); });
    const ElevationCoding& coding = layer.coding;
    Log::WriteLog(QString("投影三维 DSM 调试：NoData has=%1 value=%2 RasterIO=%3")
                      .arg(coding.hasNoData ? "true" : "false",
                           coding.hasNoData ? QString::number(coding.noData, 'g', 16) : "N/A")
                      .arg(read ? CE_None : CE_Failure));
    Require(read, QString("投影三维 DSM 警告：RasterIO 失败，回退参考平面 %1，原因=%2")
                      .arg(path, error.c_str()));

    const HeightRange range = grid.range();
    const auto heightText = [&](double height) {
        return range.isEmpty() ? "N/A" : QString::number(height, 'f', 3);
    };
    Log::WriteLog(QString("投影三维 DSM 调试：有效样本=%1 最小高程=%2 最大高程=%3")
                      .arg(grid.validCount())
                      .arg(heightText(range.min), heightText(range.max)));
    Log::WriteLog(QString("投影三维 DSM 调试：有效率=%1%")
                      .arg(100.0 * grid.validCount() / grid.heights.size(), 0, 'f', 2));
    Require(!range.isEmpty(),
            QString("投影三维 DSM 警告：未读取到有效高程样本，回退参考平面 %1").arg(path));

    const auto mesh = MeshHeightGrid(grid);
    Log::WriteLog(QString("投影三维 DSM 调试：三角形数=%1").arg(TriangleCount(*mesh)));
    Require(TriangleCount(*mesh) > 0,
            QString("投影三维 DSM 警告：有效样本存在但未生成三角网，回退参考平面 %1").arg(path));
    AddPickTree(*mesh);
    layer.standIn = PlaceMesh(mesh, CenterOf(layer.extent));
    layer.heights = range;
    layer.heightsAreGuessed = false;
}

/// White when it can't be read.
osg::ref_ptr<osg::Texture2D> ReadWholePicture(const ImageLayerEntry& layer)
{
    const QSize size = HalvedToFit(layer, 1024);
    std::vector<osg::Vec4ub> texels(size.width() * size.height());
    const LevelRead read{.window = {0, 0, layer.width, layer.height},
                         .width = size.width(),
                         .height = size.height()};
    if (!JqShared::Attempt(nullptr,
                           [&] { ReadPicture(*layer.store, layer.colours, read, texels); }))
        std::ranges::fill(texels, osg::Vec4ub(255, 255, 255, 255));
    return MakeNorthUpTexture(texels, size.width(), size.height());
}

void AddReferencePlane(ImageLayerEntry& layer, double height)
{
    HeightGrid corners(layer.extent, 2, 2);
    corners.heights.assign(4, float(height));
    corners.validity.assign(4, 1);
    const auto mesh = MeshHeightGrid(corners);
    DrapeTexture(*mesh, CenterOf(layer.extent), ReadWholePicture(layer), layer.extent);
    layer.standIn = PlaceMesh(mesh, CenterOf(layer.extent));
    layer.heights = {height, height};
    layer.heightsAreGuessed = true;
}

} // namespace

void AddStandInSurface(ImageLayerEntry& layer, double referenceHeight)
{
    if (std::string warning; !JqShared::Attempt(&warning, [&] { AddMesh(layer); })) {
        Log::WriteLog(ToQString(warning));
        AddReferencePlane(layer, referenceHeight);
    }
}

} // namespace Terrolan
