#include "gnss/AntennaHeights.h"

#include "Errors.h"
#include "app/ProgramFolders.h"
#include "gnss/HcnHeader.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/store/AntennaLibraryFile.h"

#include <QJsonDocument>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;
using JqIO::Gnss::AntennaToJson;
using Method = AntennaHeightMethod;

namespace {

bool IsLength(std::optional<double> value)
{
    return value && std::isfinite(*value) && *value >= 0;
}

double OtherLeg(double hypotenuse, double leg)
{
    return std::sqrt((hypotenuse - leg) * (hypotenuse + leg));
}

QJsonObject SnapshotOf(const ObservationFile& file)
{
    return QJsonDocument::fromJson(QByteArray::fromStdString(file.antennaSnapshot)).object();
}

std::string SnapshotText(const QJsonObject& snapshot)
{
    return QJsonDocument(snapshot).toJson(QJsonDocument::Compact).toStdString();
}

QJsonObject PhaseCenterSnapshot(const AntennaModel& model, Method method, double measured,
                                double phaseCenter)
{
    return {{"version", 2},
            {"model", AntennaToJson(model)},
            {"method", int(method)},
            {"measuredHeight", measured},
            {"phaseCenterHeight", phaseCenter}};
}

void RecordConversion(ObservationFile& file, const AntennaModel& model, Method method,
                      double measured, const QJsonObject& snapshot)
{
    file.antennaSnapshot = SnapshotText(snapshot);
    file.antenna = model.name;
    file.hasMeasuredHeight = true;
    file.measuredHeight = measured;
    file.measurementMethod = AntennaHeightMethodText(method);
    file.status = file.hasPosition ? "已读取" : "缺少近似坐标";
}

void ConvertOwnHeight(ObservationFile& file, const AntennaModel* model, Method method,
                      double measured)
{
    if (method == Method::PhaseCenter) {
        SetPhaseCenterAntennaHeight(file, measured);
        if (model) {
            file.antenna = model->name;
            file.antennaSnapshot =
                SnapshotText(PhaseCenterSnapshot(*model, method, measured, measured));
        }
    } else {
        Require(model, "请选择有换算参数的天线类型");
        const AntennaHeights heights = BottomAndPhaseCenterHeights(*model, method, measured);
        SetPhaseCenterAntennaHeight(file, heights.phaseCenter);
        ApplyPhaseCenterSnapshot(file, *model, method, measured);
    }
    file.antennaHeightReference = PhaseCenterReference;
}

void ConvertRecordPoint(const ObservationFile& file, ObservationOccupation& point,
                        const AntennaModel* model, Method method)
{
    ObservationFile view = RecordPointHeightView(file, point);
    ConvertOwnHeight(view, model, method, point.measuredHeight);
    StoreRecordPointHeights(point, view);
}

/// Gives the model the band offsets of its calibrated twin, if the library has one.
bool TakeBandOffsets(AntennaModel& model, const std::vector<AntennaModel>& library)
{
    const auto identity = [](const AntennaModel& m) {
        return std::tie(m.id, m.name, m.manufacturer, m.slantRadius, m.bottomToPhaseCenter);
    };
    for (const AntennaModel& twin : library) {
        if (identity(twin) == identity(model) && !twin.bottomFrequencyOffsets.empty()) {
            model.bottomFrequencyOffsets = twin.bottomFrequencyOffsets;
            return true;
        }
    }
    return false;
}

} // namespace

const char* AntennaHeightMethodText(Method method)
{
    if (method == Method::Bottom)
        return "底部高（杆高）";
    return method == Method::Slant ? "斜高" : "相位中心高";
}

std::optional<Method> FindMeasuringMethod(std::string_view text)
{
    const auto has = [text](std::string_view word) { return text.find(word) != text.npos; };
    if (has("底部高") || has("杆高"))
        return Method::Bottom;
    if (has("斜高"))
        return Method::Slant;
    return has("相位中心") ? std::optional(Method::PhaseCenter) : std::nullopt;
}

Method MeasuringMethodFromText(std::string_view text)
{
    const auto method = FindMeasuringMethod(text);
    Require(method, "记录点量至未确认，请先选择量至");
    return *method;
}

