#include "vector/KmlImportService.h"

#include "Errors.h"
#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "coordinates/MeridianSide.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/T47Transformer.h"
#include "vector/KmlFeatureReader.h"

namespace DeVozService {
namespace {

using namespace JqDomain;
using DeVozIO::KmlFeatureReader;

constexpr const char* Wgs84 = "EPSG:4326";

/// Only ellipsoidal heights are converted with the place. Throws for a vertex that can't be.
void ToLocalPlane(std::vector<KmlFeature>& features, const T47ParameterSet& parameters)
{
    constexpr auto Geodetic = CoordinateKind::Geodetic, Plane = CoordinateKind::Plane;
    const JqAlgorithm::T47Transformer transformer(
        parameters, Geodetic, Plane, JqAlgorithm::LeadsBack(parameters, Geodetic, Plane));
    for (KmlFeature& feature : features) {
        for (auto& part : feature.parts) {
            for (CoordinatePoint& vertex : part) {
                UCoordinatePoint plane;
                if (const char* failure =
                        transformer.Transform({vertex.y, vertex.x, vertex.z}, plane))
                    ThrowRuntimeError(JqAlgorithm::ExplainT47Failure(failure));
                const bool isEllipsoidal =
                    feature.heights == KmlHeights::Absolute && vertex.z != 0; // 0: none is known
                vertex = {plane.y, plane.x, isEllipsoidal ? plane.z : vertex.z};
            }
        }
    }
}

KmlImportResult ImportThroughT47(const KmlImportRequest& request, const auto& read)
{
    Require(!request.t47ParameterFile.empty(), "未选择 KML 使用的 T47 参数文件");
    const auto file = JqIO::MemoryT47ParameterFileRepository::Load(request.t47ParameterFile);
    Require(file.success, file.message.empty() ? "T47 参数文件加载失败" : file.message);

    KmlImportResult result = read(Wgs84);
    if (!result.success)
        return result;
    std::string reason;
    const bool moved =
        JqShared::Attempt(&reason, [&] { ToLocalPlane(result.features, file.parameters); });
    Require(moved, "KML 要素执行 T47 坐标转换失败：" + reason);
    result.targetSrs = "LOCAL-T47";
    result.message = "KML 读取及 T47 转换完成：" + DeVozIO::KmlCountsText(result);
    return result;
}

} // namespace

KmlImportResult KmlImportService::Import(const KmlImportRequest& request,
                                         const JqShared::ProgressCallback& progress,
                                         const JqShared::CancelCallback& canceled)
{
    const auto read = [&](const std::string& targetSrs) {
        return KmlFeatureReader::Read(request.kmlPath, targetSrs, progress, canceled);
    };
    auto result = Guarded<KmlImportResult>([&] {
        Require(!request.kmlPath.empty(), "KML 文件路径为空");
        if (request.targetKind == KmlTargetKind::Geographic)
            return read(Wgs84);
        if (request.targetKind != KmlTargetKind::StandardCrs)
            return ImportThroughT47(request, read);
        Require(!request.targetCrs.empty(), "未指定 KML 目标标准坐标系");
        return read(request.targetCrs);
    });
    result.sourcePath = request.kmlPath;
    return result;
}

} // namespace DeVozService
