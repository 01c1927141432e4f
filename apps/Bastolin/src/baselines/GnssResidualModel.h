#pragma once

#include "baselines/ResidualSeries.h"
#include "gnss/BaselineTaskRecords.h"

#include <QColor>
#include <QObject>

class QPainter;
class QPalette;

namespace DuVazuVa {

/// What the residual page, its chart and its timeline look at together. Times are GPS seconds.
class GnssResidualModel : public QObject {
    Q_OBJECT
public:
    using Selections = std::vector<JqDomain::Gnss::ObservationSelection>;

    const ResidualSeries& series() const { return m_series; }
    const JqDomain::Gnss::BaselineResidualPlot& plot() const { return m_series.plot; }
    /// Starts afresh: all satellites, the whole period, the normal scale.
    void setSeries(ResidualSeries series);
    /// The user's edits of the task's satellites.
    void setSelections(const Selections& selections);
    void setAutomaticHidden(bool hidden);

    /// The listed satellites, sorted.
    const QStringList& rows() const { return m_rows; }
    int hiddenCount() const { return m_hiddenCount; }
    /// An empty record for a satellite that only the user's edits name.
    const JqDomain::Gnss::ResidualSatellite& satellite(const QString& name) const;
    const JqDomain::Gnss::ObservationSelection* findSelection(const QString& name) const;
    bool isSatelliteUsed(const QString& name) const;
    bool showsCurveOf(const QString& name) const;

    /// Empty: all. So is a name that isn't listed.
    const QString& selectedSatellite() const { return m_selected; }
    void selectSatellite(const QString& name);

    double rangeStart() const { return m_rangeStart; }
    double rangeEnd() const { return m_rangeEnd; }
    /// Rounded to milliseconds. A reversed range stays so, and can't be used.
    void setRange(double start, double end);
    bool hasUsableRange() const { return !m_selected.isEmpty() && m_rangeEnd >= m_rangeStart; }

    /// The chart shows ±0.01 m times this.
    double zoom() const { return m_zoom; }
    void setZoom(double zoom);

    bool isLoading() const { return m_loading; }
    bool isEditable() const { return !m_loading && !m_locked; }
    void setActivity(bool loading, bool locked);

signals:
    /// Anything that is painted; after each of the others too.
    void changed();
    /// Other curves are shown, or in another scale.
    void curvesChanged();
    void rowsChanged();
    void satelliteSelected();
    void rangeChanged();

private:
    void rebuildRows();

    ResidualSeries m_series;
    Selections m_selections;
    bool m_automaticHidden = true;
    QStringList m_rows;
    int m_hiddenCount = 0;
    QString m_selected;
    double m_rangeStart = 0;
    double m_rangeEnd = 0;
    double m_zoom = 1;
    bool m_loading = false;
    bool m_locked = false;
};

// Chart and timeline have one time axis, with these margins beside the scroll bar.
inline constexpr int TimeAxisLeft = 132;
inline constexpr int TimeAxisRight = 20;
inline constexpr int TimeGridSteps = 6;

void DrawTimeGrid(QPainter& painter, const QRectF& area, const QPalette& palette);
/// The area's part between two times, at least two pixels wide.
QRectF TimeBand(const JqDomain::Gnss::BaselineResidualPlot& plot, double start, double end,
                const QRectF& area);
QColor BandColor(int band);
/// The same for a satellite in every baseline; lighter on a dark background.
QColor SatelliteColor(const QString& name, const QPalette& palette);

} // namespace DuVazuVa