AntennaHeights BottomAndPhaseCenterHeights(const AntennaModel& model, Method method,
                                           double measured)
{
    Require(IsLength(measured), "量高必须为非负有限数值");
    Require(IsLength(model.bottomToPhaseCenter), "请填写底部至相位中心高 H0");
    double bottom = measured;
    if (method == Method::Slant) {
        Require(IsLength(model.slantRadius), "请填写有效的斜高半径");
        Require(measured >= *model.slantRadius, "斜高不能小于斜高半径");
        bottom = OtherLeg(measured, *model.slantRadius);
    } else if (method == Method::PhaseCenter) {
        bottom = measured - *model.bottomToPhaseCenter;
    } else {
        Require(method == Method::Bottom, "请选择量高方式");
    }
    const double phaseCenter = *model.bottomToPhaseCenter + bottom;
    Require(IsLength(bottom) && IsLength(phaseCenter), "换算结果无效，请核对量高和天线参数");
    return {bottom, phaseCenter};
}

void SetPhaseCenterAntennaHeight(ObservationFile& file, double height)
{
    Require(IsLength(height), "天线高必须为非负有限数值");
    auto [east, north, up] = file.hasAntennaDelta ? file.antennaDelta : Triple{};
    if (IsReceiverFile(file)) {
        up = height;
        file.antennaHeightReference = PhaseCenterReference;
    } else {
        const double sideways = std::hypot(east, north);
        Require(height >= sideways, "天线高不能小于已有 E/N 水平偏心，请核对输入");
        up = std::copysign(OtherLeg(height, sideways), up);
        Require(std::isfinite(up), "天线高超出有效范围");
    }
    file.antennaDelta = {east, north, up};
    file.hasAntennaDelta = true;
    if (const auto note = file.status.find(UnconfirmedHeightNote); note != file.status.npos)
        file.status.erase(note, UnconfirmedHeightNote.size());
    file.hasMeasuredHeight = true;
    file.measuredHeight = height;
    file.measurementMethod = AntennaHeightMethodText(Method::PhaseCenter);
    file.antennaSnapshot.clear();
}

void ApplyPhaseCenterSnapshot(ObservationFile& file, const AntennaModel& model, Method method,
                              double measured)
{
    const AntennaHeights heights = BottomAndPhaseCenterHeights(model, method, measured);
    if (IsReceiverFile(file))
        SetPhaseCenterAntennaHeight(file, heights.phaseCenter);
    QJsonObject snapshot = PhaseCenterSnapshot(model, method, measured, heights.phaseCenter);
    snapshot["bottomHeight"] = heights.bottom;
    RecordConversion(file, model, method, measured, snapshot);
}

double ArpHeightFromMeasured(const AntennaModel& model, Method method, double measured,
                             const std::string& frequency)
{
    const auto confirmed = [](std::optional<double> value) {
        Require(value && std::isfinite(*value), "缺少经确认的天线几何参数，不能换算 ARP 高");
        return *value;
    };
    Require(IsLength(measured), "量高必须为非负有限数值");
    double height = 0;
    if (method == Method::Bottom) {
        height = measured + confirmed(model.bottomToArp);
    } else if (method == Method::Slant) {
        const double radius = confirmed(model.slantRadius);
        Require(radius >= 0 && measured >= radius, "斜量高不能小于量测点半径");
        height = OtherLeg(measured, radius) + confirmed(model.slantToArp);
    } else {
        Require(method == Method::PhaseCenter, "未知量高方式");
        Require(model.frequencies.contains(frequency), "相位中心高必须选择有校准参数的参考频率");
        height = measured - model.frequencies.at(frequency).up;
    }
    Require(IsLength(height), "换算后的 ARP 高无效，请核对量高方式和参数");
    return height;
}

void ApplyReferencePointSnapshot(ObservationFile& file, const AntennaModel& model, Method method,
                                 double measured, const std::string& frequency)
{
    const double height = ArpHeightFromMeasured(model, method, measured, frequency);
    RecordConversion(file, model, method, measured,
                     {{"version", 1},
                      {"model", AntennaToJson(model)},
                      {"method", int(method)},
                      {"measuredHeight", measured},
                      {"arpHeight", height},
                      {"frequency", QString::fromStdString(frequency)}});
    if (!file.hasAntennaDelta)
        file.antennaDelta = {};
    file.antennaDelta[2] = height;
    file.hasAntennaDelta = true;
    file.antennaHeightReference.clear();
}

