#include "results/GnssBaselinePage.h"
#include "results/GnssCalculationController.h"
#include "results/GnssCheckPage.h"
#include "results/GnssComparisonPage.h"
#include "results/GnssControlPage.h"
#include "results/GnssExportController.h"
#include "results/GnssNetworkPage.h"
#include "results/GnssPointPage.h"
#include "results/GnssPrecisionPage.h"
#include "results/GnssQualitySummaryPage.h"
#include "results/GnssReportPage.h"
#include "results/GnssStationPage.h"
#include "window/GnssAreas.h"

namespace DuVazuVa {

void JoinResults(GnssContext& context)
{
    using enum GnssPageId;
    using Check = JqDomain::Gnss::QualityCheckKind;
    auto& calculations = context.addController<GnssCalculationController>();
    auto& exports = context.addController<GnssExportController>();

    context.addPage<GnssNetworkPage>(Network);
    context.addPage<GnssStationPage>(Stations);
    context.addPage<GnssControlPage>(Controls);
    context.addPage<GnssBaselinePage>(Baselines);
    context.addPage<GnssCheckPage>(RepeatedBaselines, Check::RepeatedBaseline);
    context.addPage<GnssCheckPage>(SynchronousLoops, Check::SynchronousLoop);
    context.addPage<GnssCheckPage>(AsynchronousLoops, Check::AsynchronousLoop);
    context.addPage<GnssPrecisionPage>(Precision);
    context.addPage<GnssPointPage>(Points);
    context.addPage<GnssQualitySummaryPage>(QualitySummary);
    context.addPage<GnssReportPage>(Report);
    context.addPage<GnssComparisonPage>(Comparison, calculations, exports);
}

} // namespace DuVazuVa
