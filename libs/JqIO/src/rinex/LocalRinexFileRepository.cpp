#include "rinex/LocalRinexFileRepository.h"

#include "files/AtomicFile.h"
#include "files/FileCopy.h"
#include "files/FilePaths.h"
#include "files/FolderListing.h"
#include "rinex/BaseStationDistribution.h"
#include "rinex/RinexHeaderText.h"
#include "text/Utf8.h"

#include <QDir>

namespace JqIO {
namespace {

using namespace JqDomain;

/// The navigation files beside an observation file, in whatever letter case they have.
QFileInfoList ListCompanionFiles(const QFileInfo& observation)
{
    QStringList names{observation.completeBaseName() + ".nav"};
    if (observation.suffix().size() >= 2)
        for (const QChar letter : QStringView(u"cglnpq"))
            names << observation.completeBaseName() + '.' + observation.suffix().left(2) + letter;
    // Long names: `..._01D_30S_MO.rnx` lies beside `..._01D_MN.rnx`.
    if (observation.suffix().toLower() == "rnx")
        for (const QChar system : QStringView(u"MGRECJIS"))
            names << observation.completeBaseName().section('_', 0, -3) + '_' + system + "N.rnx";
    QFileInfoList files = observation.absoluteDir().entryInfoList(QDir::Files);
    files.removeIf([&](const QFileInfo& file) {
        return file == observation || !names.contains(file.fileName(), Qt::CaseInsensitive);
    });
    return files;
}

/// By name; a `.rnx` file, whose name also serves navigation data, by its first line.
bool IsObservationFile(const QString& path)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    QFile file(path);
    if (suffix == "rnx")
        return file.open(QIODevice::ReadOnly) && file.readLine(256).mid(20, 1) == "O";
    return suffix == "obs" || (suffix.size() == 3 && suffix.endsWith('o'));
}

/// Each day's folder holds files of the same names, and the output folder may be one of them.
bool WouldDestroy(const QString& source, const QString& target)
{
    return QFileInfo::exists(target) && !HoldSameObservations(source, target);
}

void CopyWithPosition(const QString& source, const QString& target,
                      const UCoordinatePoint& geocentric)
{
    QFile file(source);
    Require(file.open(QIODevice::ReadOnly), "复制 RINEX 观测文件失败");
    AtomicFile copy(target);
    Require(geocentric.IsFinite() && copy.isOpen() &&
                CopyWithApproximatePosition(file, copy, geocentric) && copy.Commit(),
            "写入 RINEX 近似坐标失败");
}

} // namespace

RinexHeaderReadResult LocalRinexFileRepository::ReadHeader(const std::string& path)
{
    return Guarded<RinexHeaderReadResult>([&] {
        QFile file(ToQString(path));
        Require(file.open(QIODevice::ReadOnly), "无法打开 RINEX 观测文件");
        RinexObservationInfo info{.path = path};
        Require(ParseHeaderLines(ReadHeaderLines(file), info),
                "RINEX 文件缺少有效的 APPROX POSITION XYZ");
        if (info.lastObservationTime.empty())
            info.lastObservationTime = ReadLastEpochTime(file);
        return RinexHeaderReadResult{true, info, "RINEX 文件头读取完成"};
    });
}

std::vector<std::string>
LocalRinexFileRepository::FindObservationFiles(const std::string& directory)
{
    std::vector<std::string> paths;
    for (const QString& path :
         ListFilesInTree(ToQString(directory), Qt::CaseSensitive, FileLinks::LeftOut))
        if (IsObservationFile(path))
            paths.push_back(path.toStdString());
    return paths;
}

PositionWriteResult
LocalRinexFileRepository::WriteApproximatePosition(const PositionUpdateItem& item,
                                                   const PositionUpdateRequest& request,
                                                   const UCoordinatePoint& geocentric)
{
    return Guarded<PositionWriteResult>([&] {
        const QFileInfo source(ToQString(item.sourcePath));
        const QDir folder(ToQString(request.outputDirectory));
        Require(source.isFile(), "源 RINEX 文件不存在");
        Require(QDir().mkpath(folder.absolutePath()), "无法创建 RINEX 输出目录");
        const QString target = folder.absoluteFilePath(source.fileName());
        Require(!IsSameFile(source.filePath(), target), "输出目录不能覆盖源 RINEX 文件");
        Require(!WouldDestroy(source.filePath(), target),
                "输出目录已有内容不同的同名文件，未覆盖：" + target);
        CopyWithPosition(source.filePath(), target, geocentric);

        PositionWriteResult result{.success = true,
                                   .outputPath = target.toStdString(),
                                   .message = "RINEX 近似坐标修改完成"};
        for (const QFileInfo& companion : ListCompanionFiles(source)) {
            const QString copy = folder.absoluteFilePath(companion.fileName());
            if (WouldDestroy(companion.filePath(), copy) ||
                !CopyReplacing(companion.filePath(), copy))
                result.messages.push_back("伴随文件复制失败：" +
                                          companion.filePath().toStdString());
        }
        return result;
    });
}

BaseStationDistributionResult
LocalRinexFileRepository::DistributeBaseStation(const BaseStationDistributionRequest& request,
                                                const FileCountCallback& progress,
                                                const JqShared::CancelCallback& canceled)
{
    return Guarded<BaseStationDistributionResult>(
        [&] { return DistributeToFlights(request, progress, canceled); });
}

} // namespace JqIO
