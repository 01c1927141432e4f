#include "settings/AntennaLibraryEditing.h"
#include "settings/GnssCoordinateSettingsDialog.h"
#include "settings/GnssDroneController.h"
#include "settings/GnssParameterConversionDialog.h"
#include "settings/GnssProjectSettingsDialog.h"
#include "settings/GnssProjectionPlanePage.h"
#include "window/GnssAreas.h"

namespace DuVazuVa {
namespace {

template <class Dialog>
void BindSettingsDialog(GnssContext& context, const QString& command)
{
    context.ribbon.bind(command, [&context] {
        if (!context.state.isLocked() && context.state.settleEdits() &&
            Dialog(context.state, &context.window).exec() == QDialog::Accepted)
            context.state.refresh();
    });
}

} // namespace

void JoinSettings(GnssContext& context)
{
    context.addPage<GnssProjectionPlanePage>(GnssPageId::Planes);
    context.addController<GnssDroneController>();
    BindSettingsDialog<GnssProjectSettingsDialog>(context, "gnssProjectSettings");
    BindSettingsDialog<GnssCoordinateSettingsDialog>(context, "gnssCoordinateSettings");

    QObject::connect(&context.requests, &GnssRequests::showAntennaLibrary, &context.controllers,
                     [&context] { EditAntennaLibrary(context); });
    QObject::connect(
        &context.requests, &GnssRequests::projectOpened, &context.controllers,
        [&context] { CompareWithAntennaLibrary(context); },
        Qt::QueuedConnection); // the open is still ending
    QObject::connect(
        &context.requests, &GnssRequests::showParameterConversion, &context.controllers,
        [&context](const JqDomain::Gnss::FreeNetworkConversionResult& result) {
            if (IsCurrentConversion(context.state, result))
                GnssParameterConversionDialog(context.state, result, &context.window).exec();
        });
}

} // namespace DuVazuVa
