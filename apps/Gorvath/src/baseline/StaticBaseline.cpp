#include "baseline/StaticBaseline.h"

#include "Errors.h"
#include "baseline/ArcPlot.h"
#include "baseline/SolverInput.h"
#include "baseline/SolverRun.h"
#include "baseline/StationPosition.h"
#include "gnss/GpsTime.h"
#include "gnss/Matrix3.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "text/Utf8.h"

#include <QDataStream>

#include <set>
#include <unordered_set>

namespace Gorvath {
namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

constexpr char ResidualFileName[] = "residual.bin";

QString ModeName(int mode)
{
    return QStringList{"", "L1", "L2", "L1L2", "Ln", "Lw", "Lc"}.value(mode);
}

int CountEpochs(const ResidualSet_t& residuals)
{
    std::unordered_set<double> times;
    for (const ResidualSeries_t& series : SeriesOf(residuals))
        for (const ResidualSample_t& sample : SamplesOf(series))
            times.insert(SecondsOf(sample.time));
    return int(times.size());
}

/// A reference satellite has no residuals of its own.
int CountSatellites(const SolverRun& run)
{
    constexpr std::uint8_t SolverBds = 4;
    std::set<Satellite> satellites;
    const auto add = [&](const SatelliteId_t& id) {
        if (id.system != 0 && id.prn > 0)
            satellites.insert(SatelliteOf(id));
    };
    for (const ResidualSeries_t& series : SeriesOf(run.Residuals()))
        if (series.sampleCount > 0)
            add(series.satellite);
    for (const PeriodRecord_t& period : std::span(run.Result().periods, run.Result().periodCount)) {
        std::ranges::for_each(period.references, add);
        add({SolverBds, period.bds3ReferencePrn});
    }
    return int(satellites.size());
}

/// xx, xy, xz, yy, yz, zz. To the solver's part comes what it can't see in any residual: phase
/// centres and the set-up on the marks, and over the distance the ionosphere, which Lc is free of,
/// and the orbits. The vertical suffers twice as much.
QJsonArray CovarianceToJson(const SolResult_t& solution, const StationInfo_t& base)
{
    constexpr double Constant = 0.001, PerMetre = 0.5e-6, PerMetreInLc = 0.1e-6;
    const double byDistance = solution.mode == LcMode ? PerMetreInLc : PerMetre;
    const double horizontal = std::hypot(Constant, byDistance * solution.length);
    const auto& p = base.position;
    const double radius = std::hypot(p[0], p[1], p[2]);
    QJsonArray covariance;
    for (int i = 0; i < 3; ++i) {
        for (int j = i; j < 3; ++j) {
            const double vertical = p[i] / radius * p[j] / radius;
            covariance.append(solution.ecefCovariance[3 * i + j] +
                              horizontal * horizontal * ((i == j) + 3 * vertical));
        }
    }
    return covariance;
}

/// The session as it lies before and after each of its moments.
QJsonObject SegmentsToJson(const Standstill_t& standstill)
{
    return {{"performed", standstill.isKnown != 0},
            {"conflicting", standstill.hasMoved != 0},
            {"fixedSegments", standstill.isKnown ? 2 : 0},
            {"maximumDifferenceMeters", standstill.distance}};
}

QJsonObject SolutionToJson(const SolverRun& run)
{
    const SolResult_t& solution = run.Solution();
    QJsonObject result{{"engine", EngineName()},
                       {"status", run.IsFixed() ? "Fixed" : "Float"},
                       {"frequencyMode", ModeName(solution.mode)},
                       {"delta", NumbersToJson(solution.baseline)},
                       {"covariance", CovarianceToJson(solution, run.config.base)},
                       {"hasRms", true},
                       {"rms", solution.rms},
                       {"hasRatio", true},
                       {"ratio", run.Verdict().ratio},
                       {"ratioThreshold", run.config.ratioThreshold},
                       {"satellites", CountSatellites(run)},
                       {"solutionEpochs", CountEpochs(run.Result().floatResiduals)},
                       {"fixedEpochs", run.IsFixed() ? CountEpochs(run.Residuals()) : 0}};
    if (run.IsFixed())
        result["segmentConsistency"] = SegmentsToJson(run.Standstill());
    return result;
}

QString DescribeStation(const char* role, const StationInfo_t& station)
{
    return QString::asprintf("%s-position=%.4f,%.4f,%.4f\n%s-antenna-height=%.4f\n"
                             "%s-phase-center-offsets=%.4f,%.4f\n",
                             role, station.position[0], station.position[1], station.position[2],
                             role, station.antennaHeight, role, station.pcoFreq1[2],
                             station.pcoFreq2[2]);
}

QString DescribeConfiguration(const SolverRun& run, Period period)
{
    const StaticConfig_t& config = run.config;
    QStringList systems;
    for (std::size_t system = 0; system < Systems.size(); ++system)
        if (config.useSystem[system])
            systems << Systems[system].name;
    const bool hasKlobuchar = config.klobucharAlpha[0] != 0 || config.klobucharBeta[0] != 0;
    const std::pair<const char*, QString> values[] = {
        {"engine", EngineName()},
        {"start-utc", ToQString(GpsSecondsToUtcText(period.start))},
        {"end-utc", ToQString(GpsSecondsToUtcText(period.end))},
        {"interval", QString::number(config.interval)},
        {"elevation-mask", QString::number(config.elevationMask)},
        {"systems", systems.join(',')},
        {"mode-request", config.modeRequest == 0 ? "auto" : ModeName(config.modeRequest)},
        {"mode", ModeName(run.Solution().mode)},
        {"ratio-threshold", QString::number(config.ratioThreshold)},
        {"orbits", "broadcast"},
        {"ionosphere-coefficients", hasKlobuchar ? "broadcast" : "default"},
    };
    QString text;
    for (const auto& [key, value] : values)
        text += key + ('=' + value) + '\n';
    return text + DescribeStation("base", config.base) + DescribeStation("rover", config.rover);
}

/// A base that is off bends the vector: by 13 mm on 5 km for 100 m. A position that fits the ranges
/// is kept, since it may be known to the centimetre. Returns a note about a gross error.
QString CorrectPosition(StationInfo_t& station, const ObservationFile& file,
                        std::span<const ObservationEpoch> epochs, BroadcastRecords& navigation,
                        const StaticConfig_t& config)
{
    using namespace JqAlgorithm::Gnss;
    constexpr double GrossError = 100;
    const Triple given = std::to_array(station.position);
    const auto better = BetterPosition(given, epochs, navigation, config);
    Require(file.hasPosition || better,
            "缺少近似坐标，由观测值也算不出，请检查导航文件和卫星系统设置：" + file.name);
    if (!better)
        return {};
    std::ranges::copy(*better, station.position);
    const double error = Length(*better - given);
    if (error < GrossError || !file.hasPosition)
        return {};
    return QString("；%1 的近似坐标偏离约 %2 m，已改用由观测值计算的坐标")
        .arg(ToQString(file.name))
        .arg(error, 0, 'f', 0);
}

/// From the first epoch that has residuals to the last.
Period PeriodOf(const ResidualSet_t& residuals)
{
    Period period{.start = HUGE_VAL};
    for (const ResidualSeries_t& series : SeriesOf(residuals)) {
        if (series.sampleCount > 0) {
            period.start = std::min(period.start, SecondsOf(SamplesOf(series).front().time));
            period.end = std::max(period.end, SecondsOf(SamplesOf(series).back().time));
        }
    }
    return period;
}

/// A receiver that stands for a minute and is then driven off has a solution, too, and even a high
/// ratio: all that came later was dropped as outliers. Under trees much is dropped, but throughout.
/// Pauses and a receiver that runs on indoors leave nothing to drop, so only epochs with a good sky
/// count.
bool IsFromWholeSession(const ResidualSet_t& residuals, const EpochFeed_t& base,
                        const EpochFeed_t& rover)
{
    constexpr double LeastShare = 0.2;
    constexpr int GoodSky = 6; // satellites
    const std::vector<double> times = TimesWithSatellites(GoodSky, base, rover);
    const auto [start, end] = PeriodOf(residuals);
    const auto used =
        std::ranges::count_if(times, [&](double time) { return time >= start && time <= end; });
    return double(used) >= LeastShare * double(times.size());
}

/// Empty where the ratio test alone decided, or a receiver that moved explains it.
QString DescribeDoubt(const SolverRun& run)
{
    const auto [ratio, doubt] = run.Verdict();
    if (ratio <= run.config.ratioThreshold || run.Standstill().hasMoved)
        return {};
    switch (doubt) {
    case STATIC_FIX_LOOSE:
        return "；Ratio 达标，但卫星几何条件差，位置中误差超过 5 cm，固定解未采用";
    case STATIC_FIX_OFF_FROM_WIDE_LANE:
        return "；Ratio 达标，但与宽巷解的位置不符，固定解未采用";
    case STATIC_FIX_IN_ROUGH_IONOSPHERE:
        return "；Ratio 刚达标，且残差偏大或个别卫星结果不一致，可能受电离层影响，未采用固定解";
    default:
        return {};
    }
}

QString DescribeOutcome(const SolverRun& run, const ProcessingSettings& settings)
{
    QString message = run.IsFixed() ? "固定解" : "浮点解：整周模糊度未能固定" + DescribeDoubt(run);
    if (!settings.receiverAntennaFile.empty() || !settings.satelliteAntennaFile.empty() ||
        !settings.preciseFiles.empty())
        message += "；天线校准附件和精密产品不适用于静态基线，未使用";
    return message;
}

QString WarnOfMove(const SolverRun& run)
{
    const Standstill_t standstill = run.Standstill();
    if (!standstill.hasMoved)
        return standstill.isKnown || !run.IsFixed()
                   ? ""
                   : "；卫星或观测时间过少，无法检查仪器是否移动过";
    const auto text = [](const TimeStamp& time) {
        return ToQString(GpsSecondsToUtcText(SecondsOf(time))).replace('T', ' ').remove('Z');
    };
    const QString last = text(standstill.lastAtRest), next = text(standstill.nextAtRest);
    if (standstill.distance == 0)
        return QString("；其中一台仪器在 %1 至 %2（UTC）之间移动过，"
                       "请在基线处理设置中只取此前或此后的时段")
            .arg(last, next);
    return QString("；其中一台仪器在 %1 至 %2（UTC）之间移动了约 %3 m，"
                   "请在基线处理设置中只取此前或此后的时段")
        .arg(last, next)
        .arg(standstill.distance, 0, 'f', 2);
}

/// With so few data integers that are wrong may pass for right ones.
QString WarnOfFewData(const SolverRun& run, const CommonEpochs& epochs)
{
    constexpr int FewSatellites = 6;
    constexpr double ShortTime = 600;
    if (!run.IsFixed())
        return {};
    QString warning;
    if (CountSatellites(run) < FewSatellites)
        warning += "；所用卫星少于 6 颗";
    if (epochs.TimeOf(epochs.size() - 1) - epochs.TimeOf(0) + epochs.interval < ShortTime)
        warning += "；所用观测不足 10 分钟";
    return warning;
}

/// The solver tells neither reference nor sigma of a sample, so all records are placeholders.
QByteArray ResidualSeriesFile(const ResidualSet_t& residuals)
{
    constexpr quint32 Magic = 0x4A515253; // "JQRS"
    constexpr double UnitsPerMetre = 10000;
    QStringList names{""};
    for (const ResidualSeries_t& series : SeriesOf(residuals))
        names << SatelliteOf(series.satellite).Name();
    names.removeDuplicates();

    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream.setByteOrder(QDataStream::LittleEndian);
    stream << Magic << qint32(2) << names;
    for (const ResidualSeries_t& series : SeriesOf(residuals)) {
        const auto name = quint16(names.indexOf(SatelliteOf(series.satellite).Name()));
        for (const ResidualSample_t& sample : SamplesOf(series))
            stream << SecondsOf(sample.time) << sample.value / UnitsPerMetre << 0.0 << name
                   << quint16(0) << quint32(0);
    }
    return bytes;
}

void SaveResidualPlot(QJsonObject plot, const SolverRun& run, const Exchange& exchange)
{
    plot["frequencyMode"] = ModeName(run.Solution().mode);
    plot["residualFile"] = ResidualFileName;
    SaveOutput(exchange.Path(ResidualFileName), ResidualSeriesFile(run.Residuals()));
    SaveOutput(exchange.Path("residual-plot.json"), plot);
}

} // namespace

