#pragma once

#include <QString>
#include <QTemporaryDir>

#include <functional>

namespace Gorvath {

/// An RTCM 3 recording on its way to RINEX. Its messages count the time within a week and leave out
/// which week that is.
class RtcmRecording {
public:
    /// Reads the recording once, into a new folder inside `folder` that goes with this object.
    /// `tick` is called now and then, here and in Convert, and may throw. Throws the user's message
    /// when the file holds no observations.
    RtcmRecording(const QString& path, const QString& folder, std::function<void(int)> tick);

    /// A time in the week of its first orbits; 0 when it has none of GPS.
    double WeekFromOrbits() const { return m_orbitTime; }
    int DamagedCount() const { return m_damagedCount; }

    /// Writes the two files below. `anchorGps` must lie within half a week of the start.
    void Convert(double anchorGps);
    QString ObservationPath() const { return m_folder.filePath("recording.obs"); }
    /// There is none without orbits.
    QString NavigationPath() const { return m_folder.filePath("recording.nav"); }

private:
    void CopyFrames(const QString& path);

    QTemporaryDir m_folder;
    std::function<void(int)> m_tick;
    double m_orbitTime = 0;
    int m_damagedCount = 0;
};

} // namespace Gorvath
