#include "gnss/flights/DronePhotoStatus.h"

#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/PpkTrajectories.h"
#include "gnss/flights/DroneFlights.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QDir>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqIO::Sha256Digest;

namespace {

bool IsFile(const std::string& path)
{
    return QFileInfo(ToQString(path)).isFile();
}

bool HasCurrentTrajectory(const BaselineTask* task)
{
    return task && HasCurrentResult(*task) && IsTrajectorySolution(task->result);
}

bool HasTrajectoryFile(const BaselineTask& task)
{
    const QFileInfo file(ToQString(FindTaskTrajectoryFile(task)));
    return file.isFile() && file.size() > 0;
}

bool IsTrajectoryReady(const BaselineTask* task)
{
    return HasCurrentTrajectory(task) && HasTrajectoryFile(*task);
}

bool AddContent(Sha256Digest& digest, const std::string& path)
{
    QFile file(ToQString(path));
    if (!IsFile(path) || !file.open(QIODevice::ReadOnly))
        return false;
    QByteArray piece(64 * 1024, Qt::Uninitialized);
    qint64 count = 0;
    while ((count = file.read(piece.data(), piece.size())) > 0)
        digest.Add({piece.constData(), count});
    return count == 0;
}

std::string FileStamp(const std::string& path)
{
    const QFileInfo file(ToQString(path));
    return '\n' + path +
           QString(" %1 %2 %3")
               .arg(file.size())
               .arg(file.lastModified().toMSecsSinceEpoch())
               .arg(file.metadataChangeTime().toMSecsSinceEpoch())
               .toStdString();
}

std::string ResultOf(const BaselineTask& task)
{
    return task.id + task.inputSignature + task.outputVersion;
}

/// The slow beginning of a signature; null when a file can't be read.
const Sha256Digest* DigestFiles(const std::vector<const BaselineTask*>& tasks,
                                const std::string& mrkPath, DroneSignatureCache& cache)
{
    std::string stamp = FileStamp(mrkPath);
    for (const BaselineTask* task : tasks)
        stamp += ResultOf(*task) + FileStamp(FindTaskTrajectoryFile(*task));
    if (const auto known = cache.flights.find(mrkPath);
        known != cache.flights.end() && known->second.stamp == stamp)
        return &known->second.digest;

    cache.flights.erase(mrkPath);
    DroneSignatureCache::Files files{stamp};
    files.digest.Add("drone-photo-2"); // the number of the rules for pairing
    for (const BaselineTask* task : tasks) {
        files.digest.Add(ResultOf(*task));
        if (!AddContent(files.digest, FindTaskTrajectoryFile(*task)))
            return nullptr;
        if (task == tasks.front() && !AddContent(files.digest, mrkPath))
            return nullptr;
    }
    return &cache.flights.emplace(mrkPath, files).first->second.digest;
}

void AddNumbers(Sha256Digest& digest, auto... numbers)
{
    (digest.Add(QByteArray::number(double(numbers), 'g', 17).append(';')), ...);
}

void AddCoordinateSettings(Sha256Digest& digest, const Project& project)
{
    const auto& plane = project.projection;
    AddNumbers(digest, plane.configured, plane.centralMeridian, plane.projectionHeight,
               plane.falseEasting, plane.falseNorthing, plane.hasHeightAnomaly,
               plane.heightFittingConfigured, plane.heightAnomaly, plane.ellipsoid.semiMajorAxis,
               plane.ellipsoid.inverseFlattening, plane.zoneWidth, plane.averageLatitude,
               plane.scaleFactor, plane.includeZone, plane.northPositive, plane.eastPositive,
               plane.modelCode);
    AddNumbers(digest, project.sourceEllipsoid.semiMajorAxis,
               project.sourceEllipsoid.inverseFlattening);
    const auto& fit = plane.forward;
    // A model that is only chosen for the next fit moves no photo.
    const int heightModel = HasHeightFitting(plane) ? fit.Type : 0;
    AddNumbers(digest, fit.CX, fit.CY, fit.Ra, fit.Km, heightModel, fit.a, fit.b, fit.c, fit.d,
               fit.e, fit.f);
    const auto& seven = plane.sevenForward;
    AddNumbers(digest, seven.CX, seven.CY, seven.CZ, seven.RX, seven.RY, seven.RZ, seven.Km);
}

QByteArray ListFolder(const std::string& folder)
{
    QByteArray listing;
    for (const QFileInfo& file : QDir(ToQString(folder)).entryInfoList(QDir::Files, QDir::Name))
        listing += file.fileName().toUtf8() + QByteArray::number(file.size()) + ';' +
                   QByteArray::number(file.lastModified().toMSecsSinceEpoch()) + ';';
    return listing;
}

/// Of a folder that has just changed, the time may still stay the same after the next change.
bool IsSettled(const std::string& folder)
{
    constexpr qint64 CoarsestFileTimeMs = 2000;
    return QFileInfo(ToQString(folder)).lastModified().msecsTo(QDateTime::currentDateTime()) >
           CoarsestFileTimeMs;
}

void AddFolderListing(Sha256Digest& digest, const DroneFlight& flight, DroneSignatureCache& cache)
{
    const std::string& folder = flight.photoDirectory;
    if (folder.empty())
        return;
    // An MRK file among the photos is listed too, and a folder doesn't notice what is overwritten.
    const std::string stamp = FileStamp(folder) + FileStamp(flight.mrkPath);
    DroneSignatureCache::Folder& known = cache.folders[folder];
    if (known.stamp != stamp) {
        const bool settled = IsSettled(folder);
        known = {settled ? stamp : "", ListFolder(folder)};
    }
    digest.Add(known.listing);
}

bool HasTrajectoryTask(const Project& project)
{
    std::set<std::string_view> rovers;
    for (const ObservationFile& file : project.files)
        if (file.mode == ObservationMode::Kinematic && !file.recordPoint)
            rovers.insert(file.id);
    return std::ranges::any_of(project.tasks, [&](const BaselineTask& task) {
        return task.processingEnabled && task.recordIndex == 0 && rovers.contains(task.toFile);
    });
}

constexpr char RemovableHint[] = "。不再需要的架次可以在架次管理中移除。";

/// What stands in the way of the flight's photos; else its task goes into `toProcess` if need be.
std::string CheckFlight(const Project& project, const DroneFlight& stored,
                        std::set<std::string>& toProcess)
{
    DroneFlight flight{stored.mrkPath, stored.photoDirectory, stored.taskId};
    const auto mrk = ReadFlightMrk(flight);
    if (!mrk.success || mrk.invalidLineCount > 0)
        return std::string("MRK 缺失、为空或有无法解析的曝光记录，请检查") + RemovableHint;
    MatchFlightTrajectory(project, flight, mrk);
    if (flight.taskId.empty())
        return flight.message + RemovableHint;
    const BaselineTask* task = FindBaselineTask(project, flight.taskId);
    if (!task)
        return "未找到轨迹任务，请检查基站和动态观测的时段并重新匹配。";
    if (flight.photoDirectory.empty())
        return "请在架次管理中指定照片目录。";
    if (ListFlightPhotos(flight).empty())
        return "照片目录不存在或没有照片，请在架次管理中指定。";
    if (!IsTrajectoryReady(task) && !task->processingEnabled)
        return "关联轨迹任务已停用，请先启用基线处理。";
    // One that failed beside the flight's own leaves its photos without a position, and no more.
    const auto canUse = [](const BaselineTask& other) {
        return IsTrajectoryReady(&other) || (other.processingEnabled && other.state != "失败");
    };
    for (const BaselineTask* needed :
         FindFlightTasks(project, flight.taskId, ExposureTimesOf(mrk.exposures), canUse))
        if (!IsTrajectoryReady(needed))
            toProcess.insert(needed->id);
    return {};
}

} // namespace

