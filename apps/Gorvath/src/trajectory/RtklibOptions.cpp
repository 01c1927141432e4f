#include "trajectory/RtklibOptions.h"

#include "text/NumberText.h"
#include "text/Utf8.h"

namespace Gorvath {
namespace {

using namespace JqDomain::Gnss;

QString Number(double value)
{
    return ToQString(JqShared::FormatFixedNumber(value, 4));
}

/// The phases of two makes of receiver differ by fractions of a cycle on GLONASS.
bool FixesGlonass(const ObservationFile& base, const ObservationFile& rover)
{
    return !base.receiver.empty() && base.receiver == rover.receiver;
}

} // namespace

QString RtklibOptions(const TrajectoryTask& task, const TrajectoryModel& model, Direction direction)
{
    const auto& [baseEast, baseNorth, baseUp] = task.base.antennaDelta;
    std::map<std::string, std::string> options = task.settings.options;
    options.erase("static-frequency");
    options.erase("ppk-engine");
    if (!FixesGlonass(task.base, task.rover))
        options["pos2-gloarmode"] = "0";
    // With one weight for all elevations, its search for the integers of many satellites gives up.
    if (task.Option("stats-errphaseel") == 0)
        options["stats-errphaseel"] = options["stats-errphase"];
    // Its Saastamoinen model leaves out the humidity between the base and a rover high above.
    constexpr int Saastamoinen = 1;
    if (model.estimatesTroposphere && task.Option("pos1-tropopt") == Saastamoinen)
        options["pos1-tropopt"] = "3";
    // Its smoother, "combined", reports fixed positions that are metres off.
    options["pos1-soltype"] = direction == Direction::Forward ? "0" : "1";

    QString text;
    const auto add = [&](const char* key, const QString& value) {
        text += key + ('=' + value) + '\n';
    };
    for (const auto& [key, value] : options)
        add(key.c_str(), ToQString(value));
    add("pos1-posmode", "2");  // kinematic
    add("pos1-dynamics", "0"); // its model of motion loses nearly all fixes
    add("pos2-maxage", "60");
    add("misc-timeinterp", "1"); // between the epochs of a slow base
    add("out-solformat", "1");   // X, Y, Z
    add("out-timesys", "0");     // GPS time
    add("out-timeform", "1");
    add("out-timendec", "3");
    add("ant2-postype", "1"); // X, Y, Z
    for (int i = 0; i < 3; ++i)
        add(qPrintable(QString("ant2-pos%1").arg(i + 1)), Number(model.baseMark[i]));
    add("ant2-antdele", Number(baseEast));
    add("ant2-antdeln", Number(baseNorth));
    add("ant2-antdelu", Number(baseUp));
    if (!task.settings.receiverAntennaFile.empty()) {
        add("file-rcvantfile", ToQString(task.settings.receiverAntennaFile));
        add("ant2-anttype", ToQString(task.base.antenna).simplified());
    }
    if (!task.settings.satelliteAntennaFile.empty())
        add("file-satantfile", ToQString(task.settings.satelliteAntennaFile));
    return text;
}

} // namespace Gorvath
