#include "ErrorText.h"
#include "files/FilePaths.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/AntennaHeights.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/import/ImportFiles.h"
#include "gnss/import/ImportProgressRelay.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/import/ObservationCaches.h"
#include "gnss/store/ProjectPaths.h"
#include "rinex/RinexHeaderText.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

std::string FolderOf(const std::string& path)
{
    return QFileInfo(ToQString(path)).absolutePath().toStdString();
}

void AppendIfAbsent(std::vector<std::string>& list, const std::string& path)
{
    if (std::ranges::find(list, path) == list.end())
        list.push_back(path);
}

/// A save-as puts copies of the sources into the project. Their originals may be corrected later.
bool IsCorrectedOriginal(const ObservationFile& fresh, const ObservationFile& copy)
{
    return JqIO::Gnss::IsCopyOfSource(copy.path, fresh.path) && fresh.startGps < copy.endGps &&
           copy.startGps < fresh.endGps;
}

/// The same observations with another position: two stations of them would make a baseline of 0 m.
bool HasOnlyAnotherPosition(const ObservationFile& fresh, const ObservationFile& file)
{
    return fresh.startGps == file.startGps && fresh.endGps == file.endGps &&
           JqIO::HoldSameObservations(ToQString(fresh.path), ToQString(file.path));
}

/// Takes the files that were read into a working copy, one after the other.
class FileMerge {
public:
    explicit FileMerge(Project& project) : m_project(project) {}

    void Add(ImportFileSlot slot)
    {
        using Kind = ImportFileSlot::Kind;
        ObservationFile* known = Find([&](const auto& file) { return slot.IsSourceOf(file); });
        if (known && !slot.redated) {
            MoveObservationSource(m_project, *known, slot.path);
            folders.insert(FolderOf(slot.path));
        } else if (slot.kind == Kind::Observation) {
            AddObservation(std::move(slot.file));
            folders.insert(FolderOf(slot.path));
        } else if (slot.kind == Kind::Navigation) {
            chosenNavigation.push_back(slot.path);
            AppendIfAbsent(m_project.navigationFiles, slot.path);
        }
        // What remains is a copy of content that this very import has replaced.
    }

    std::set<std::string> newFileIds;
    std::set<std::string> folders; // of the observation files
    std::vector<std::string> chosenNavigation;

private:
    ObservationFile* Find(const auto& matches)
    {
        const auto file = std::ranges::find_if(m_project.files, matches);
        return file == m_project.files.end() ? nullptr : &*file;
    }

    void AddObservation(ObservationFile fresh)
    {
        ObservationFile* old = Find([&](const ObservationFile& file) {
            return file.path == fresh.path || file.fingerprint == fresh.fingerprint ||
                   IsCorrectedOriginal(fresh, file) || HasOnlyAnotherPosition(fresh, file);
        });
        if (!old) {
            ConvertAntennaHeights(fresh);
            newFileIds.insert(fresh.id);
            m_project.files.push_back(std::move(fresh));
            return;
        }
        const auto isCopy = [](const auto& file) {
            return JqIO::IsCorrectedCopy(ToQString(file.path));
        };
        if (isCopy(*old) && !isCopy(fresh) && HasOnlyAnotherPosition(fresh, *old))
            return; // the copy stands for its original
        const bool redated = fresh.version == RtcmVersion && old->startGps != fresh.startGps;
        if (old->fingerprint != fresh.fingerprint || redated) {
            MoveObservationSource(m_project, *old, fresh.path);
            ReplaceChangedObservation(*old, std::move(fresh));
        }
    }

    void ConvertAntennaHeights(ObservationFile& file)
    {
        if (IsReceiverFile(file) &&
            !JqShared::Attempt(nullptr, [&] { ApplyImportAntennaHeight(file, Antennas()); }))
            file.status += "；本地天线库读取失败，请检查天线管理器";
        if (!file.occupations.empty())
            file.mode = ObservationMode::Kinematic;
        for (int number = 1; IsHcnFile(file) && number <= std::ssize(file.occupations); ++number) {
            ObservationFile view = ObservationForRecordPoint(file, number);
            ApplyImportAntennaHeight(view, Antennas());
            // The point keeps its method as the receiver named it.
            ObservationOccupation& point = file.occupations[number - 1];
            view.measurementMethod = point.measurementMethod;
            StoreRecordPointHeights(point, view);
        }
    }

    const std::vector<AntennaModel>& Antennas()
    {
        if (!m_antennas)
            m_antennas = LoadAntennaLibrary();
        return *m_antennas;
    }

