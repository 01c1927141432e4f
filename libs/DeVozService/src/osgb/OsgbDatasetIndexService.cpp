#include "osgb/OsgbDatasetIndexService.h"

#include "Errors.h"
#include "coordinates/T47ParameterService.h"
#include "osgb/OsgbDeclaredPlace.h"
#include "osgb/OsgbIndexFile.h"
#include "osgb/OsgbPlacement.h"

#include <QFileInfo>

namespace DeVozService {
namespace {

using namespace JqDomain;
using DeVozIO::NormalizeOsgbPath;

std::string DetectCoordTransformMode(const QString& path, const T47ParameterFileResult& file)
{
    if (path.isEmpty())
        return "none";
    if (!file.success)
        return QFileInfo(path).isFile() ? "invalid" : "missing";
    switch (file.parameters.model) {
    case ConversionModel::FourParameter:
        return "four_parameter";
    case ConversionModel::SevenParameter:
        return "seven_parameter";
    case ConversionModel::Cgcs2000:
        return "cgcs2000";
    default:
        return "unknown";
    }
}

void ApplyParameterFile(const QString& path, ObliqueIndexData& index)
{
    const auto file = QFileInfo(path).isFile()
                          ? JqService::T47ParameterService::LoadParameterFile(path.toStdString())
                          : T47ParameterFileResult{};
    index.transformParameterFile = path.toStdString();
    index.coordTransformMode = DetectCoordTransformMode(path, file);
    index.insert = JqAlgorithm::ComputeOsgbInsertTransform(
        file.success ? file.parameters : T47ParameterSet{}, index.origin);
}

void RequireMetadataFile(const QString& path)
{
    Require(QFileInfo(path).isFile(), QString("metadata.xml 不存在：%1").arg(path));
}

ObliqueIndexResult BuildIndex(const QString& folder, const QString& metadataPath,
                              const QString& parameterFile,
                              const JqShared::CancelCallback& canceled)
{
    ObliqueIndexData index{.datasetName = QFileInfo(folder).fileName().toStdString(),
                           .datasetRoot = folder.toStdString(),
                           .metadataXml = metadataPath.toStdString(),
                           .rootFiles = DeVozIO::DiscoverOsgbRootFiles(folder, canceled)};
    Require(!index.rootFiles.empty(),
            "未在数据目录中发现可作为根节点的 OSGB 文件。请选择含有 Data 文件夹的模型目录。");
    if (!metadataPath.isEmpty()) {
        RequireMetadataFile(metadataPath);
        DeVozIO::ReadOsgbMetadataXml(metadataPath, index);
    }
    ApplyParameterFile(NormalizeOsgbPath(parameterFile), index);
    return {true, std::move(index)};
}

/// Another datum or a projection height up to 1000 m moves a model by less, UTM by more.
bool IsSamePlace(const CoordinatePoint& a, const CoordinatePoint& b)
{
    constexpr double degrees = 0.005;
    return std::abs(std::remainder(a.x - b.x, 360)) < degrees && std::abs(a.y - b.y) < degrees;
}

} // namespace

ObliqueIndexResult OsgbDatasetIndexService::buildIndexFromDirectory(
    const QString& folder, const QString& parameterFile, const JqShared::CancelCallback& canceled)
{
    return Guarded<ObliqueIndexResult>([&] {
        const QString root = NormalizeOsgbPath(folder);
        Require(QFileInfo(root).isDir(), QString("OSGB 数据目录不存在：%1").arg(root));
        return BuildIndex(root, DeVozIO::FindOsgbMetadataXml(root), parameterFile, canceled);
    });
}

ObliqueIndexResult
OsgbDatasetIndexService::buildIndexFromMetadataFile(const QString& metadataPath,
                                                    const QString& parameterFile,
                                                    const JqShared::CancelCallback& canceled)
{
    return Guarded<ObliqueIndexResult>([&] {
        const QString path = NormalizeOsgbPath(metadataPath);
        RequireMetadataFile(path);
        return BuildIndex(QFileInfo(path).absolutePath(), path, parameterFile, canceled);
    });
}

OsgbGlobePlaces OsgbDatasetIndexService::findGlobePlaces(const ObliqueIndexData& index)
{
    const auto insert = DeVozIO::FindDeclaredOsgbPlace(index);
    if (!insert)
        return {index};
    ObliqueIndexData declared = index;
    declared.insert = *insert;
    declared.transformParameterFile.clear();
    declared.coordTransformMode = "none";
    // A T47 set starts from a plane.
    if (index.insert.translation == index.origin || DeVozIO::IsLocalOsgbSystem(index.srs))
        return {declared};
    if (IsSamePlace(index.insert.translation, insert->translation))
        return {index};
    return {index, declared};
}

ObliqueIndexResult OsgbDatasetIndexService::loadIndex(const QString& path)
{
    return Guarded<ObliqueIndexResult>([&] {
        return ObliqueIndexResult{true, DeVozIO::ReadOsgbIndex(NormalizeOsgbPath(path))};
    });
}

FileWriteResult OsgbDatasetIndexService::saveIndex(const ObliqueIndexData& index,
                                                   const QString& path)
{
    return Guarded<FileWriteResult>([&] {
        const QString target = NormalizeOsgbPath(path);
        DeVozIO::WriteOsgbIndex(index, target);
        return FileWriteResult{true, target.toStdString(), {}};
    });
}

QString OsgbDatasetIndexService::defaultIndexPath(const QString& folder)
{
    const QString root = NormalizeOsgbPath(folder);
    return root + '/' + QFileInfo(root).fileName() + ".json";
}

} // namespace DeVozService
