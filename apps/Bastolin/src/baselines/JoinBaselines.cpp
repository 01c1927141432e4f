#include "baselines/GnssBaselineMenus.h"
#include "baselines/GnssBaselineRunController.h"
#include "baselines/GnssImportController.h"
#include "baselines/GnssObservationPage.h"
#include "baselines/GnssResidualPage.h"
#include "window/GnssAreas.h"

namespace DuVazuVa {

void JoinBaselines(GnssContext& context)
{
    context.addPage<GnssObservationPage>(GnssPageId::Observations);
    context.addPage<GnssResidualPage>(GnssPageId::Residuals);
    context.addController<GnssBaselineRunController>();
    context.addController<GnssBaselineMenus>();
    context.addController<GnssImportController>();
}

} // namespace DuVazuVa
