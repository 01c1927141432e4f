#include "baselines/GnssResidualModel.h"

#include "FindRecord.h"
#include "text/Utf8.h"
#include "theme/SuiteTheme.h"

#include <QPainter>
#include <QPalette>

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

void GnssResidualModel::setSeries(ResidualSeries series)
{
    m_series = std::move(series);
    m_selected.clear();
    m_zoom = 1;
    emit curvesChanged();
    rebuildRows();
    setRange(plot().startGps, plot().endGps);
}

void GnssResidualModel::setSelections(const Selections& selections)
{
    if (std::exchange(m_selections, selections) != selections)
        rebuildRows();
}

void GnssResidualModel::setAutomaticHidden(bool hidden)
{
    m_automaticHidden = hidden;
    rebuildRows();
}

// What the user has edited is always listed, so that the edit can be seen and taken back.
void GnssResidualModel::rebuildRows()
{
    QStringList rows;
    for (const ObservationSelection& selection : m_selections)
        rows << ToQString(selection.satellite);
    m_hiddenCount = 0;
    for (const ResidualSatellite& each : plot().satellites) {
        const QString name = ToQString(each.satellite);
        if (rows.contains(name))
            continue;
        if (m_automaticHidden && each.automaticExcluded)
            ++m_hiddenCount;
        else if (!plot().hasResiduals || m_series.sampledSatellites.contains(name))
            rows << name;
    }
    rows.sort();
    if (!rows.contains(m_selected))
        m_selected.clear();
    if (std::exchange(m_rows, rows) != rows)
        emit curvesChanged();
    emit rowsChanged();
    emit changed();
}

const ResidualSatellite& GnssResidualModel::satellite(const QString& name) const
{
    static const ResidualSatellite unobserved;
    const auto& all = plot().satellites;
    const auto found = std::ranges::find(all, ToUtf8StdString(name), &ResidualSatellite::satellite);
    return found == all.end() ? unobserved : *found;
}

const ObservationSelection* GnssResidualModel::findSelection(const QString& name) const
{
    return JqShared::FindRecord(m_selections, &ObservationSelection::satellite,
                                ToUtf8StdString(name));
}

bool GnssResidualModel::isSatelliteUsed(const QString& name) const
{
    const ObservationSelection* selection = findSelection(name);
    return !selection || selection->enabled;
}

bool GnssResidualModel::showsCurveOf(const QString& name) const
{
    return m_selected.isEmpty() ? m_rows.contains(name) : name == m_selected;
}

void GnssResidualModel::selectSatellite(const QString& name)
{
    const QString listed = m_rows.contains(name) ? name : QString();
    if (std::exchange(m_selected, listed) != listed)
        emit curvesChanged();
    emit satelliteSelected();
    emit changed();
}

void GnssResidualModel::setRange(double start, double end)
{
    m_rangeStart = std::round(start * 1000) / 1000;
    m_rangeEnd = std::round(end * 1000) / 1000;
    emit rangeChanged();
    emit changed();
}

void GnssResidualModel::setZoom(double zoom)
{
    m_zoom = std::clamp(zoom, 0.05, 20.0);
    emit curvesChanged();
    emit changed();
}

void GnssResidualModel::setActivity(bool loading, bool locked)
{
    m_loading = loading;
    m_locked = locked;
    emit changed();
}

void DrawTimeGrid(QPainter& painter, const QRectF& area, const QPalette& palette)
{
    painter.setPen(QPen(palette.color(QPalette::Mid), 1, Qt::DotLine));
    for (int step = 0; step <= TimeGridSteps; ++step) {
        const double x = area.left() + area.width() * step / TimeGridSteps;
        painter.drawLine(QLineF(x, area.top(), x, area.bottom()));
    }
}

QRectF TimeBand(const BaselineResidualPlot& plot, double start, double end, const QRectF& area)
{
    const double left = XAtTime(plot, start, area);
    return {left, area.top(), std::max(2.0, XAtTime(plot, end, area) - left), area.height()};
}

QColor BandColor(int band)
{
    static constexpr QRgb colors[] = {0x2468d8, 0x239345, 0xb147bb, 0xd98216};
    return colors[std::clamp(band, 1, 4) - 1];
}

QColor SatelliteColor(const QString& name, const QPalette& palette)
{
    std::uint32_t hash = 0;
    for (const unsigned char byte : name.toUtf8())
        hash = hash * 31 + byte;
    const bool dark = RoVuzizUi::IsDarkPalette(palette);
    return QColor::fromHsv(int(hash * 137 % 360), dark ? 135 : 185, dark ? 245 : 195);
}

} // namespace DuVazuVa
