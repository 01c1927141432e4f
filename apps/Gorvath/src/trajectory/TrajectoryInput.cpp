#include "trajectory/TrajectoryInput.h"

#include "Errors.h"
#include "baseline/ObservationFilter.h"
#include "text/Utf8.h"
#include "trajectory/NavigationWriter.h"
#include "trajectory/ObservationWriter.h"

#include <QJsonArray>

#include <set>

namespace Gorvath {
namespace {

using JqDomain::Gnss::ObservationFile;

/// Around the rover's period: a base of 30 s is interpolated between two epochs.
constexpr double BaseMargin = 60;
constexpr double OldestUsableOrbit = 4 * 3600;
/// Periods are entered to the millisecond.
constexpr double PeriodSlack = 0.0005;

/// In time order, whatever the file's, and without repeats.
std::vector<ObservationEpoch> ReadStation(const TrajectoryTask& task, const ObservationFile& file,
                                          Period period, const std::function<void()>& tick)
{
    const ObservationFilter filter(task.selections);
    std::vector<ObservationEpoch> epochs;
    AssetReader(task.request, ToQString(file.cacheId), tick)
        .ReadEpochs(period.start, period.end, [&](const ObservationEpoch& epoch) {
            auto& kept = epochs.emplace_back(epoch);
            std::erase_if(kept.measurements, [&](const Measurement& m) {
                return !filter.Uses(m.satellite, SecondsOf(epoch.time));
            });
        });
    const auto time = [](const ObservationEpoch& epoch) { return SecondsOf(epoch.time); };
    std::ranges::stable_sort(epochs, {}, time);
    const auto repeated = std::ranges::unique(epochs, {}, time);
    epochs.erase(repeated.begin(), repeated.end());
    return epochs;
}

/// Keeps the epochs that lie on multiples of the interval, where the base's lie too. A slip in one
/// that goes is told at the signal's next phase.
void Thin(std::vector<ObservationEpoch>& epochs, double interval)
{
    constexpr double ClockSlack = 0.01; // receivers let their time tags drift
    double due = 0;
    std::set<std::pair<Satellite, std::uint8_t>> slipped;
    std::erase_if(epochs, [&](ObservationEpoch& epoch) {
        const double time = SecondsOf(epoch.time) + ClockSlack;
        const bool kept = time >= due;
        for (Measurement& m : epoch.measurements) {
            if (kept && m.phase != 0)
                m.mayHaveSlipped |= slipped.erase({m.satellite, m.code}) > 0;
            else if (m.mayHaveSlipped)
                slipped.emplace(m.satellite, m.code);
        }
        if (!kept)
            return true;
        due = (std::floor(time / interval) + 1) * interval;
        return false;
    });
}

NavigationFile ReadNavigation(const TrajectoryTask& task, Period period,
                              const std::function<void()>& tick)
{
    NavigationFile all;
    for (const QJsonValue id : task.request[u"navigation"].toArray()) {
        NavigationFile file =
            AssetReader(task.request, id.toString(), tick)
                .ReadNavigation(period.start - OldestUsableOrbit, period.end + OldestUsableOrbit);
        if (file.klobuchar && !file.records.empty())
            all.klobuchar = file.klobuchar;
        all.records.insert(all.records.end(), file.records.begin(), file.records.end());
    }
    return all;
}

} // namespace

Period TrajectoryInput::RoverPeriod() const
{
    return {SecondsOf(rover.front().time), SecondsOf(rover.back().time)};
}

TrajectoryInput ReadTrajectoryInput(const TrajectoryTask& task, Period period,
                                    const std::function<void()>& tick)
{
    TrajectoryInput input;
    input.rover =
        ReadStation(task, task.rover, {period.start - PeriodSlack, period.end + PeriodSlack}, tick);
    if (task.settings.interval > 0)
        Thin(input.rover, task.settings.interval);
    Require(!input.rover.empty(), "处理时段内没有流动站观测历元：" + task.rover.name);

    const Period observed = input.RoverPeriod();
    input.base = ReadStation(task, task.base,
                             {observed.start - BaseMargin, observed.end + BaseMargin}, tick);
    Require(!input.base.empty(), "基站与流动站没有共同观测时段：" + task.base.name);
    input.navigation = ReadNavigation(task, observed, tick);
    Require(!input.navigation.records.empty(), "导航文件不含处理时段的星历，请导入同日导航文件");
    return input;
}

void WriteTrajectoryInput(TrajectoryInput input, const Exchange& exchange)
{
    WriteRinexObservations(exchange.Path("rover.obs"), std::move(input.rover), Role::Rover);
    exchange.ThrowIfCanceled();
    WriteRinexObservations(exchange.Path("base.obs"), std::move(input.base), Role::Base);
    WriteRinexNavigation(exchange.Path("nav.rnx"), input.navigation);
}

} // namespace Gorvath
