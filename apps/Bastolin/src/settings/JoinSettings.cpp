#include "settings/GnssAntennaManagerDialog.h"
#include "settings/GnssCoordinateSettingsDialog.h"
#include "settings/GnssDroneController.h"
#include "settings/GnssParameterConversionDialog.h"
#include "settings/GnssProjectSettingsDialog.h"
#include "settings/GnssProjectionPlanePage.h"
#include "window/GnssAreas.h"

namespace DuVazuVa {
namespace {

template <class Dialog>
void bindSettingsDialog(GnssContext& context, const QString& command)
{
    context.ribbon.bind(command, [&context] {
        if (!context.state.isLocked() &&
            Dialog(context.state, &context.window).exec() == QDialog::Accepted)
            context.state.refresh();
    });
}

} // namespace

void joinSettings(GnssContext& context)
{
    context.addPage<GnssProjectionPlanePage>(GnssPageId::Planes);
    context.addController<GnssDroneController>();
    bindSettingsDialog<GnssProjectSettingsDialog>(context, "gnssProjectSettings");
    bindSettingsDialog<GnssCoordinateSettingsDialog>(context, "gnssCoordinateSettings");

    QObject::connect(&context.requests, &GnssRequests::showAntennaLibrary, &context.controllers,
                     [&context] { GnssAntennaManagerDialog(&context.window).exec(); });
    QObject::connect(
        &context.requests, &GnssRequests::showParameterConversion, &context.controllers,
        [&context](const JqDomain::Gnss::FreeNetworkConversionResult& result) {
            if (IsCurrentConversion(context.state, result))
                GnssParameterConversionDialog(context.state, result, &context.window).exec();
        });
}

} // namespace DuVazuVa
