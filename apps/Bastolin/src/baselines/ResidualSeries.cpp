#include "baselines/ResidualSeries.h"

#include "gnss/GpsTime.h"
#include "tables/GnssTexts.h"

#include <cmath>
#include <map>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr double FarOffPixels = 1e5; // the painter can't take arbitrary coordinates

/// Joins points from left to right.
class LineBuilder {
public:
    void moveTo(const QPointF& point)
    {
        flush();
        m_lines.append({point, point + QPointF(0.5, 0)}); // a lone sample stays visible
        beginColumn(point);
    }

    void lineTo(const QPointF& point)
    {
        if (std::floor(point.x()) != std::floor(m_last.x())) {
            flush();
            m_lines.append({m_last, point});
            return beginColumn(point);
        }
        m_last = point;
        m_top = std::min(m_top, point.y());
        m_bottom = std::max(m_bottom, point.y());
    }

    QList<QLineF> finish()
    {
        flush();
        return std::move(m_lines);
    }

private:
    void beginColumn(const QPointF& point)
    {
        m_last = point;
        m_top = m_bottom = point.y();
    }

    void flush()
    {
        if (m_top < m_bottom)
            m_lines.append({m_last.x(), m_top, m_last.x(), m_bottom});
    }

    QList<QLineF> m_lines;
    QPointF m_last;
    double m_top = 0;
    double m_bottom = 0;
};

} // namespace

ResidualSeries::ResidualSeries(BaselineResidualPlot read) : plot(std::move(read))
{
    std::vector<bool> sampled(plot.names.size());
    std::map<std::pair<std::uint16_t, std::uint16_t>, std::vector<std::uint32_t>> byPair;
    for (std::uint32_t index = 0; const ResidualSample& sample : plot.residuals) {
        sampled.at(sample.satellite) = true;
        if (IsDrawnSample(sample))
            byPair[{sample.satellite, sample.reference}].push_back(index);
        ++index;
    }
    for (std::size_t name = 0; name < sampled.size(); ++name)
        if (sampled[name])
            sampledSatellites << ToQString(plot.names[name]);
    for (auto& [pair, samples] : byPair)
        curves.push_back({ToQString(plot.names[pair.first]), std::move(samples)});
    std::ranges::stable_sort(curves, {}, &ResidualCurve::satellite);
}

bool IsDrawnSample(const ResidualSample& sample)
{
    if (!std::isfinite(sample.residual))
        return false;
    if (sample.reference == 0 && sample.band == 0 && sample.stage == 0)
        return true;
    return sample.band == 1 && sample.stage == 2 && sample.direction == 0;
}

double XAtTime(const BaselineResidualPlot& plot, double gps, const QRectF& area)
{
    return area.left() +
           area.width() * (gps - plot.startGps) / std::max(plot.endGps - plot.startGps, 0.001);
}

double TimeAtX(const BaselineResidualPlot& plot, double x, const QRectF& area)
{
    const double share = std::clamp((x - area.left()) / area.width(), 0.0, 1.0);
    return std::lerp(plot.startGps, plot.endGps, share);
}

QList<QLineF> CurveLines(const BaselineResidualPlot& plot, const ResidualCurve& curve,
                         const QRectF& area, double range)
{
    const double longestStep = 1.5 * plot.interval + 0.005;
    const double pixelsPerMetre = area.height() / 2 / range;
    LineBuilder lines;
    double lastTime = -HUGE_VAL;
    for (const std::uint32_t index : curve.samples) {
        const ResidualSample& sample = plot.residuals[index];
        const double up = std::clamp(sample.residual * pixelsPerMetre, -FarOffPixels, FarOffPixels);
        const QPointF point(XAtTime(plot, sample.time, area), area.center().y() - up);
        if (sample.excluded || sample.time - lastTime > longestStep)
            lines.moveTo(point);
        else
            lines.lineTo(point);
        lastTime = sample.time;
    }
    return lines.finish();
}

QDateTime GpsToUtcDateTime(double gps)
{
    const qint64 milliseconds = std::llround(gps * 1000);
    return ParseUtcDateTime(ToQString(GpsSecondsToUtcText(double(milliseconds / 1000))))
        .addMSecs(milliseconds % 1000);
}

double UtcDateTimeToGps(const QDateTime& time)
{
    return UtcTextToGpsSeconds(ToUtf8StdString(time.toUTC().toString(Qt::ISODateWithMs)));
}

} // namespace DuVazuVa
