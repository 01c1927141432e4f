#include "rinex/BaseStationDistribution.h"

#include "files/FileCopy.h"
#include "files/FilePaths.h"
#include "rinex/LocalRinexFileRepository.h"
#include "text/Utf8.h"

#include <QDirIterator>

namespace JqIO {
namespace {

using namespace JqDomain;

constexpr QDir::Filters PlainFiles = QDir::Files | QDir::NoSymLinks;

QStringList FindRtkFiles(const QString& root, const JqShared::CancelCallback& canceled)
{
    QStringList paths;
    for (QDirIterator files(root, PlainFiles, QDirIterator::Subdirectories); files.hasNext();) {
        JqShared::ThrowIfCanceled(canceled, "已取消基站文件分发");
        if (const QString path = files.next(); path.endsWith(".RTK", Qt::CaseInsensitive))
            paths << path;
    }
    paths.sort();
    return paths;
}

QFileInfoList FilesWithSuffix(const QDir& folder, const QString& suffix)
{
    return folder.entryInfoList({"*." + suffix}, PlainFiles, QDir::Name | QDir::IgnoreCase);
}

void RenameRelatedFiles(const QFileInfo& rtk, BaseStationDistributionResult& result)
{
    const QDir folder = rtk.absoluteDir();
    QStringList flights;
    for (const QFileInfo& file : FilesWithSuffix(folder, "RTK"))
        flights << file.completeBaseName();
    const auto isNamedAfterAFlight = [&](const QFileInfo& file) {
        return flights.contains(file.completeBaseName(), Qt::CaseInsensitive);
    };
    const auto isThisFlights = [&](const QFileInfo& file) {
        return file.completeBaseName().compare(rtk.completeBaseName(), Qt::CaseInsensitive) == 0;
    };

    for (const char* suffix :
         {"CLC", "CLI", "DBG", "IMU", "LDR", "LDRT", "RPOS", "RTL", "RTS", "SIG"}) {
        const QFileInfoList files = FilesWithSuffix(folder, suffix);
        const auto stray = std::ranges::find_if_not(files, isNamedAfterAFlight);
        const auto own = std::ranges::find_if(files, isThisFlights);
        if (stray == files.end() || own < stray)
            continue;
        const QString newPath = folder.filePath(rtk.completeBaseName() + '.' + suffix);
        if (own != files.end() || QFileInfo::exists(newPath))
            result.messages.push_back("目标文件已存在，未重命名：" + newPath.toStdString());
        else if (QDir().rename(stray->filePath(), newPath))
            ++result.renameCount;
        else
            result.messages.push_back("文件重命名失败：" + stray->filePath().toStdString());
    }
}

/// As the base file of another day, which only serves its own flights.
bool BeginsAtAnotherTime(const std::string& path, const std::string& otherPath)
{
    const auto start = [](const std::string& file) {
        return LocalRinexFileRepository::ReadHeader(file).observation.firstObservationTime;
    };
    const std::string other = start(otherPath);
    return !other.empty() && other != start(path);
}

void Serve(const QFileInfo& rtk, const BaseStationDistributionRequest& request,
           BaseStationDistributionResult& result)
{
    const QString base = ToQString(request.baseObservationPath);
    const QString target = rtk.absoluteDir().filePath(rtk.completeBaseName() + ".OBS");
    if (!request.replaceOtherTimes &&
        BeginsAtAnotherTime(request.baseObservationPath, target.toStdString()))
        result.otherTimes.push_back(target.toStdString());
    else if (IsSameFile(base, target) || CopyReplacing(base, target))
        ++result.distributedCount;
    else
        result.messages.push_back("基站文件分发失败：" + target.toStdString());
}

} // namespace

BaseStationDistributionResult DistributeToFlights(const BaseStationDistributionRequest& request,
                                                  const FileCountCallback& progress,
                                                  const JqShared::CancelCallback& canceled)
{
    const auto report = [&](int done, int total) {
        if (progress)
            progress(done, total);
    };
    const QString base = ToQString(request.baseObservationPath),
                  root = ToQString(request.l2Directory);
    Require(QFileInfo::exists(base), "待分发的基站观测文件不存在");
    Require(QFileInfo(root).isDir(), "L2 观测目录不存在");
    report(0, 0);
    const QStringList flights = FindRtkFiles(root, canceled);
    Require(!flights.isEmpty(), "所选目录中未找到 RTK 文件");

    BaseStationDistributionResult result;
    for (int done = 0; done < flights.size(); ++done) {
        report(done, flights.size());
        if (JqShared::IsCanceled(canceled)) {
            result.canceled = true;
            result.message = QString("已取消分发，已处理 %1/%2 个 L2 目录")
                                 .arg(done)
                                 .arg(flights.size())
                                 .toStdString();
            return result;
        }
        Serve(QFileInfo(flights[done]), request, result);
        if (request.renameRelatedFiles)
            RenameRelatedFiles(QFileInfo(flights[done]), result);
    }
    report(flights.size(), flights.size());
    result.message = "已向 " + std::to_string(result.distributedCount) + " 个 L2 目录分发基站文件";
    if (request.renameRelatedFiles)
        result.message += "，重命名 " + std::to_string(result.renameCount) + " 个关联文件";
    result.success = result.messages.empty();
    return result;
}

} // namespace JqIO
