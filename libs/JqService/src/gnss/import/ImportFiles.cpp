#include "gnss/import/ImportFiles.h"

#include "files/FilePaths.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/observations/ObservationFileReader.h"
#include "text/Utf8.h"

#include <QDir>
#include <QRegularExpression>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;

namespace {

QString LowerSuffix(const std::string& path)
{
    return QFileInfo(ToQString(path)).suffix().toLower();
}

/// Reads the observation in a file into the record; false for a navigation file.
using ObservationReader = std::function<bool(const std::string& path, ImportFileSlot& slot)>;

ImportFileSlot ReadImportFile(const Project& project, const std::string& path, bool redated,
                              const ObservationReader& read, const ImportReporter& reporter)
{
    reporter.ThrowIfCanceled();
    ImportFileSlot slot{.path = JqIO::AbsolutePath(path),
                        .exists = QFile::exists(ToQString(path)),
                        .redated = redated};
    const auto hashed = reporter.FileStageCallback(path, "正在核对文件内容");
    hashed(0);
    slot.fingerprint = JqIO::Gnss::ComputeFileFingerprint(path, reporter.Cancel(), hashed);

    const auto isKnown = [&](const ObservationFile& record) { return slot.IsSourceOf(record); };
    if (!redated && std::ranges::any_of(project.files, isKnown)) {
        slot.kind = ImportFileSlot::Kind::Duplicate;
    } else {
        reporter.FileStage(path, "正在读取观测信息");
        if (read(path, slot))
            slot.kind = ImportFileSlot::Kind::Observation;
    }
    reporter.FileStageEnded(path);
    return slot;
}

/// All that an RTCM 3 inspection needs of a project, with the files that were just read.
Project DateContext(const Project& project, const std::vector<ImportFileSlot>& read)
{
    Project context;
    context.projectFilePath = project.projectFilePath;
    context.files = project.files;
    for (const ImportFileSlot& slot : read)
        if (slot.kind == ImportFileSlot::Kind::Observation)
            context.files.push_back(slot.file);
    return context;
}

bool HasNavigationHeader(const std::string& path)
{
    QFile file(ToQString(path));
    const QByteArray line = file.open(QIODevice::ReadOnly) ? file.readLine(256) : QByteArray();
    const qsizetype label = line.indexOf("RINEX VERSION / TYPE"); // in column 61
    return label >= 60 && QByteArray("NGHJL").contains(line[label - 40]);
}

std::vector<std::string> FindFiles(const std::set<std::string>& folders,
                                   const ImportReporter& reporter, const auto& isWanted)
{
    std::vector<std::string> found;
    for (const std::string& folder : folders) {
        reporter.ThrowIfCanceled();
        for (const QFileInfo& entry :
             QDir(ToQString(folder)).entryInfoList(QDir::Files, QDir::Name)) {
            reporter.ThrowIfCanceled();
            if (std::string path = entry.absoluteFilePath().toStdString(); isWanted(path))
                found.push_back(std::move(path));
        }
    }
    return found;
}

} // namespace

bool IsRtcmFile(const std::string& path)
{
    const QString suffix = LowerSuffix(path);
    return suffix == "rtcm3" || suffix == "rtk" || suffix == "bin";
}

bool IsNavigationFileName(const std::string& path)
{
    static const QRegularExpression suffixes(
        "^(?:[ghl]?nav|rnx|n|[0-9]{2}[nghljpq]|[nghljpq][0-9]{2})$");
    return suffixes.match(LowerSuffix(path)).hasMatch();
}

std::string DetectObservationMode(const ObservationFile& file)
{
    const QString suffix = LowerSuffix(file.path);
    if (suffix == "bin" || suffix == "rtk")
        return ObservationMode::Kinematic;
    if (suffix == "gns" || IsGnsFile(file))
        return ObservationMode::Static;
    return !file.occupations.empty() || file.recordPoint ? ObservationMode::Kinematic
                                                         : ObservationMode::Static;
}

bool ImportFileSlot::IsSourceOf(const ObservationFile& record) const
{
    return (!fingerprint.empty() && fingerprint == record.fingerprint) ||
           (!exists && path == record.path);
}

std::vector<ImportFileSlot> ReadImportFiles(const Project& project, std::vector<std::string> paths,
                                            const std::map<std::string, double>& rtcmDateAnchors,
                                            const RtcmDateCallback& askDate,
                                            const ImportReporter& reporter)
{
    const std::size_t firstRtcm =
        std::ranges::stable_partition(paths, std::not_fn(IsRtcmFile)).begin() - paths.begin();
    std::vector<ImportFileSlot> read(paths.size());
    const auto readRange = [&](std::size_t first, std::size_t end,
                               const ObservationReader& reader) {
        ForEachOnThreads(
            end - first, ImportThreads, "观测读取线程发生未知错误", [&](std::size_t i) {
                const std::string& path = paths[first + i];
                const bool redated = IsRtcmFile(path) && rtcmDateAnchors.contains(path);
                ImportFileSlot& slot = read[first + i];
                const std::string error = FileErrorOf(
                    [&] { slot = ReadImportFile(project, path, redated, reader, reporter); });
                if (error.empty())
                    return;
                reporter.FileStageEnded(path);
                slot = {.path = JqIO::AbsolutePath(path),
                        .kind = ImportFileSlot::Kind::Unreadable,
                        .error = error};
            });
    };

    readRange(0, firstRtcm, [&](const std::string& path, ImportFileSlot& slot) {
        return JqIO::Gnss::ReadObservationFile(
            path, slot.file, reporter.Cancel(), slot.fingerprint,
            reporter.FileStageCallback(path, "正在读取观测信息"));
    });

    std::mutex asking;
    const RtcmDateCallback askInTurn = [&](const std::string& path, const std::string& message) {
        const std::lock_guard lock(asking);
        return JqShared::IsCanceled(reporter.Cancel()) ? 0 : askDate(path, message);
    };
    const Project context = DateContext(project, read);
    readRange(firstRtcm, paths.size(), [&](const std::string& path, ImportFileSlot& slot) {
        slot.file = GnssProcessingService::ReadRtcmObservation(
            context, path, reporter.Cancel(), slot.redated ? rtcmDateAnchors.at(path) : 0,
            askDate ? askInTurn : RtcmDateCallback());
        return true;
    });
    return read;
}

std::vector<std::string> FindNavigationFiles(const std::set<std::string>& folders,
                                             const ImportReporter& reporter)
{
    return FindFiles(folders, reporter, [](const std::string& path) {
        return IsNavigationFileName(path) && HasNavigationHeader(path);
    });
}

std::vector<std::string> FindMrkFiles(const std::set<std::string>& folders,
                                      const ImportReporter& reporter)
{
    return FindFiles(folders, reporter,
                     [](const std::string& path) { return LowerSuffix(path) == "mrk"; });
}

} // namespace JqService::Gnss