void ApplyMeasuredAntennaHeight(ObservationFile& file, const AntennaModel* model, Method method,
                                double measured, bool sameMethodForRecordPoints)
{
    Require(!(measured > TallestMast), "量高以米为单位，不会超过 100 m，请核对输入");
    ObservationFile converted = file;
    auto points = std::exchange(converted.occupations, {});
    ConvertOwnHeight(converted, model, method, measured);
    for (ObservationOccupation& point : points) {
        Require(point.hasMeasuredHeight, "记录点 " + point.station + " 缺少原始量高");
        ConvertRecordPoint(
            converted, point, model,
            sameMethodForRecordPoints ? method : MeasuringMethodFromText(point.measurementMethod));
    }
    converted.occupations = std::move(points);
    file = std::move(converted);
}

ObservationFile RecordPointHeightView(const ObservationFile& file,
                                      const ObservationOccupation& point)
{
    ObservationFile view = file;
    view.occupations.clear();
    CopyAntennaHeights(view, point);
    return view;
}

void StoreRecordPointHeights(ObservationOccupation& point, const ObservationFile& view)
{
    CopyAntennaHeights(point, view);
}

void ConfirmHcnPointRecordMethods(ObservationFile& file)
{
    if (!IsHcnFile(file))
        return;
    const bool knowsCode3 = JqAlgorithm::Gnss::IsCode3BottomReceiver(file.originalHeader);
    auto points = std::exchange(file.occupations, {}); // so that no view copies them all
    for (ObservationOccupation& point : points) {
        const bool slant = point.measurementMethod == "未确认量高方式（HCN 点记录代码=4）";
        const bool bottom =
            knowsCode3 && point.measurementMethod == "未确认量高方式（HCN 点记录代码=3）";
        if (!(slant || bottom) || point.hasAntennaDelta || !point.antennaHeightReference.empty() ||
            !point.antennaSnapshot.empty())
            continue;
        point.measurementMethod = slant ? "斜高（HCN 点记录代码=4）" : "底部高（HCN 点记录代码=3）";
        if (!point.hasMeasuredHeight || file.antennaSnapshot.empty())
            continue;
        // A height that stays unconverted is asked for when its task is processed.
        (void)JqShared::Attempt(nullptr, [&] {
            const AntennaModel model = ReadAntennaSnapshotModel(file);
            ConvertRecordPoint(file, point, &model, slant ? Method::Slant : Method::Bottom);
        });
    }
    file.occupations = std::move(points);
}

AntennaModel ReadAntennaSnapshotModel(const ObservationFile& file)
{
    const QJsonObject snapshot = SnapshotOf(file);
    const int version = snapshot[u"version"].toInt();
    Require(version == 1 || version == 2, "工程天线参数快照无效");
    return JqIO::Gnss::AntennaFromJson(snapshot[u"model"].toObject());
}

std::string RefreshAntennaSnapshot(const ObservationFile& file,
                                   const std::vector<AntennaModel>& library)
{
    QJsonObject snapshot = SnapshotOf(file);
    if (file.antennaHeightReference != PhaseCenterReference ||
        snapshot.value(u"version").toInt() != 2 || !snapshot.contains(u"bottomHeight") ||
        snapshot.value(u"method").toInt(-1) == int(Method::PhaseCenter))
        return file.antennaSnapshot;
    AntennaModel model = ReadAntennaSnapshotModel(file);
    if (!model.frequencies.empty() || !model.bottomFrequencyOffsets.empty())
        return file.antennaSnapshot;
    const QString defaults = JqShared::ProgramDirectory() + "/antennas.defaults.json";
    if (!TakeBandOffsets(model, library) &&
        !TakeBandOffsets(model, LoadAntennaLibrary(defaults.toStdString())))
        return file.antennaSnapshot;
    snapshot["model"] = AntennaToJson(model);
    return SnapshotText(snapshot);
}

std::vector<AntennaModel> LoadAntennaLibrary(const std::string& path)
{
    return JqIO::Gnss::ReadAntennaFile(path.empty() ? JqIO::Gnss::AntennaLibraryPath() : path);
}

} // namespace JqService::Gnss
