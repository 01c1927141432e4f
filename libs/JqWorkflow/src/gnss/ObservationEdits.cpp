#include "gnss/ObservationEdits.h"

#include "Errors.h"
#include "files/FilePaths.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/observations/ObservationFileReader.h"

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

namespace {

void KeepRecordPoints(const ObservationFile& stored, ObservationFile& edited)
{
    Require(edited.occupations.size() == stored.occupations.size(),
            "记录点数量不能通过文件属性修改");
    for (std::size_t i = 0; i < stored.occupations.size(); ++i) {
        const ObservationOccupation& old = stored.occupations[i];
        ObservationOccupation& point = edited.occupations[i];
        Require(point.station == old.station && point.startGps == old.startGps &&
                    point.endGps == old.endGps,
                "记录点身份不能通过文件属性修改");
        point.hasPosition = old.hasPosition;
        point.position = old.position;
    }
}

void NoteTypedPosition(std::vector<std::string>& warnings)
{
    std::erase(warnings, ComputedPositionNote);
    if (!std::ranges::count(warnings, EditedPositionNote))
        warnings.push_back(EditedPositionNote);
}

/// A file that names no method gives its height to the phase centre, except an HCN file.
std::optional<AntennaHeightMethod> PresentMethod(const ObservationFile& file)
{
    if (file.measurementMethod.empty() && !IsHcnFile(file))
        return AntennaHeightMethod::PhaseCenter;
    return FindMeasuringMethod(file.measurementMethod);
}

double PresentHeight(const ObservationFile& file)
{
    if (file.hasMeasuredHeight)
        return file.measuredHeight;
    Require(file.hasAntennaDelta && !IsHcnFile(file), "缺少量高，请填写量高");
    return ObservationAntennaHeight(file);
}

/// That of the file's snapshot, or else the library's antenna of the file's type.
std::optional<AntennaModel> PresentModel(const ObservationFile& file, const char* ambiguousText)
{
    if (!file.antennaSnapshot.empty())
        return ReadAntennaSnapshotModel(file);
    std::optional<AntennaModel> found;
    if (file.antenna.empty())
        return found;
    for (AntennaModel& model : LoadAntennaLibrary()) {
        if (model.name == file.antenna) {
            Require(!found, ambiguousText);
            found = std::move(model);
        }
    }
    return found;
}

} // namespace

ObservationFile WithEditedProperties(const ObservationFile& stored, ObservationFile edited)
{
    Require(!edited.station.empty(), "站点不能为空");
    if (!stored.occupations.empty())
        KeepRecordPoints(stored, edited);
    if (stored.recordPoint) {
        const auto cut = [](auto& file) {
            return std::tie(file.recordPoint, file.recordIndex, file.startGps, file.endGps,
                            file.startUtc, file.endUtc);
        };
        cut(edited) = cut(stored);
    }
    if (edited.hasPosition != stored.hasPosition || edited.position != stored.position)
        NoteTypedPosition(edited.importWarnings);
    edited.fingerprint = stored.fingerprint;
    if (edited.mode != ObservationMode::Kinematic)
        edited.mode = ObservationMode::Static;
    return edited;
}

void RelocateObservation(Project& project, ObservationFile& file, const std::string& path)
{
    const std::string fingerprint = JqIO::Gnss::ComputeFileFingerprint(path);
    if (fingerprint.empty() || fingerprint != file.fingerprint) {
        ObservationFile other;
        const bool isObservation =
            (file.version == RtcmVersion && !fingerprint.empty()) || // only the worker can tell
            JqIO::Gnss::ReadObservationFile(path, other, {}, fingerprint);
        ThrowRuntimeError(isObservation ? "重定位文件内容不一致；请作为新观测导入"
                                        : "请选择观测文件");
    }
    MoveObservationSource(project, file, JqIO::AbsolutePath(path));
    if (file.status.ends_with(MissingSourceNote))
        file.status.resize(file.status.size() - MissingSourceNote.size());
}

void ChangeObservationMode(ObservationFile& file, const std::string& mode)
{
    Require(file.mode == mode || (file.occupations.empty() && !file.recordPoint),
            "记录点观测不能修改动静态类型");
    file.mode = mode;
}

void ChangeAntennaHeight(ObservationFile& file, std::optional<AntennaModel> model,
                         std::optional<AntennaHeightMethod> method, std::optional<double> height)
{
    if (!model)
        model = PresentModel(file, "天线型号存在多个厂商，请明确选择天线类型");
    const auto used = method ? method : PresentMethod(file);
    Require(used, "量至未确认，请明确选择量至");
    ApplyMeasuredAntennaHeight(file, model ? &*model : nullptr, *used,
                               height ? *height : PresentHeight(file), method.has_value());
}

void ChangeRecordPointHeight(ObservationFile& file, int recordIndex, double height)
{
    Require(recordIndex >= 1 && recordIndex <= std::ssize(file.occupations), "请选择单个记录点");
    ObservationOccupation& point = file.occupations[recordIndex - 1];
    ObservationFile view = RecordPointHeightView(file, point);
    if (view.antennaSnapshot.empty())
        view.antennaSnapshot = file.antennaSnapshot;
    const auto method = PresentMethod(view);
    Require(method, "该记录点量至未识别，请先在观测属性中确认量至");
    std::optional<AntennaModel> model;
    if (!view.antennaSnapshot.empty() || method != AntennaHeightMethod::PhaseCenter)
        model = PresentModel(view, "天线型号不唯一，请先在观测属性中确认");
    ApplyMeasuredAntennaHeight(view, model ? &*model : nullptr, *method, height, false);
    StoreRecordPointHeights(point, view);
}

} // namespace JqWorkflow
