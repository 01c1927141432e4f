#include "gnss/import/ImportedObservations.h"

#include "gnss/Matrix3.h"
#include "gnss/baselines/BaselineTasks.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <algorithm>
#include <span>
#include <utility>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using JqShared::FormatFixedNumber;

namespace {

using Names = std::set<std::string>;

/// Works on files and on record points.
bool KeepSettledHeights(auto& fresh, const auto& old)
{
    const bool settled =
        old.antennaHeightReference == PhaseCenterReference || !old.antennaSnapshot.empty();
    if (settled)
        CopyAntennaHeights(fresh, old);
    return settled;
}

/// What the file's header says of the antenna's height. A binary header counts as a whole.
std::string_view StatedHeight(const ObservationFile& file)
{
    const std::string_view header = file.originalHeader;
    for (const char* label : {"AntHigh", "ANTENNA: DELTA H/E/N"}) {
        if (const std::size_t at = header.rfind(label); at != header.npos) {
            const std::size_t start = header.rfind('\n', at) + 1; // 0 in the first line
            return header.substr(start, header.find('\n', at) - start);
        }
    }
    return header;
}

bool HaveOtherHeights(const auto& read, const auto& kept)
{
    constexpr double Rounding = 0.0005; // metres
    return read.hasMeasuredHeight && kept.hasMeasuredHeight &&
           std::abs(read.measuredHeight - kept.measuredHeight) > Rounding;
}

void KeepTypedPosition(ObservationFile& fresh, const ObservationFile& old)
{
    if (std::ranges::count(old.importWarnings, EditedPositionNote) == 0)
        return;
    fresh.hasPosition = old.hasPosition;
    fresh.position = old.position;
    std::erase(fresh.importWarnings, ComputedPositionNote);
    fresh.importWarnings.push_back(EditedPositionNote);
}

Names NetworkPointNames(const Project& project)
{
    Names names;
    for (const ApproximateStation& station : project.approximateStations)
        names.insert(station.id);
    for (const ControlPoint& control : project.controls)
        names.insert(control.id);
    for (const Baseline& baseline : project.importedBaselines)
        names.insert({baseline.from, baseline.to});
    for (const BaselineTask& task : project.tasks)
        names.insert({task.from, task.to});
    if (project.hasReference)
        names.insert(project.referencePoint);
    return names;
}

/// The names in use, and those that points further on will claim.
struct StationNames {
    Names taken;
    Names all;

    /// The name with "_2", "_3" and so on.
    std::string TakeVariant(const std::string& name)
    {
        for (int number = 2;; ++number) {
            const std::string candidate = name + "_" + std::to_string(number);
            if (all.insert(candidate).second) {
                taken.insert(candidate);
                return candidate;
            }
        }
    }
};

void SeparatePpkPointName(StationNames& names, ObservationFile& file, std::string& name)
{
    if (names.taken.insert(name).second)
        return;
    const std::string own = names.TakeVariant(name);
    file.importWarnings.push_back("PPK 同名点独立保留：" + name + " → " + own);
    name = own;
}

/// Two receivers can't stand on one point: the later file is a copy, or another point.
bool AreSimultaneous(const ObservationFile& a, const ObservationFile& b)
{
    return a.startGps < b.endGps && b.startGps < a.endGps;
}

/// "REC_2" of "REC".
bool IsVariant(const std::string& variant, const std::string& name)
{
    return variant.starts_with(name + "_") &&
           variant.find_first_not_of("0123456789", name.size() + 1) == variant.npos;
}

/// Approximate positions are good to some hundred metres.
bool AreApart(const ObservationFile& a, const ObservationFile& b)
{
    return a.hasPosition && b.hasPosition && Length(a.position - b.position) > 500;
}

/// Receivers keep a default name that crews forget to change, so one name can be several stations.
void SeparateStaticStation(StationNames& names, std::span<const ObservationFile> earlierFiles,
                           ObservationFile& file)
{
    const auto findConflict = [&](const std::string& station) {
        return std::ranges::find_if(earlierFiles, [&](const ObservationFile& earlier) {
            return earlier.station == station && earlier.occupations.empty() &&
                   (AreSimultaneous(earlier, file) || AreApart(earlier, file));
        });
    };
    const auto conflict = findConflict(file.station);
    if (conflict == earlierFiles.end())
        return;
    std::string reason = "时段重叠";
    auto samePlace = earlierFiles.end();
    if (!AreSimultaneous(*conflict, file)) {
        const double distance = Length(file.position - conflict->position);
        reason = "相距 " + FormatFixedNumber(distance / 1000, 1) + " km";
        samePlace = std::ranges::find_if(earlierFiles, [&](const ObservationFile& earlier) {
            return earlier.hasPosition && IsVariant(earlier.station, file.station) &&
                   findConflict(earlier.station) == earlierFiles.end();
        });
    }
    const std::string own =
        samePlace != earlierFiles.end() ? samePlace->station : names.TakeVariant(file.station);
    file.importWarnings.push_back("与 " + conflict->name + " 同名且" + reason +
                                  "，按不同测站处理，点名改为：" + file.station + " → " + own);
    file.station = own;
}

} // namespace