    Project& m_project;
    std::optional<std::vector<AntennaModel>> m_antennas;
};

/// The path up to where names part: "DJI_0001" of "DJI_0001_Timestamp.MRK", beside which lies
/// "DJI_0001_PPKOBS.obs".
std::string FlightName(const std::string& mrk)
{
    const std::size_t name = mrk.rfind('/') + 1;
    const std::size_t part = mrk.find('_', name) != mrk.npos ? mrk.rfind('_') : mrk.rfind('.');
    return mrk.substr(0, part);
}

/// The rover beside an MRK file. A base may have been put there too: it has another name, or began
/// earlier and ended later.
bool IsDroneRecording(const Project& project, const ObservationFile& file,
                      const std::vector<std::string>& mrkFiles)
{
    const std::string folder = FolderOf(file.path);
    const auto liesBeside = [&](const std::string& path) { return FolderOf(path) == folder; };
    const auto hasFlightName = [&](const ObservationFile& each) {
        return std::ranges::any_of(mrkFiles, [&](const std::string& mrk) {
            return each.path.starts_with(FlightName(mrk));
        });
    };
    if (IsReceiverFile(file) || std::ranges::none_of(mrkFiles, liesBeside))
        return false;
    return hasFlightName(file) ||
           std::ranges::none_of(project.files, [&](const ObservationFile& other) {
               const bool isEnclosed = file.startGps < other.startGps && other.endGps < file.endGps;
               return liesBeside(other.path) && (isEnclosed || hasFlightName(other));
           });
}

std::string ModeOfNewFile(const ObservationFile& file, const std::string& importMode)
{
    if (importMode.empty())
        return file.mode;
    if (importMode == "自动" || importMode == "无人机自动")
        return DetectObservationMode(file);
    return importMode == "无人机" ? ObservationMode::Kinematic : ObservationMode::Static;
}

void ListOwnNavigationData(Project& project)
{
    for (const ObservationFile& file : project.files) {
        if ((IsReceiverFile(file) || file.version == RtcmVersion) &&
            std::ranges::count(file.navigation, file.path) > 0)
            AppendIfAbsent(project.navigationFiles, file.path);
    }
}

/// Every file gets the navigation files of its folder, and those that the user chose by hand.
void LinkNavigationFiles(Project& project, const std::vector<std::string>& chosen)
{
    std::map<std::string, std::vector<std::string>> byFolder;
    for (const std::string& path : project.navigationFiles)
        byFolder[FolderOf(path)].push_back(path);
    for (ObservationFile& file : project.files) {
        for (const std::string& path : byFolder[FolderOf(file.path)])
            AppendIfAbsent(file.navigation, path);
        for (const std::string& path : chosen)
            AppendIfAbsent(file.navigation, path);
    }
}

/// A copy with a corrected position lies in a folder below its original, where the day's orbits
/// stay.
void LinkNavigationFromAbove(Project& project, const std::set<std::string>& folders,
                             const ImportReporter& reporter)
{
    std::map<std::string, std::vector<std::string>> found;
    for (ObservationFile& file : project.files) {
        const std::string folder = FolderOf(file.path);
        if (!file.navigation.empty() || !folders.contains(folder))
            continue;
        const auto [above, isNew] = found.try_emplace(FolderOf(folder));
        if (isNew)
            above->second = FindNavigationFiles({above->first}, reporter);
        for (const std::string& path : above->second) {
            AppendIfAbsent(project.navigationFiles, path);
            file.navigation.push_back(path);
        }
    }
}

struct MergedFiles {
    std::set<std::string> newFileIds;
    std::vector<std::string> mrkFiles; // beside the observation files
};

MergedFiles MergeFiles(Project& project, std::vector<ImportFileSlot> files, const std::string& mode,
                       const ImportReporter& reporter, SourceFailures& failures)
{
    FileMerge merge(project);
    for (ImportFileSlot& slot : files) {
        reporter.ThrowIfCanceled();
        const std::string path = slot.path;
        if (std::string error = FileErrorOf([&] { merge.Add(std::move(slot)); }); !error.empty())
            failures[path] = std::move(error);
    }
    std::vector<std::string> mrkFiles;
    if (mode == "无人机" || mode == "无人机自动")
        mrkFiles = FindMrkFiles(merge.folders, reporter);
    for (ObservationFile& file : project.files) {
        if (!merge.newFileIds.contains(file.id))
            continue;
        file.mode = IsDroneRecording(project, file, mrkFiles) ? ObservationMode::Kinematic
                                                              : ModeOfNewFile(file, mode);
    }

    ListOwnNavigationData(project);
    if (mode != "无人机")
        for (const std::string& path : FindNavigationFiles(merge.folders, reporter))
            AppendIfAbsent(project.navigationFiles, path);
    LinkNavigationFiles(project, merge.chosenNavigation);
    if (mode != "无人机")
        LinkNavigationFromAbove(project, merge.folders, reporter);
    return {std::move(merge.newFileIds), std::move(mrkFiles)};
}

