#pragma once

#include "baseline/CommonEpochs.h"
#include "worker/Exchange.h"

namespace Gorvath {

/// "startGps" to "endGps" of a request; throws unless that is a period.
Period RequestedPeriod(const QJsonObject& request);

/// The content of a plot file without residuals: for each satellite and frequency, when both
/// stations had its phase. It shows what the user has excluded too, which can then be restored.
QJsonObject ArcPlot(const QJsonObject& request, const CommonEpochs& epochs);

/// The operation "observation-plot". Its result is the plot file.
QJsonObject PlotObservations(const QJsonObject& request, const Exchange& exchange);

} // namespace Gorvath