void ReplaceChangedObservation(ObservationFile& file, ObservationFile fresh)
{
    if (fresh.station != file.station && !IsVariant(file.station, fresh.station))
        fresh.importWarnings.push_back("文件中的点名是 " + fresh.station + "，工程里仍是 " +
                                       file.station + "，需要时请在属性里改");
    fresh.id = file.id;
    fresh.station = file.station;
    fresh.cacheId = file.cacheId;
    fresh.navigation = file.navigation;
    fresh.mode = fresh.occupations.empty() ? file.mode : ObservationMode::Kinematic;
    const ObservationFile read = fresh;
    if (KeepSettledHeights(fresh, file)) {
        fresh.antenna = file.antenna;
        if (StatedHeight(read) != StatedHeight(file) && HaveOtherHeights(read, file))
            fresh.importWarnings.push_back(
                "文件中的量高是 " + FormatFixedNumber(read.measuredHeight, 4) + " m，工程里仍是 " +
                FormatFixedNumber(file.measuredHeight, 4) + " m，需要时请在属性里改");
    }
    KeepTypedPosition(fresh, file);
    std::vector<std::string> otherHeights;
    const std::size_t common = std::min(fresh.occupations.size(), file.occupations.size());
    for (std::size_t i = 0; i < common; ++i) {
        ObservationOccupation& point = fresh.occupations[i];
        const ObservationOccupation& old = file.occupations[i];
        if (old.startGps != point.startGps)
            continue;
        point.station = old.station;
        if (KeepSettledHeights(point, old) && HaveOtherHeights(read.occupations[i], old))
            otherHeights.push_back(old.station);
    }
    if (!otherHeights.empty())
        fresh.importWarnings.push_back("记录点 " + JqShared::ListNames(otherHeights, "点") +
                                       " 的量高与文件不同，已保留工程中的值；需要时请在属性里修改");
    file = std::move(fresh);
}

void MoveObservationSource(Project& project, ObservationFile& file, const std::string& path)
{
    if (file.path == path)
        return;
    const std::string oldPath = std::exchange(file.path, path);
    file.name = path.substr(path.rfind('/') + 1);
    project.cachedFiles.erase(oldPath);
    if (!file.cacheId.empty())
        project.cachedFiles[path] = file.cacheId;
    for (ObservationFile& other : project.files)
        std::ranges::replace(other.navigation, oldPath, path);
    std::ranges::replace(project.navigationFiles, oldPath, path);
}

void MarkTasksOfFilesOutdated(Project& project, const std::set<std::string>& fileIds)
{
    for (BaselineTask& task : project.tasks) {
        if (fileIds.contains(task.fromFile) || fileIds.contains(task.toFile))
            MarkTaskOutdated(task);
    }
}

void SeparateStationNames(Project& project, const std::set<std::string>& newFileIds)
{
    const auto isNewRover = [&](const ObservationFile& file) {
        return newFileIds.contains(file.id) && file.mode == ObservationMode::Kinematic;
    };
    StationNames names{.taken = NetworkPointNames(project), .all = {}};
    for (const ObservationFile& file : project.files) {
        (isNewRover(file) && file.occupations.empty() ? names.all : names.taken)
            .insert(file.station);
        for (const ObservationOccupation& point : file.occupations)
            (newFileIds.contains(file.id) ? names.all : names.taken).insert(point.station);
    }
    names.all.insert(names.taken.begin(), names.taken.end());

    for (std::size_t index = 0; index < project.files.size(); ++index) {
        ObservationFile& file = project.files[index];
        if (!newFileIds.contains(file.id))
            continue;
        if (!isNewRover(file)) {
            SeparateStaticStation(names, std::span(project.files).first(index), file);
            continue;
        }
        if (file.occupations.empty())
            SeparatePpkPointName(names, file, file.station);
        for (ObservationOccupation& point : file.occupations)
            SeparatePpkPointName(names, file, point.station);
    }
}

void NoteDatesOfAnotherWeekCycle(Project& project)
{
    constexpr double Cycle = 1024 * 7 * 86400.0; // seconds
    static const std::string note = "日期比同时观测的文件早 1024 周（接收机的 GPS 周数已翻转），"
                                    "无法与它们组成基线。请用厂商软件更正日期后重新导入";
    for (ObservationFile& file : project.files) {
        const bool isBehind = std::ranges::any_of(project.files, [&](const auto& other) {
            return file.startGps + Cycle < other.endGps && other.startGps < file.endGps + Cycle;
        });
        if (isBehind && std::ranges::count(file.importWarnings, note) == 0)
            file.importWarnings.push_back(note);
    }
}

} // namespace JqAlgorithm::Gnss