std::vector<const BaselineTask*> FindSolvedFlightTasks(const Project& project,
                                                       const DroneFlight& flight)
{
    if (!HasCurrentTrajectory(FindBaselineTask(project, flight.taskId)))
        return {};
    std::vector<double> times(flight.photos.size());
    std::ranges::transform(flight.photos, times.begin(), &DronePhoto::gps);
    return FindFlightTasks(project, flight.taskId, std::move(times),
                           [](const BaselineTask& task) { return IsTrajectoryReady(&task); });
}

std::string DronePhotoInputSignature(const Project& project, const DroneFlight& flight,
                                     DroneSignatureCache* cache)
{
    const std::vector<const BaselineTask*> tasks = FindSolvedFlightTasks(project, flight);
    if (tasks.empty())
        return {};
    DroneSignatureCache own;
    if (!cache)
        cache = &own;
    const Sha256Digest* files = DigestFiles(tasks, flight.mrkPath, *cache);
    if (!files)
        return {};
    Sha256Digest digest = *files;
    AddCoordinateSettings(digest, project);
    AddFolderListing(digest, flight, *cache);
    return digest.HexDigest();
}

bool IsDronePhotoResultCurrent(const Project& project, const DroneFlight& flight,
                               DroneSignatureCache* cache)
{
    return !flight.signature.empty() &&
           flight.signature == DronePhotoInputSignature(project, flight, cache);
}

