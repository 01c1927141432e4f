#include "gnss/AntennaAssignment.h"

#include "Errors.h"
#include "gnss/HcnHeader.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/store/AntennaLibraryFile.h"

#include <algorithm>
#include <cmath>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;
using Method = AntennaHeightMethod;

namespace {

bool MethodMentions(const ObservationFile& file, std::string_view word)
{
    return file.measurementMethod.find(word) != std::string::npos;
}

/// Null unless exactly one entry fits.
const AntennaModel* AntennaOfReceiver(const std::string& receiver,
                                      const std::vector<AntennaModel>& library)
{
    using JqAlgorithm::Gnss::CompactModelName;
    const std::string compact = CompactModelName(receiver);
    const auto fits = [&](const AntennaModel& model) {
        return (!model.receiverAlias.empty() && model.receiverAlias == receiver) ||
               (!model.manufacturer.empty() && CompactModelName(model.name) == compact);
    };
    return std::ranges::count_if(library, fits) == 1 ? &*std::ranges::find_if(library, fits)
                                                     : nullptr;
}

void ConvertImportedHeight(ObservationFile& file, const AntennaModel& model, Method method)
{
    const std::string methodAsRead = file.measurementMethod;
    const bool methodIsAssumed = MethodMentions(file, "GNS 默认");
    // A height that stays unconverted is asked for when its task is processed.
    (void)JqShared::Attempt(nullptr, [&] {
        if (model.manufacturer.empty())
            ApplyReferencePointSnapshot(file, model, method, file.measuredHeight);
        else
            ApplyPhaseCenterSnapshot(file, model, method, file.measuredHeight);
    });
    if (methodIsAssumed)
        file.measurementMethod = methodAsRead;
}

/// For a file without record points.
void ChangeAntenna(ObservationFile& file, const AntennaModel& model)
{
    const bool dependsOnAntenna = IsReceiverFile(file) || MethodMentions(file, "斜高") ||
                                  MethodMentions(file, "杆高") || MethodMentions(file, "底部高");
    if (file.hasMeasuredHeight && dependsOnAntenna) {
        ApplyMeasuredAntennaHeight(file, &model, MeasuringMethodFromText(file.measurementMethod),
                                   file.measuredHeight, false);
    } else if (file.antenna != model.name) {
        file.antenna = model.name;
        file.antennaSnapshot.clear();
    }
}

/// Of two files or record points; an older version may have rounded otherwise.
bool HasSameHeight(const auto& left, const auto& right)
{
    return std::abs(left.antennaDelta[2] - right.antennaDelta[2]) < 1e-6;
}

/// Whether the file's heights come from this antenna and would be others with its present numbers.
bool HasOldHeights(const ObservationFile& file, const AntennaModel& model)
{
    if (file.antennaSnapshot.find(model.id) == std::string::npos) // spares reading most of them
        return false;
    bool changes = false;
    (void)JqShared::Attempt(nullptr, [&] {
        if (ReadAntennaSnapshotModel(file).id != model.id)
            return;
        ObservationFile converted = file;
        ApplyAntennaModelToObservation(converted, model);
        changes =
            !HasSameHeight(converted, file) ||
            !std::ranges::equal(converted.occupations, file.occupations,
                                [](const auto& a, const auto& b) { return HasSameHeight(a, b); });
    });
    return changes;
}

std::string LibraryPath(const std::string& path)
{
    return path.empty() ? AntennaLibraryPathText() : path;
}

} // namespace

void ApplyImportAntennaHeight(ObservationFile& file, const std::vector<AntennaModel>& library)
{
    if (!IsReceiverFile(file) || file.hasAntennaDelta || !file.hasMeasuredHeight)
        return;
    const bool toBottom = MethodMentions(file, "底部高");
    if (toBottom || MethodMentions(file, "斜高")) {
        if (const AntennaModel* model = AntennaOfReceiver(file.receiver, library))
            ConvertImportedHeight(file, *model, toBottom ? Method::Bottom : Method::Slant);
    } else if (IsGnsFile(file) && MethodMentions(file, "相位中心")) {
        ApplyMeasuredAntennaHeight(file, nullptr, Method::PhaseCenter, file.measuredHeight, false);
    }
}

void ApplyAntennaModelToObservation(ObservationFile& file, const AntennaModel& model)
{
    // Record points start from the file as it was: only its old type shows their snapshots stale.
    ObservationFile before = file;
    auto points = std::exchange(before.occupations, {});
    ObservationFile changed = before;
    ChangeAntenna(changed, model);
    for (ObservationOccupation& point : points) {
        ObservationFile view = RecordPointHeightView(before, point);
        ChangeAntenna(view, model);
        StoreRecordPointHeights(point, view);
    }
    changed.occupations = std::move(points);
    file = std::move(changed);
}

std::vector<CorrectedAntenna> FindCorrectedAntennas(const std::vector<ObservationFile>& files,
                                                    const std::vector<AntennaModel>& before,
                                                    const std::vector<AntennaModel>& after)
{
    std::vector<CorrectedAntenna> corrected;
    for (const AntennaModel& model : after) {
        const auto old = std::ranges::find(before, model.id, &AntennaModel::id);
        if (old != before.end() && *old == model)
            continue;
        CorrectedAntenna found{model, {}};
        for (const ObservationFile& file : files)
            if (HasOldHeights(file, model))
                found.fileIds.push_back(file.id);
        if (!found.fileIds.empty())
            corrected.push_back(std::move(found));
    }
    return corrected;
}

double ObservationAntennaHeight(const ObservationFile& file)
{
    const auto& [east, north, up] = file.antennaDelta;
    return IsReceiverFile(file) ? up : std::hypot(east, north, up);
}

std::string AntennaLibraryPathText()
{
    return JqIO::Gnss::AntennaLibraryPath();
}

std::string AntennaLibraryFileVersion(const std::string& path)
{
    return JqIO::Gnss::AntennaLibraryVersion(LibraryPath(path));
}

void SaveAntennaLibrary(const std::vector<AntennaModel>& models, const std::string& expectedVersion,
                        const std::string& path)
{
    Require(AntennaLibraryFileVersion(path) == expectedVersion,
            "antennas.json 已被外部修改，请重新加载后再保存");
    JqIO::Gnss::SaveAntennaFile(LibraryPath(path), models);
}

} // namespace JqService::Gnss
