#include "vector/KmlFeatureReader.h"

#include "GdalDataset.h"
#include "GdalSetup.h"
#include "GuardInPlace.h"
#include "files/TextFile.h"
#include "text/Utf8.h"
#include "vector/KmlForGdal.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <ogrsf_frmts.h>

#include <atomic>
#include <filesystem>

namespace DeVozIO {
namespace {

using namespace JqDomain;

QByteArray ReadKmlBytes(const std::string& path)
{
    std::error_code failure;
    const bool exists = std::filesystem::exists(path, failure);
    Require(exists, "KML 文件不存在：" + path + (failure ? "（" + failure.message() + "）" : ""));
    const auto bytes = JqIO::ReadFileBytes(ToQString(path));
    Require(bytes, "KML 文件读取失败：" + path);
    Require(!bytes->isEmpty(), "KML 文件内容为空：" + path);
    Require(!bytes->startsWith("PK\3\4"),
            "这是压缩的 KMZ，不是 KML：请把它的后缀改为 .zip 并解压，再打开其中的 .kml 文件。\n" +
                path);
    return *bytes;
}

/// Chinese programs also write GBK, which the parser doesn't know, whether they say so or not.
QByteArray WithoutGbk(const QByteArray& kml)
{
    static const QRegularExpression declaration(
        R"(<\?xml[^>]*?(\sencoding\s*=\s*["']([^"']*)["']))");
    const auto declared = declaration.match(QString::fromLatin1(kml.left(200)));
    const QString encoding = declared.captured(2).toLower();
    const bool isWrongUtf8 = (encoding.isEmpty() || encoding == "utf-8") && !kml.contains('\0') &&
                             !QUtf8StringView(kml).isValidUtf8();
    if (!encoding.startsWith("gb") && !isWrongUtf8)
        return kml;
    return JqIO::DecodeText(kml).remove(declared.captured(1)).toUtf8();
}

/// Without the folder in memory, which says nothing to the user.
std::string OpenFailureHint(const std::string& folder)
{
    if (const QString text = QString(CPLGetLastErrorMsg()).remove(ToQString(folder));
        !text.isEmpty())
        return "（GDAL：" + text.toStdString() + "）";
    const bool hasDriver = GDALGetDriverByName("KML") || GDALGetDriverByName("LIBKML");
    return hasDriver ? "（请检查文件权限、共享盘连接或 KML 内容）"
                     : "（当前 GDAL 未注册 KML 驱动）";
}

/// Adds the finite vertices as a part when there are enough of them.
void AddPart(KmlFeature& feature, const OGRSimpleCurve& curve, std::size_t leastVertices)
{
    std::vector<CoordinatePoint> part;
    for (int i = 0; i < curve.getNumPoints(); ++i)
        if (const CoordinatePoint vertex{curve.getX(i), curve.getY(i), curve.getZ(i)};
            vertex.IsFinite())
            part.push_back(vertex);
    if (part.size() >= leastVertices)
        feature.parts.push_back(std::move(part));
}

/// `feature` brings all but the geometry.
void AddGeometry(const OGRGeometry& geometry, KmlFeature feature, KmlImportResult& result)
{
    int* count = nullptr;
    switch (wkbFlatten(geometry.getGeometryType())) {
    case wkbPoint: {
        const OGRPoint& point = *geometry.toPoint();
        const CoordinatePoint vertex{point.getX(), point.getY(), point.getZ()};
        if (!point.IsEmpty() && vertex.IsFinite())
            feature.parts = {{vertex}};
        count = &result.pointCount;
        break;
    }
    case wkbLineString:
        feature.kind = KmlGeometryKind::Line;
        AddPart(feature, *geometry.toLineString(), 2);
        count = &result.lineCount;
        break;
    case wkbPolygon:
        feature.kind = KmlGeometryKind::Polygon;
        for (const OGRLinearRing* ring : *geometry.toPolygon())
            AddPart(feature, *ring, 3);
        count = &result.polygonCount;
        break;
    case wkbMultiPoint:
    case wkbMultiLineString:
    case wkbMultiPolygon:
    case wkbGeometryCollection:
        for (const OGRGeometry* member : *geometry.toGeometryCollection())
            AddGeometry(*member, feature, result);
        return;
    default:
        break;
    }
    if (feature.parts.empty()) {
        ++result.skippedCount;
        return;
    }
    ++*count;
    result.features.push_back(std::move(feature));
}

std::string TextOf(const OGRFeature& placemark, const char* name)
{
    const int field = placemark.GetFieldIndex(name);
    return field >= 0 ? placemark.GetFieldAsString(field) : "";
}

/// The format's rule is that what says nothing lies on the ground.
KmlHeights HeightsOf(const OGRFeature& placemark, KmlHeights absolute)
{
    const std::string mode = TextOf(placemark, "altitudeMode");
    if (mode == "absolute")
        return absolute;
    return mode == "relativeToGround" ? KmlHeights::AboveGround : KmlHeights::OnGround;
}

/// Calls `beforeEach` before each placemark.
void ReadLayer(OGRLayer& layer, const OGRSpatialReference& target, KmlHeights absolute,
               const auto& beforeEach, KmlImportResult& result)
{
    OGRSpatialReference source =
        *(layer.GetSpatialRef() ? layer.GetSpatialRef() : OGRSpatialReference::GetWGS84SRS());
    source.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    const std::unique_ptr<OGRCoordinateTransformation> toTarget(
        OGRCreateCoordinateTransformation(&source, &target));
    Require(toTarget, "KML 坐标转换初始化失败");

    const std::string folder = *layer.GetName() ? layer.GetName() : "KML 要素";
    for (const auto& placemark : layer) {
        beforeEach();
        OGRGeometry* geometry = placemark->GetGeometryRef();
        if (!geometry || geometry->transform(toTarget.get()) != OGRERR_NONE) {
            ++result.skippedCount;
            continue;
        }
        const std::string name = TextOf(*placemark, "Name");
        AddGeometry(*geometry,
                    {.name = name.empty() ? folder : name,
                     .nameAttribute = name,
                     .heights = HeightsOf(*placemark, absolute)},
                    result);
    }
}

void ReadFeatures(KmlImportResult& result, const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled)
{
    const std::string& path = result.sourcePath;
    QByteArray bytes = PrepareKmlForGdal(WithoutGbk(ReadKmlBytes(path)));
    JqGdal::InitializeGdalOnce();
    CPLErrorReset();

    // From memory, so that nothing in the file can make GDAL look at its neighbours. Messages and
    // nameless features show the file's own name.
    static std::atomic<int> imports = 0;
    const std::string folder = "/vsimem/kml/" + std::to_string(++imports) + '/';
    const std::string memoryName =
        folder + QFileInfo(ToQString(path)).completeBaseName().toStdString() + ".kml";
    VSILFILE* published = VSIFileFromMemBuffer(
        memoryName.c_str(), reinterpret_cast<GByte*>(bytes.data()), bytes.size(), FALSE);
    Require(published, "KML 文件无法载入 GDAL 内存文件：" + path);
    VSIFCloseL(published);
    const auto unpublish = qScopeGuard([&] { VSIUnlink(memoryName.c_str()); });

    // Other drivers would follow a file name or an address that a false ".kml" holds.
    const char* const drivers[] = {"LIBKML", "KML", nullptr};
    const JqGdal::Dataset dataset(GDALDataset::Open(memoryName.c_str(), GDAL_OF_VECTOR, drivers));
    Require(dataset, "KML 文件无法打开：" + path + OpenFailureHint(folder));

    OGRSpatialReference target;
    Require(target.SetFromUserInput(result.targetSrs.c_str()) == OGRERR_NONE,
            "目标坐标系无法识别：" + result.targetSrs);
    target.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    const KmlHeights absolute =
        bytes.contains(KmlHeightsAboveSea) ? KmlHeights::AboveSea : KmlHeights::Absolute;

    GIntBig total = 0, read = 0;
    for (OGRLayer* layer : dataset->GetLayers())
        total += layer->GetFeatureCount();
    const auto report = [&] {
        if (read++ % 1000 != 0)
            return;
        JqShared::ThrowIfCanceled(canceled);
        JqShared::ReportProgress(progress, int(100 * read / std::max<GIntBig>(total, read)),
                                 "正在读取 KML 要素...");
    };
    for (OGRLayer* layer : dataset->GetLayers())
        ReadLayer(*layer, target, absolute, report, result);
}

} // namespace

KmlImportResult KmlFeatureReader::Read(const std::string& path, const std::string& targetSrs,
                                       const JqShared::ProgressCallback& progress,
                                       const JqShared::CancelCallback& canceled)
{
    KmlImportResult result{.sourcePath = path, .targetSrs = targetSrs};
    GuardInPlace(result, [&] {
        Require(!path.empty(), "KML 文件路径为空");
        Require(!targetSrs.empty(), "KML 目标坐标系为空");
        ReadFeatures(result, progress, canceled);
        Require(!result.features.empty(), "KML 中没有可加载的点、线或面要素");
        result.message = "KML 读取完成：" + KmlCountsText(result);
    });
    return result;
}

std::string KmlCountsText(const KmlImportResult& result)
{
    QString text = QString("点 %1，线 %2，面 %3")
                       .arg(result.pointCount)
                       .arg(result.lineCount)
                       .arg(result.polygonCount);
    if (result.skippedCount > 0)
        text += QString("，跳过 %1").arg(result.skippedCount);
    return text.toStdString();
}

} // namespace DeVozIO