std::string DroneFlightStatusText(const Project& project, const DroneFlight& flight,
                                  DroneSignatureCache* cache)
{
    const BaselineTask* task = FindBaselineTask(project, flight.taskId);
    if (!task)
        return "未关联轨迹任务；请自动匹配或指定任务";
    if (!task->hasResult)
        return "轨迹待解算；请点击照片POS计算";
    if (!task->current)
        return "轨迹已过期；请点击照片POS计算重算";
    if (!IsTrajectorySolution(task->result))
        return "关联成果不是动态轨迹，请检查任务";
    if (!HasTrajectoryFile(*task))
        return "轨迹文件缺失或为空，请检查成果文件";
    if (!IsFile(flight.mrkPath))
        return "MRK 文件缺失，请检查曝光记录";
    if (flight.photos.empty())
        return "轨迹已解算，可计算照片";
    const std::string signature = DronePhotoInputSignature(project, flight, cache);
    if (signature.empty())
        return "轨迹或 MRK 文件不可读取，请检查文件";
    return signature == flight.signature ? "照片已计算；" + flight.message
                                         : "轨迹已解算，照片成果待重算";
}

DronePhotoFlags DronePhotoState(const Project& project, DroneSignatureCache* cache)
{
    const auto isReady = [&](const DroneFlight& flight) {
        return IsTrajectoryReady(FindBaselineTask(project, flight.taskId)) &&
               IsFile(flight.mrkPath);
    };
    const auto hasPhotos = [](const DroneFlight& flight) { return !flight.photos.empty(); };
    const auto isStale = [&](const DroneFlight& flight) {
        return hasPhotos(flight) && !IsDronePhotoResultCurrent(project, flight, cache);
    };
    const auto& flights = project.droneFlights;
    const bool anyPhotos = std::ranges::any_of(flights, hasPhotos);
    return {.trajectoryAvailable =
                HasTrajectoryTask(project) || std::ranges::any_of(flights, isReady),
            .hasPhotoResults = anyPhotos,
            .photoResultsCurrent = anyPhotos && std::ranges::none_of(flights, isStale)};
}

std::string PrepareDronePhotoComputation(const Project& project, std::vector<std::string>& taskIds)
{
    taskIds.clear();
    if (project.droneFlights.empty())
        return "请在架次管理中导入 MRK 曝光记录并指定照片目录。";
    if (std::string fault = ValidateProjectionSettings(project.projection, true); !fault.empty())
        return fault;
    std::set<std::string> toProcess;
    for (const DroneFlight& flight : project.droneFlights)
        if (const std::string fault = CheckFlight(project, flight, toProcess); !fault.empty())
            return QFileInfo(ToQString(flight.mrkPath)).fileName().toStdString() + "：" + fault;
    taskIds.assign(toProcess.begin(), toProcess.end());
    return {};
}

} // namespace JqService::Gnss
