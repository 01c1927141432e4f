#include "gnss/results/ResidualPlotReader.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/document/LenientJson.h"
#include "gnss/observations/FileCursor.h"
#include "jobs/Progress.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

constexpr std::uint32_t SeriesMagic = 0x4A515253; // "JQRS"
constexpr std::uint32_t MaximumNameCount = 1024;
constexpr std::uint32_t NullTextLength = 0xFFFFFFFF;
constexpr std::size_t SampleSize = 32;

ResidualArc ArcFromJson(const QJsonObject& object)
{
    ResidualArc arc;
    const MemberReader member(object);
    member("startGps", arc.startGps);
    member("endGps", arc.endGps);
    member("frequency", arc.frequency);
    member("automaticExcluded", arc.automaticExcluded);
    member("signal", arc.signal);
    member("reason", arc.reason);
    Require(std::isfinite(arc.startGps) && std::isfinite(arc.endGps) &&
                arc.startGps <= arc.endGps && arc.frequency >= 1 && arc.frequency <= 4,
            "卫星观测弧段无效");
    return arc;
}

ResidualSatellite SatelliteFromJson(const QJsonObject& object)
{
    ResidualSatellite satellite;
    const MemberReader member(object);
    member("satellite", satellite.satellite);
    member("reason", satellite.reason);
    member("automaticExcluded", satellite.automaticExcluded);
    AppendRecordsFromJson(object[u"arcs"], satellite.arcs, ArcFromJson);
    return satellite;
}

BaselineResidualPlot PlotFromJson(const QJsonObject& object)
{
    Require(object[u"version"].toInt() == 1 && object[u"satellites"].isArray(),
            "残差时段图格式无效");
    BaselineResidualPlot plot;
    const MemberReader member(object);
    member("taskId", plot.taskId);
    member("frequencyMode", plot.frequencyMode);
    member("startGps", plot.startGps);
    member("endGps", plot.endGps);
    member("interval", plot.interval);
    Require(IsValidGpsPeriod(plot.startGps, plot.endGps) && std::isfinite(plot.interval) &&
                plot.interval > 0,
            "残差图观测时段无效");
    AppendRecordsFromJson(object[u"satellites"], plot.satellites, SatelliteFromJson);
    return plot;
}

std::string_view TakeBytes(FileCursor& file, std::size_t count,
                           const char* cut = "残差序列记录损坏")
{
    const std::string_view bytes = file.Peek(count);
    Require(bytes.size() == count, cut);
    file.Skip(count);
    return bytes;
}

std::string ReadName(FileCursor& file)
{
    const auto length = LittleEndianAt<std::uint32_t>(TakeBytes(file, 4), 0);
    if (length == NullTextLength)
        return {};
    Require(length % 2 == 0, "残差序列记录损坏");
    const std::string_view bytes = TakeBytes(file, length);
    QString name(length / 2, Qt::Uninitialized);
    std::memcpy(static_cast<void*>(name.data()), bytes.data(), length);
    return name.toStdString();
}

ResidualSample ReadSample(FileCursor& file, bool allowPlaceholder, std::size_t nameCount)
{
    const std::string_view bytes = TakeBytes(file, SampleSize);
    const ResidualSample sample{.time = LittleEndianAt<double>(bytes, 0),
                                .residual = LittleEndianAt<double>(bytes, 8),
                                .sigma = LittleEndianAt<double>(bytes, 16),
                                .satellite = LittleEndianAt<std::uint16_t>(bytes, 24),
                                .reference = LittleEndianAt<std::uint16_t>(bytes, 26),
                                .band = std::uint8_t(bytes[28]),
                                .direction = std::uint8_t(bytes[29]),
                                .stage = std::uint8_t(bytes[30]),
                                .excluded = bytes[31] != 0};
    const bool placeholder = sample.reference == 0 && sample.band == 0 && sample.direction == 0 &&
                             sample.stage == 0 && sample.sigma == 0;
    const bool doubleDifference = sample.reference != 0 && sample.reference != sample.satellite &&
                                  sample.band >= 1 && sample.band <= 4 && sample.direction <= 1 &&
                                  (sample.stage == 1 || sample.stage == 2) && sample.sigma > 0;
    Require(doubleDifference || (placeholder && allowPlaceholder), "残差序列观测语义无效");
    Require(sample.satellite != 0 && sample.satellite < nameCount && sample.reference < nameCount &&
                std::isfinite(sample.time) && std::isfinite(sample.residual) &&
                std::isfinite(sample.sigma),
            "残差序列记录损坏");
    return sample;
}

