#include "drone/PhotoPositionRun.h"

#include "OrderStatistics.h"
#include "app/ProgramFolders.h"
#include "coordinates/HeightPlan.h"
#include "coordinates/MeridianSide.h"
#include "drone/GimbalRotation.h"
#include "drone/PhotoNotes.h"
#include "files/FolderListing.h"
#include "gnss/LocalFrame.h"
#include "gnss/conversion/ReceiverHeights.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <map>
#include <utility>

namespace JqService {
namespace {

using namespace JqDomain;
using namespace JqShared;

constexpr std::size_t BatchRows = 20;

void Count(const PpkSolutionClass& solution, DjiPhotoCounts& counts)
{
    if (!solution.qualified)
        ++counts.singleCount;
    else if (solution.code == 1)
        ++counts.fixCount;
    else
        ++counts.floatCount;
}

std::string ShownPath(const QString& photo)
{
    return NetworkFormOfPath(photo).toStdString();
}

/// Of each lens one. An exposure without any still counts as one: its photo is missing.
int CountPhotos(const std::vector<std::size_t>& taken)
{
    return int(std::max<std::size_t>(1, taken.size()));
}

int CountPhotos(const FlightPhotos& photos)
{
    if (!photos.pairs)
        return int(photos.exposures.size());
    int count = 0;
    for (const auto& taken : photos.pairs->photos)
        count += CountPhotos(taken);
    return count;
}

std::string TransformFailureReason(const std::string& message)
{
    static const std::map<std::string, std::string> reasons = {
        {"non-finite output", "T47转换结果包含非有限数值"},
        {"invalid parameters", "T47参数无效"},
        {"invalid input point", "照片曝光点坐标无效，高斯正算未得到有限坐标"},
        {"transform failed", "四/七参数坐标转换执行失败"},
    };
    const auto known = reasons.find(message);
    return known != reasons.end() ? known->second
                                  : PhotoRunReport::Text("T47坐标转换返回失败（%1）", message);
}

} // namespace

PhotoPositionRun::PhotoPositionRun(const DjiPhotoCoordinateRequest& request,
                                   const PhotoRunReport& report, const CancelCallback& canceled)
    : m_request(request), m_report(report), m_canceled(canceled)
{
    if (request.t47Path.empty())
        return;
    const auto loaded = T47ParameterService::LoadParameterFile(request.t47Path);
    if (!loaded.success)
        report.Stop(report.Text("错误：T47参数加载失败 → %1", loaded.message),
                    "参数加载失败，未开始解算");
    m_parameters = loaded.parameters;
    report.Info("T47参数加载成功");
    report.Info("%1", HeightPlanLine(*m_parameters) + (KeepsHeights() ? "，仍为大地高" : ""));
}

bool PhotoPositionRun::KeepsHeights() const
{
    return !m_parameters || !ChangesHeights(*m_parameters);
}

DjiPhotoCoordinateResult PhotoPositionRun::Compute(const std::vector<Sortie>& sorties)
{
    m_sortieCount = sorties.size();
    std::vector<FlightPhotos> photos;
    for (const Sortie& sortie : sorties)
        photos.push_back({sortie.mrkFile.filePath(), sortie.exposures,
                          JqIO::FilterBySuffix(sortie.files, "JPG")});
    PairPhotosOfFlights(photos, m_canceled);
    for (const FlightPhotos& flight : photos)
        m_totalPhotos += CountPhotos(flight);
    m_report.Info("共 %1 个架次，照片总数 %2 张", m_sortieCount, m_totalPhotos);
    ReportProgress();

    for (const Sortie& sortie : sorties) {
        if (IsCanceled(m_canceled))
            break;
        ComputeSortie(sortie, photos[m_sortieNumber++]);
    }
    m_report.StopIfCanceled(m_canceled);
    return Finish();
}

void PhotoPositionRun::ComputeSortie(const Sortie& sortie, const FlightPhotos& photos)
{
    const QString mrkName = sortie.mrkFile.fileName();
    m_report.Info("正在处理 MRK %1/%2: %3", m_sortieNumber, m_sortieCount, mrkName);
    m_report.Info("自动匹配：%1 → POS点名 %2 (%3)", mrkName, sortie.pos.pointName,
                  QFileInfo(ToQString(sortie.pos.path)).fileName());
    if (!CheckPhotos(sortie, photos)) {
        ++m_skippedSorties;
        return;
    }

    if (const std::string note = NoteOnNumbers(photos); !note.empty())
        m_report.Info("%1", note);
    const JqAlgorithm::Gnss::CameraTrajectory trajectory(sortie.pos.epochs);
    DjiPhotoCounts positioned;
    int photoCount = 0;
    std::vector<double> rises;
    std::vector<std::string> missing; // photos, by their exposures' names
    for (std::size_t i = 0; i < sortie.exposures.size() && !IsCanceled(m_canceled); ++i) {
        const auto& taken = photos.pairs->photos[i];
        const DjiMrkExposure& exposure = sortie.exposures[i];
        if (taken.empty())
            missing.push_back(exposure.serial);
        const auto camera = trajectory.Locate(exposure);
        if (!camera.fault && exposure.ellipsoidHeight != 0) // 0 without satellites
            rises.push_back(camera.geodetic[2] + exposure.vertical - exposure.ellipsoidHeight);
        for (const std::size_t photo : taken) {
            ++photoCount;
            const QString& path = photos.paths[photo];
            if (const auto row = ComputeRow(sortie, path, photos.records[photo], camera)) {
                Count(row->solution, positioned);
                AddRow(*row);
            } else {
                AddRow({.photoPath = ShownPath(path)});
            }
        }
        m_positioned += CountPhotos(taken);
    }
    if (!missing.empty())
        m_report.Error("错误：MRK标识未找到对应照片→%1", ListNames(missing, "个"));
    for (const std::size_t photo : photos.pairs->withoutExposure)
        m_report.Error("错误：照片未找到序号和位置都相符的MRK记录→%1",
                       ShownPath(photos.paths[photo]));
    for (const std::size_t photo : photos.pairs->unclear)
        m_report.Error("错误：无法确定照片是哪一次曝光拍的，没有给出位置→%1",
                       ShownPath(photos.paths[photo]));
    m_photosWithoutExposure += int(photos.pairs->withoutExposure.size());
    m_unclearPhotos += int(photos.pairs->unclear.size());
    if (const std::string advice = AdviceOnSecondFolder(photos); !advice.empty()) {
        m_report.Error("错误：%1→%2", advice, mrkName);
        ++m_incompleteSorties;
    }
    ReportMisplaced(mrkName);
    CheckHeights(std::move(rises), mrkName);
    ReportProgress();
    m_report.Log(positioned.NeedsAttention(), "照片数:%1 浮动解:%2 单点解:%3 → %4", photoCount,
                 positioned.floatCount, positioned.singleCount, mrkName);
}

/// A camera that goes on counting from the flight before, photos lost at the end, or another
/// drone's trajectory: each gives fixed positions in the wrong place. So does a base that isn't on
/// WGS84, which may be meant.
void PhotoPositionRun::ReportMisplaced(const QString& mrkName)
{
    const int count = std::exchange(m_misplaced, 0);
    const double farthest = std::exchange(m_farthest, 0);
    if (count == 0)
        return;
    m_allMisplaced += count;
    m_report.Error("错误：%1 张照片的计算位置远离照片自带的位置，最远 %2 米，"
                   "请核实照片编号、轨迹和基站坐标→%3",
                   count, FormatFixedNumber(farthest, 0), mrkName);
}

/// The geoid's height moves all photos when that of the base above sea level passed for its
/// ellipsoidal one.
void PhotoPositionRun::CheckHeights(std::vector<double> rises, const QString& mrkName)
{
    const double rise = std::abs(JqAlgorithm::MedianOf(std::move(rises)));
    if (rise <= JqAlgorithm::Gnss::MostReceiverError)
        return;
    ++m_sortiesAtOtherHeight;
    m_report.Error("错误：计算的大地高与无人机自带的相差约 %1 米，"
                   "请核实解算POS时填写的基站高程是不是大地高→%2",
                   FormatFixedNumber(rise, 0), mrkName);
}

bool PhotoPositionRun::CheckPhotos(const Sortie& sortie, const FlightPhotos& photos) const
{
    const QString mrkName = sortie.mrkFile.fileName();
    if (sortie.exposures.empty()) {
        m_report.Error("错误：MRK文件解析为空 → %1", mrkName);
        return false;
    }
    if (photos.paths.isEmpty()) {
        m_report.Error("错误：MRK目录未找到JPG照片 → %1", sortie.mrkFile.absolutePath());
        return false;
    }
    m_report.Info("MRK记录 %1 条，JPG照片 %2 张", sortie.exposures.size(), photos.paths.size());

    const auto& pairs = photos.pairs;
    const bool isComplete = // lenses and copies make more photos than exposures
        pairs && pairs->withoutExposure.empty() && pairs->unclear.empty() &&
        std::ranges::none_of(pairs->photos, &std::vector<std::size_t>::empty);
    if (!isComplete && sortie.exposures.size() != std::size_t(photos.paths.size()))
        m_report.Error("错误：第%1架次照片数与MRK不匹配(mrk个数:%2 照片数:%3)→%4", m_sortieNumber,
                       sortie.exposures.size(), photos.paths.size(), mrkName);
    if (!pairs)
        m_report.Error("错误：%1→%2", QString(UnpairedPhotosText), mrkName);
    return pairs.has_value();
}

std::optional<DjiPhotoResultRow>
PhotoPositionRun::ComputeRow(const Sortie& sortie, const QString& photo,
                             const DjiGimbalAngles& record,
                             const JqAlgorithm::Gnss::CameraFix& camera)
{
    DjiGimbalAngles angles;
    if (m_request.readGimbalAngles) {
        if (!record.valid) {
            m_report.Error("错误：照片读取错误→%1", ShownPath(photo));
            ++m_photosWithoutAngles;
            return std::nullopt;
        }
        angles = record;
        const std::string name = QFileInfo(photo).completeBaseName().toStdString();
        JqAlgorithm::ApplyDualLensYawOffset(JqAlgorithm::PhotoIndexKey(name), angles);
    }
    if (camera.fault) {
        m_report.Error("错误：未找到时间节点→%1", ShownPath(photo));
        return std::nullopt;
    }
    const UCoordinatePoint geodetic = JqAlgorithm::Gnss::ToPoint(camera.geodetic);
    if (const double distance = JqAlgorithm::DistanceFromOwnPlace(geodetic.x, geodetic.y, record);
        distance > JqAlgorithm::MostDistanceFromOwnPlace) {
        ++m_misplaced;
        m_farthest = std::max(m_farthest, distance);
    }
    const auto [x, y, z] =
        m_parameters ? transformExposurePoint(geodetic, sortie, photo) : geodetic;
    return DjiPhotoResultRow{camera.solution, ShownPath(photo), x,          y, z,
                             angles.yaw,      angles.pitch,     angles.roll};
}

UCoordinatePoint PhotoPositionRun::transformExposurePoint(const UCoordinatePoint& geodetic,
                                                          const Sortie& sortie,
                                                          const QString& photo) const
{
    const bool leadsBack =
        JqAlgorithm::LeadsBack(*m_parameters, CoordinateKind::Geodetic, CoordinateKind::Plane);
    const auto plane = T47ParameterService::Transform(
        {.parameters = *m_parameters, .point = geodetic, .inverse = leadsBack});
    if (plane.success)
        return {plane.x, plane.y, plane.z};
    m_report.Error("错误：T47坐标转换失败，已停止计算");
    m_report.Error("  失败节点：%1", QString("照片曝光点"));
    m_report.Error("  错误原因：%1", TransformFailureReason(plane.message));
    m_report.Error("  输入坐标：纬度=%1，经度=%2，高程=%3", FormatFixedNumber(geodetic.x, 12),
                   FormatFixedNumber(geodetic.y, 12), FormatFixedNumber(geodetic.z, 4));
    m_report.Error("  T47文件：%1", m_request.t47Path);
    m_report.Error("  POS文件：%1", sortie.pos.path);
    m_report.Error("  MRK文件：%1", sortie.mrkFile.filePath());
    m_report.Stop(m_report.Text("  照片文件：%1", photo), "T47坐标转换失败，计算已停止");
}

void PhotoPositionRun::AddRow(DjiPhotoResultRow row)
{
    Count(row.solution, m_counts);
    if (!row.solution.qualified)
        m_singlePointPhotos.push_back(row.photoPath);
    m_batch.push_back(std::move(row));
    if (m_batch.size() < BatchRows)
        return;
    m_report.Rows(std::exchange(m_batch, {}));
    ReportProgress();
}

void PhotoPositionRun::ReportProgress() const
{
    m_report.Progress(m_positioned, m_totalPhotos);
    m_report.Status("架次: %1/%2  照片: %3/%4", m_sortieNumber, m_sortieCount, m_positioned,
                    m_totalPhotos);
}

DjiPhotoCoordinateResult PhotoPositionRun::Finish()
{
    if (m_photosWithoutAngles > 0)
        m_report.Info("%1 张照片读不出云台姿态角，没有给出坐标；不需要角度时，取消勾选"
                      "“从JPG照片读取云台姿态角”再计算",
                      m_photosWithoutAngles);
    if (!m_singlePointPhotos.empty())
        m_report.Error("单点解照片→共 %1 张", m_singlePointPhotos.size());
    for (const std::string& path : m_singlePointPhotos)
        m_report.Error("  %1", path);
    if (!m_batch.empty())
        m_report.Rows(std::move(m_batch));
    std::string message =
        m_report.Text("全部计算完成：照片总数 %1，固定解 %2，浮动解 %3，单点解 %4", m_totalPhotos,
                      m_counts.fixCount, m_counts.floatCount, m_counts.singleCount);
    bool hasDoubts = false;
    const auto add = [&](int count, const char* what) {
        if (count > 0)
            message += m_report.Text(what, count);
        hasDoubts |= count > 0;
    };
    add(m_skippedSorties, "；%1 个架次没有结果，原因见日志");
    add(m_incompleteSorties, "；%1 个架次的照片不全，原因见日志");
    add(m_photosWithoutExposure, "；%1 张照片没有曝光记录，未列入结果");
    add(m_unclearPhotos, "；%1 张照片无法确定是哪次曝光拍的，未列入结果");
    add(m_allMisplaced, "；%1 张照片的位置可疑，原因见日志");
    add(m_sortiesAtOtherHeight, "；%1 个架次的高程可疑，原因见日志");
    return {
        .success = true, .counts = m_counts, .hasDoubts = hasDoubts, .message = std::move(message)};
}

} // namespace JqService