/// What has no cache leaves again, or goes back to what it was before the import.
void TakeBackSources(Project& project, const Project& before, const SourceFailures& failures)
{
    std::erase_if(project.files, [&](ObservationFile& file) {
        if (!failures.contains(file.path))
            return false;
        const ObservationFile* old = FindObservationFile(before, file.id);
        if (old && old->fingerprint != file.fingerprint)
            file = *old;
        return !old;
    });
    const auto isGone = [&](const std::string& path) {
        return failures.contains(path) && std::ranges::count(before.navigationFiles, path) == 0;
    };
    std::erase_if(project.navigationFiles, isGone);
    for (ObservationFile& file : project.files)
        std::erase_if(file.navigation, isGone);
}

void UpdateFlights(Project& project, const std::vector<std::string>& mrkFiles,
                   const std::string& mode)
{
    AddDroneFlights(project, mrkFiles, true);
    if (mode == "基站")
        for (DroneFlight& flight : project.droneFlights)
            MatchFlightTrajectory(project, flight, ReadFlightMrk(flight));
}

Project ImportInto(const Project& before, const std::vector<std::string>& paths,
                   const JqShared::CancelCallback& cancel, const ImportProgressCallback& progress,
                   const std::map<std::string, double>& rtcmDateAnchors,
                   const RtcmDateCallback& askDate, const std::string& mode,
                   std::vector<std::string>& leftOut)
{
    Require(!before.projectFilePath.empty(), "请先创建或打开工程");
    ImportProgressRelay relay(progress, paths);
    const ImportReporter reporter(cancel, std::ref(relay));
    relay.Begin(PreparingFilesText, 0);
    auto files = ReadImportFiles(before, paths, rtcmDateAnchors, askDate, reporter);
    SourceFailures failures;
    Fingerprints fingerprints;
    for (const ImportFileSlot& slot : files) {
        if (slot.kind == ImportFileSlot::Kind::Unreadable)
            failures[slot.path] = slot.error;
        else if (!slot.fingerprint.empty())
            fingerprints[slot.path] = slot.fingerprint;
    }

    relay.Begin(PreparingFilesText, 10);
    Project project = before;
    const MergedFiles merged = MergeFiles(project, std::move(files), mode, reporter, failures);

    relay.Begin(CachingFilesText, 10);
    const SourceFailures uncached = UpdateObservationCaches(project, fingerprints, reporter);
    TakeBackSources(project, before, uncached);
    failures.insert(uncached.begin(), uncached.end());
    for (const auto& [path, reason] : failures)
        leftOut.push_back(DescribeFailure(path, reason));
    const auto isLeftOut = [&](const std::string& path) {
        return failures.contains(JqIO::AbsolutePath(path));
    };
    Require(paths.empty() || !std::ranges::all_of(paths, isLeftOut), "所选文件均无法导入");
    for (const std::string& path : paths)
        reporter.FileFinished(path);

    relay.Begin("正在检查同步时段并配对", 96);
    reporter.ThrowIfCanceled();
    SeparateStationNames(project, merged.newFileIds);
    NoteDatesOfAnotherWeekCycle(project);
    const SharedObservationQuality quality = RebuildBaselineTasks(project);
    if (InvalidateChangedTasks(project))
        RebuildBaselineTasks(project, false, quality);
    UpdateFlights(project, merged.mrkFiles, mode);
    relay.Begin("导入完成", 99);
    return project;
}

} // namespace
} // namespace JqService::Gnss

std::string JqService::GnssProcessingService::Import(
    JqDomain::Gnss::Project& project, const std::vector<std::string>& paths,
    const JqShared::CancelCallback& cancel, const ImportProgressCallback& progress,
    const std::map<std::string, double>& rtcmDateAnchors, const RtcmDateCallback& dateCallback,
    const std::string& mode, std::vector<std::string>* leftOut)
{
    return JqShared::ErrorTextOf([&] {
        std::vector<std::string> unheard;
        project = Gnss::ImportInto(project, paths, cancel, progress, rtcmDateAnchors, dateCallback,
                                   mode, leftOut ? *leftOut : unheard);
    });
}