/// The solver may write an epoch of a curve more than once. The last value holds, but a sample
/// that was ever excluded stays so.
class SampleMerger {
public:
    explicit SampleMerger(std::vector<ResidualSample>& samples) : m_samples(samples) {}

    void Add(ResidualSample sample)
    {
        const auto [latest, isNewCurve] = m_latest.try_emplace(CurveOf(sample), 0);
        if (!isNewCurve && std::abs(m_samples[latest->second].time - sample.time) < 1e-6) {
            sample.excluded = sample.excluded || m_samples[latest->second].excluded;
            m_samples[latest->second] = sample;
        } else {
            latest->second = m_samples.size();
            m_samples.push_back(sample);
        }
    }

private:
    static std::uint64_t CurveOf(const ResidualSample& sample)
    {
        return std::uint64_t(sample.satellite) << 40 | std::uint64_t(sample.reference) << 24 |
               sample.band << 16 | sample.direction << 8 | sample.stage;
    }

    std::vector<ResidualSample>& m_samples;
    std::unordered_map<std::uint64_t, std::size_t> m_latest;
};

void ReadSeries(const QFileInfo& series, const std::function<bool()>& canceled,
                BaselineResidualPlot& plot)
{
    FileCursor file(series.filePath().toStdString(), "完整残差序列文件缺失，请重新解算");
    const std::string_view header = TakeBytes(file, 12, "残差序列版本无效");
    const auto version = LittleEndianAt<std::int32_t>(header, 4);
    const auto nameCount = LittleEndianAt<std::uint32_t>(header, 8);
    Require(LittleEndianAt<std::uint32_t>(header, 0) == SeriesMagic &&
                (version == 1 || version == 2) && nameCount <= MaximumNameCount,
            "残差序列版本无效");
    while (plot.names.size() < nameCount)
        plot.names.push_back(ReadName(file));

    plot.residuals.reserve(std::size_t(series.size()) / SampleSize);
    SampleMerger merger(plot.residuals);
    while (!file.AtEnd()) {
        JqShared::ThrowIfCanceled(canceled, "已取消残差读取");
        merger.Add(ReadSample(file, version == 2, nameCount));
    }
    // A forward and a backward pass make the worst case of quicksort; merging likes them.
    std::ranges::stable_sort(plot.residuals, {}, &ResidualSample::time);
    plot.hasResiduals = !plot.residuals.empty();
}

bool IsBareFileName(const QString& name)
{
    return name != "." && name != ".." && !name.contains('/') && !name.contains('\\') &&
           !name.contains(QChar::Null);
}

} // namespace

BaselineResidualPlot ParseResidualPlot(const std::string& path,
                                       const std::function<bool()>& canceled)
{
    QFile file(QString::fromStdString(path));
    Require(file.open(QIODevice::ReadOnly), "无法读取残差时段图");
    const QJsonObject object = QJsonDocument::fromJson(file.readAll()).object();
    BaselineResidualPlot plot = PlotFromJson(object);

    if (const QString name = object[u"residualFile"].toString(); !name.isEmpty()) {
        Require(IsBareFileName(name), "残差序列文件引用无效");
        ReadSeries(QFileInfo(QFileInfo(file).absolutePath() + '/' + name), canceled, plot);
    }
    plot.loaded = true;
    return plot;
}

} // namespace JqIO::Gnss
