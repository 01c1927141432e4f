#pragma once

#include "gnss/ResidualPlotRecords.h"

#include <QDateTime>
#include <QLineF>
#include <QList>
#include <QRectF>
#include <QSet>

namespace DuVazuVa {

/// The drawn samples of one satellite against one reference satellite.
struct ResidualCurve {
    QString satellite;
    std::vector<std::uint32_t> samples; // indexes into the plot's residuals, by time
};

/// A plot, sorted once for drawing. Any thread may make one.
struct ResidualSeries {
    ResidualSeries() = default;
    explicit ResidualSeries(JqDomain::Gnss::BaselineResidualPlot read);

    JqDomain::Gnss::BaselineResidualPlot plot;
    std::vector<ResidualCurve> curves; // by satellite and reference
    QSet<QString> sampledSatellites;   // those with any sample, drawn or not
};

/// The chart draws the engine's own residuals, and of the others the first band's after fixing, in
/// the forward pass.
bool IsDrawnSample(const JqDomain::Gnss::ResidualSample& sample);

/// The plot's whole period spans the width of `area`.
double XAtTime(const JqDomain::Gnss::BaselineResidualPlot& plot, double gps, const QRectF& area);
/// Never outside the period.
double TimeAtX(const JqDomain::Gnss::BaselineResidualPlot& plot, double x, const QRectF& area);

/// The curve in an area whose top edge is +`range` metres. It breaks at gaps and before excluded
/// samples. Of the samples in one pixel column only first, lowest, highest and last count, so the
/// number of lines is bounded by the width and no outlier is lost.
QList<QLineF> CurveLines(const JqDomain::Gnss::BaselineResidualPlot& plot,
                         const ResidualCurve& curve, const QRectF& area, double range);

/// To the nearest millisecond.
QDateTime GpsToUtcDateTime(double gps);
double UtcDateTimeToGps(const QDateTime& time);

} // namespace DuVazuVa
