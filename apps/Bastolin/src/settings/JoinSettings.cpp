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
void ShowSettings(GnssContext& context)
{
    if (Dialog(context.state, &context.window).exec() == QDialog::Accepted)
        context.state.refresh();
}

/// Control points whose position isn't known are common points where the free network has them.
void ShowCoordinateSettings(GnssContext& context)
{
    using Controller = JqWorkflow::GnssProjectController;
    using JqDomain::Gnss::AdjustmentMode;
    using JqDomain::Gnss::ControlPoint;
    Controller& controller = context.state.controller();
    const auto& project = controller.Project();
    if (controller.HasCurrentResult(AdjustmentMode::Free) ||
        std::ranges::all_of(project.controls, &ControlPoint::HasKnownPosition))
        return ShowSettings<GnssCoordinateSettingsDialog>(context);
    context.jobs.start(
        {"开始自由网计算", GnssJobStart::Percent},
        [project, revision = controller.Revision(),
         quality = controller.ObservationQuality()](const JqShared::JobControl& control) {
            return Controller::RunAdjustment(project, AdjustmentMode::Free, revision,
                                             control.canceled, control.progress, quality);
        },
        [&context, &controller](JqDomain::Gnss::AdjustmentResult result) {
            if (context.jobs.isCancelRequested())
                return;
            if (controller.AcceptResult(std::move(result)))
                context.state.appendLog("自由网计算完成");
            ShowSettings<GnssCoordinateSettingsDialog>(context);
        });
}

void BindSettings(GnssContext& context, const QString& command, void (*show)(GnssContext&))
{
    context.ribbon.bind(command, [&context, show] {
        if (!context.state.isLocked() && context.state.settleEdits())
            show(context);
    });
}

} // namespace

void JoinSettings(GnssContext& context)
{
    context.addPage<GnssProjectionPlanePage>(GnssPageId::Planes);
    context.addController<GnssDroneController>();
    BindSettings(context, "gnssProjectSettings", ShowSettings<GnssProjectSettingsDialog>);
    BindSettings(context, "gnssCoordinateSettings", ShowCoordinateSettings);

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
