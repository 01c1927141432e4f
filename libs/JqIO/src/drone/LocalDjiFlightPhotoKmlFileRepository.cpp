#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"

#include "Errors.h"
#include "drone/FlightPhotoKmlDocument.h"
#include "files/AtomicFile.h"
#include "files/FolderListing.h"
#include "files/TextFile.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

namespace JqIO {
namespace {

using namespace JqDomain;
using namespace JqShared;

/// The number of a column such as "-12,N"; the tag is given in capitals.
std::optional<double> ParseTaggedValue(std::string_view column, std::string_view tag)
{
    const auto comma = column.find(',');
    if (comma == column.npos || AsciiUpper(column.substr(comma + 1)) != tag)
        return std::nullopt;
    return FieldAs<double>(column.substr(0, comma));
}

std::optional<int> ParseWeek(std::string_view column)
{
    if (column.starts_with('['))
        column.remove_prefix(1);
    if (column.ends_with(']'))
        column.remove_suffix(1);
    return FieldAs<int>(column);
}

std::optional<DjiMrkExposure> ParseMrkLine(std::string_view line)
{
    const auto columns = FirstWords<9>(line);
    if (!columns)
        return std::nullopt;
    const auto seconds = FieldAs<double>((*columns)[1]);
    const auto week = ParseWeek((*columns)[2]);
    const auto northMm = ParseTaggedValue((*columns)[3], "N");
    const auto eastMm = ParseTaggedValue((*columns)[4], "E");
    const auto downMm = ParseTaggedValue((*columns)[5], "V");
    const auto latitude = ParseTaggedValue((*columns)[6], "LAT");
    const auto longitude = ParseTaggedValue((*columns)[7], "LON");
    const auto height = ParseTaggedValue((*columns)[8], "ELLH");
    if (!(seconds && week && northMm && eastMm && downMm && latitude && longitude && height) ||
        std::abs(*latitude) > 90 || std::abs(*longitude) > 180)
        return std::nullopt;
    return DjiMrkExposure{.serial = AsciiUpper((*columns)[0]),
                          .week = *week,
                          .secondsOfWeek = *seconds,
                          .north = *northMm / 1000,
                          .east = *eastMm / 1000,
                          .vertical = *downMm / 1000,
                          .latitude = *latitude,
                          .longitude = *longitude,
                          .ellipsoidHeight = *height};
}

void SaveKml(const QString& path, const QString& document)
{
    Require(EnsureParentDirectory(path), "无法创建 KML 输出目录");
    const SaveOutcome outcome = SaveFile(path, document.toUtf8());
    Require(outcome != SaveOutcome::NotCreated, "KML 输出文件无法写入");
    Require(outcome == SaveOutcome::Saved, "KML 输出文件写入不完整");
}

} // namespace

DjiMrkReadResult LocalDjiFlightPhotoKmlFileRepository::ReadMrkFile(const std::string& path)
{
    DjiMrkReadResult result{.mrkPath = path};
    result.success = Attempt(&result.message, [&] {
        Require(!path.empty(), "MRK 文件路径为空");
        const QFileInfo file(ToQString(path));
        result.flightName = file.absoluteDir().dirName().toStdString();
        Require(file.isFile(), "MRK 文件不存在");
        const auto bytes = ReadFileBytes(file.filePath());
        Require(bytes.has_value(), "MRK 文件无法读取");
        for (const QString& line : SplitLines(DecodeText(*bytes))) {
            if (auto exposure = ParseMrkLine(line.toStdString()))
                result.exposures.push_back(std::move(*exposure));
            else if (!line.trimmed().isEmpty())
                ++result.invalidLineCount;
        }
        Require(!result.exposures.empty(), "MRK 文件中没有有效照片曝光点");
        result.message = "MRK 文件读取成功";
    });
    return result;
}

DjiFlightPhotoKmlResult
LocalDjiFlightPhotoKmlFileRepository::WriteFlightPhotoKml(const DjiFlightPhotoKmlRequest& request)
{
    DjiFlightPhotoKmlResult result;
    result.success = Attempt(&result.message, [&] {
        Require(!request.photoDirectory.empty() && !request.kmlPath.empty(),
                "照片目录或 KML 输出路径为空");
        const QString folder = ToQString(request.photoDirectory);
        Require(QFileInfo(folder).isDir(), "所选照片目录不存在");
        const auto mrkPaths = FilterBySuffix(ListFilesInTree(folder, Qt::CaseInsensitive), "mrk");
        result.mrkFileCount = int(mrkPaths.size());
        Require(!mrkPaths.isEmpty(), "所选目录及其子目录中没有 MRK 文件");

        std::vector<DjiMrkReadResult> flights;
        for (const QString& mrkPath : mrkPaths) {
            auto flight = ReadMrkFile(mrkPath.toStdString());
            result.invalidLineCount += flight.invalidLineCount;
            result.photoCount += int(flight.exposures.size());
            if (flight.success)
                flights.push_back(std::move(flight));
            else
                ++result.failedMrkFileCount;
        }
        Require(!flights.empty(), "全部 MRK 文件均未包含有效照片曝光点");

        const QString kmlPath = QFileInfo(ToQString(request.kmlPath)).absoluteFilePath();
        SaveKml(kmlPath, BuildFlightPhotoKmlDocument(flights));
        result.flightCount = int(flights.size());
        result.kmlPath = kmlPath.toStdString();
        result.message = QString("所有架次照片 KML 已生成，架次=%1，照片=%2")
                             .arg(result.flightCount)
                             .arg(result.photoCount)
                             .toStdString();
    });
    return result;
}

} // namespace JqIO
