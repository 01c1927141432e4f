#include "trajectory/RtklibOptions.h"

#include "gnss/baselines/ProcessingSettingsCheck.h"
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

QString RtklibOptions(const ProcessingSettings& settings, const ObservationFile& base,
                      const ObservationFile& rover, Direction direction)
{
    std::map<std::string, std::string> options = settings.options;
    options.erase("static-frequency");
    options.erase("ppk-engine");
    if (!FixesGlonass(base, rover))
        options["pos2-gloarmode"] = "0";
    // With one weight for all elevations, its search for the integers of many satellites gives up.
    if (auto& risingNoise = options["stats-errphaseel"];
        JqAlgorithm::Gnss::OptionNumber(risingNoise) == 0)
        risingNoise = options["stats-errphase"];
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
        add(qPrintable(QString("ant2-pos%1").arg(i + 1)), Number(base.position[i]));
    add("ant2-antdele", Number(base.antennaDelta[0]));
    add("ant2-antdeln", Number(base.antennaDelta[1]));
    add("ant2-antdelu", Number(base.antennaDelta[2]));
    if (!settings.receiverAntennaFile.empty()) {
        add("file-rcvantfile", ToQString(settings.receiverAntennaFile));
        add("ant2-anttype", ToQString(base.antenna).simplified());
    }
    if (!settings.satelliteAntennaFile.empty())
        add("file-satantfile", ToQString(settings.satelliteAntennaFile));
    return text;
}

} // namespace Gorvath
