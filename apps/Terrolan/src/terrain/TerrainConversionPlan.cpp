#include "terrain/TerrainConversionPlan.h"

#include "terrain/TifSourceInspection.h"
#include "text/Utf8.h"

#include <QStringList>
#include <QtMath>

namespace Terrolan {

using namespace JqDomain;

namespace {

double SquareKilometres(const GeoBounds& degrees)
{
    constexpr double KilometresPerDegree = 111.32;
    return std::cos(qDegreesToRadians((degrees.minY + degrees.maxY) / 2)) *
           (degrees.maxX - degrees.minX) * KilometresPerDegree * (degrees.maxY - degrees.minY) *
           KilometresPerDegree;
}

} // namespace

TerrainConversionPlan PlanTerrainConversion(const std::string& profile,
                                            const TifSourceInspectionResult& source,
                                            bool nonStandardProjection)
{
    TifToJqtConversionRequest request;
    request.targetProfile = profile;
    request.compression = TerrainCompression::Zlib;
    request.fineEncoding = profile != PlanarDisplayProfile;
    if (profile == PlanarLosslessProfile)
        return {request, "平面 DSM 无损"};
    request.dataType = TerrainDataType::Int16Scaled;
    if (profile == PlanarDisplayProfile)
        return {request, "平面 DSM 轻量显示（2 倍水平采样、厘米级量化）"};

    request.compression = TerrainCompression::Zstd;
    if (source.coordinateKind != GeographicSource)
        request.projectionTransformMode = nonStandardProjection
                                              ? ProjectionTransformMode::T47Parameters
                                              : ProjectionTransformMode::StandardProjection;
    // Only a source in degrees comes with a recommendation.
    const int recommended = source.recommendedMaxLod;
    if (recommended < 0)
        return {request, "三维地球地形，小范围精细档，自动层级"};
    if (recommended == 0 || SquareKilometres(source.extent) <= 3000)
        return {request, QString("三维地球地形，小范围精细档，最大层级 %1").arg(recommended)};
    request.maxLod = std::max(0, recommended - 2);
    request.fineEncoding = false;
    return {request, QString("三维地球地形，大范围轻量档，最大层级 %1（推荐 %2）")
                         .arg(request.maxLod)
                         .arg(recommended)};
}

QString DescribeTerrainSource(const TifSourceInspectionResult& source)
{
    QStringList facts;
    if (source.rasterSizeValid)
        facts << QString("%1×%2").arg(source.rasterWidth).arg(source.rasterHeight);
    facts << DeVozIO::CoordinateKindText(source.coordinateKind);
    if (source.epsgCode > 0)
        facts << QString("EPSG:%1").arg(source.epsgCode);
    if (source.recommendedMaxLod >= 0)
        facts << QString("推荐层级 %1").arg(source.recommendedMaxLod);

    QStringList lines{QString("源数据检查完成：%1").arg(facts.join("，"))};
    if (!source.metadataIssue.empty())
        lines << QString("检查提示：%1").arg(ToQString(source.metadataIssue));
    if (source.coordinateKind == UnidentifiedSource)
        lines << "坐标提示：未可靠识别坐标系；如为非标准投影，请选择 T47 参数文件。";
    else if (source.coordinateKind == ProjectedSource && !source.standardProjection)
        lines << "坐标提示：未识别为标准投影；如需转换，请选择 T47 参数文件。";
    else if (!source.isInDeclaredArea)
        lines
            << "坐标提示：范围不在文件自带坐标系的适用区域内，可能在地方坐标系中；用于三维地球时，请选择 T47 参数文件。";
    return lines.join('\n');
}

} // namespace Terrolan
