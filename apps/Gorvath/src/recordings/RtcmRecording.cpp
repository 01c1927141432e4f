#include "recordings/RtcmRecording.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/RtcmFrames.h"
#include "rtklib/RtklibProcess.h"

#include <QDateTime>

#include <optional>

namespace Gorvath {
namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

constexpr char CopyName[] = "recording.rtcm3";
constexpr int GpsOrbit = 1019;

/// Of the messages that count the time as GPS does.
bool IsObservation(const RtcmFrame& frame)
{
    return frame.IsMessage(1001, 1004) || frame.IsMessage(1071, 1077) ||
           frame.IsMessage(1091, 1097) || frame.IsMessage(1111, 1117);
}

bool IsBdsObservation(const RtcmFrame& frame)
{
    return frame.IsMessage(1121, 1127);
}

bool IsGlonassObservation(const RtcmFrame& frame)
{
    return frame.IsMessage(1009, 1012) || frame.IsMessage(1081, 1087);
}

std::uint32_t EpochMs(const RtcmFrame& frame)
{
    return frame.Bits(24, 30);
}

/// Recordings from before the final standard count BDS messages in GPS time. That shows in an epoch
/// that several messages share, and converters drop the other systems of such an epoch.
class BdsTimeCorrection {
public:
    /// The frame to write: this one, or its corrected form, which lasts until the next call.
    std::string_view Apply(const RtcmFrame& frame)
    {
        std::string_view bytes = frame.Bytes();
        if (IsObservation(frame)) {
            m_sharedEpoch = EpochMs(frame);
        } else if (IsBdsObservation(frame) && EpochMs(frame) == m_sharedEpoch) {
            constexpr std::uint32_t WeekMs = SecondsPerWeek * 1000, BdsLagMs = 14000;
            m_corrected =
                WithRtcmBits(frame, 24, 30, (EpochMs(frame) + WeekMs - BdsLagMs) % WeekMs);
            bytes = m_corrected;
        }
        const bool othersFollow = frame.Bits(54, 1) != 0;
        if (frame.IsMessage(1071, 1137) && !othersFollow)
            m_sharedEpoch.reset();
        return bytes;
    }

private:
    std::optional<std::uint32_t> m_sharedEpoch;
    std::string m_corrected;
};

/// Message 1019 gives the week in which the satellite sent it, without its multiples of 1024.
int WeekOf(const RtcmFrame& orbit)
{
    constexpr int Cycle = 1024;
    const double now = double(QDateTime::currentSecsSinceEpoch()) - GpsEpochSeconds;
    const int week = int(orbit.Bits(18, 10));
    return week + (int(now / SecondsPerWeek) - week) / Cycle * Cycle;
}

} // namespace

RtcmRecording::RtcmRecording(const QString& path, const QString& folder,
                             std::function<void(int)> tick)
    : m_folder(folder + "/rtcm-XXXXXX"), m_tick(std::move(tick))
{
    Require(m_folder.isValid(), "无法创建转换目录：" + m_folder.errorString());
    CopyFrames(path);
}

/// The converter gets sound frames only, under a name without the signs that it would interpret.
void RtcmRecording::CopyFrames(const QString& path)
{
    FileCursor source(path.toStdString(), "无法读取 RTCM3 文件：");
    QFile copy(m_folder.filePath(CopyName));
    Require(copy.open(QIODevice::WriteOnly), "无法写入转换文件：" + copy.errorString());

    RtcmFrameReader reader(source);
    BdsTimeCorrection correction;
    bool hasObservations = false, weekIsCertain = false;
    double epochSeconds = 0;
    int count = 0;
    for (RtcmFrame frame; reader.ReadNext(frame);) {
        if (++count % 1024 == 0)
            m_tick(source.Percent());
        if (IsObservation(frame))
            epochSeconds = EpochMs(frame) / 1000.0;
        hasObservations = hasObservations || IsObservation(frame) || IsBdsObservation(frame) ||
                          IsGlonassObservation(frame);
        if (frame.MessageId() == GpsOrbit && !weekIsCertain) {
            // Orbits for the first hour of a week are sent in the week before, too.
            const double orbitSeconds = frame.Bits(288, 16) * 16.0;
            weekIsCertain = orbitSeconds >= 3600;
            if (weekIsCertain || m_orbitTime == 0)
                m_orbitTime =
                    GpsWeekToGpsSeconds(WeekOf(frame), weekIsCertain ? orbitSeconds : epochSeconds);
        }
        const std::string_view bytes = correction.Apply(frame);
        Require(copy.write(bytes.data(), qint64(bytes.size())) == qint64(bytes.size()),
                "无法写入转换文件：" + copy.errorString());
    }
    Require(copy.flush(), "无法写入转换文件：" + copy.errorString());
    Require(hasObservations, "文件内没有 RTCM3 观测数据");
    m_damagedCount = reader.DamagedCount();
}

void RtcmRecording::Convert(double anchorGps)
{
    // A GPS time that is written as if it were UTC: RTKLIB counts so too.
    const QDateTime anchor = QDateTime::fromSecsSinceEpoch(qint64(anchorGps), Qt::UTC);
    RunRtklib("convbin",
              {"-r", "rtcm3", "-tr", anchor.toString("yyyy/MM/dd"), anchor.toString("HH:mm:ss"),
               "-v", "3.04", "-o", "recording.obs", "-n", "recording.nav", CopyName},
              m_folder.path(), [this] { m_tick(100); });
    Require(QFile::exists(ObservationPath()), "文件内没有可用观测历元");
}

} // namespace Gorvath