QJsonObject SolveStaticBaseline(const QJsonObject& request, Exchange& exchange)
{
    const ObservationFile base = ObservationFileFromJson(request[u"base"].toObject());
    const ObservationFile rover = ObservationFileFromJson(request[u"rover"].toObject());
    const ProcessingSettings settings = ProcessingSettingsFromJson(request[u"settings"].toObject());
    const auto selections =
        ObservationSelectionsFromJson(request[u"observationSelections"].toArray());
    const auto heedCancel = [&] { exchange.ThrowIfCanceled(); };

    SolverRun run;
    run.config.base = SolverStation(base);
    run.config.rover = SolverStation(rover);
    ApplySettings(settings, run.config);

    exchange.Report(12, "正在读取观测");
    const CommonEpochs epochs = ReadCommonEpochs(
        AssetReader(request, ToQString(base.cacheId), heedCancel),
        AssetReader(request, ToQString(rover.cacheId), heedCancel), RequestedPeriod(request),
        std::max({JqAlgorithm::Gnss::IntervalFloor(settings), base.interval, rover.interval}));
    Require(epochs.size() > 0, "处理时段内无共同观测历元");
    run.config.interval = epochs.interval;

    exchange.Report(20, "正在读取星历");
    BroadcastRecords navigation = LoadNavigation(request, epochs.period, run.config, heedCancel);
    const QString notes =
        CorrectPosition(run.config.base, base, epochs.base, navigation, run.config) +
        CorrectPosition(run.config.rover, rover, epochs.rover, navigation, run.config);

    const ObservationFilter filter(selections);
    const SolverEpochs baseEpochs(epochs, epochs.base, run.config, filter);
    const SolverEpochs roverEpochs(epochs, epochs.rover, run.config, filter);
    run.Solve(baseEpochs.Feed(), roverEpochs.Feed(), navigation.View(), exchange);
    // Where the moment of a move is known, the message names it instead.
    Require(run.Standstill().hasMoved ||
                (IsFromWholeSession(run.Residuals(), baseEpochs.Feed(), roverEpochs.Feed()) &&
                 !RangesRuleOut(std::to_array(run.Solution().baseline), epochs.base, epochs.rover,
                                navigation, run.config)),
            NotStaticMessage);

    exchange.Report(95, "正在生成残差");
    SaveResidualPlot(ArcPlot(request, epochs), run, exchange);
    const QString configuration = DescribeConfiguration(run, epochs.period);
    SaveOutput(exchange.Path("effective.conf"), configuration.toUtf8());

    QJsonObject result = SolutionToJson(run);
    result["configuration"] = configuration;
    result["message"] =
        DescribeOutcome(run, settings) + WarnOfMove(run) + WarnOfFewData(run, epochs) + notes;
    return result;
}

} // namespace Gorvath
