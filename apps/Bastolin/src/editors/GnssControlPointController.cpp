#include "editors/GnssControlPointController.h"

#include "tables/ControlPointTexts.h"
#include "tables/GnssTexts.h"
#include "tables/SwitchColumn.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using JqWorkflow::ControlConstraintBatch;
using JqWorkflow::GnssProjectController;

namespace {

constexpr char SpatialBusy[] = "gnssScreeningBusy";
constexpr char PlanarBusy[] = "gnssPlanarScreeningBusy";

/// What a click on the header asks for; nothing when no point has a box in that column.
std::optional<bool> ToggledValue(const SwitchColumn& column,
                                 const std::vector<ControlPoint>& points)
{
    std::optional<bool> anyUnchecked;
    for (const ControlPoint& point : points)
        if (column.appliesTo(point))
            anyUnchecked = anyUnchecked.value_or(false) || !column.isOn(point);
    return anyUnchecked;
}

bool ChangesConstraints(const ControlConstraintBatch& batch)
{
    return batch.horizontal || batch.vertical;
}

} // namespace

GnssControlPointController::GnssControlPointController(GnssContext& context)
    : m_context(context), m_state(context.state), m_controller(context.state.controller())
{
    connectEdits();
    connectScreenings();
}

void GnssControlPointController::connectEdits()
{
    using Self = GnssControlPointController;
    GnssRequests* requests = &m_context.requests;
    connect(requests, &GnssRequests::addControlFromStation, this, &Self::addFromStation);
    connect(requests, &GnssRequests::removeControlFromStation, this, &Self::removeFromStation);
    connect(requests, &GnssRequests::removeControlPoints, this, &Self::removePoints);
    connect(requests, &GnssRequests::setControlConstraint, this,
            [this](const QString& name, bool horizontal, bool checked) {
                ControlConstraintBatch switches;
                (horizontal ? switches.horizontal : switches.vertical) = checked;
                switchPoint(name, switches);
            });
    connect(requests, &GnssRequests::setControlTargetUse, this,
            [this](const QString& name, bool plane, bool checked) {
                ControlConstraintBatch switches;
                (plane ? switches.targetHorizontal : switches.targetVertical) = checked;
                switchPoint(name, switches);
            });
    connect(requests, &GnssRequests::toggleControlColumn, this, &Self::toggleColumn);
    connect(&m_context.jobs, &GnssJobController::finished, this, &Self::applyPendingConstraints);
}

void GnssControlPointController::addFromStation(const QString& name)
{
    if (m_state.isLocked())
        return;
    const QString station = name; // the refresh may delete what `name` refers to
    if (m_state.finishEdit(m_controller.AddControlFromStation(ToUtf8StdString(station)))) {
        m_state.appendLog("已添加控制点：" + station);
        m_context.selection.selectItem(station, false);
    }
}

void GnssControlPointController::removeFromStation(const QString& name)
{
    if (m_state.isLocked())
        return;
    const QString station = name;
    if (m_state.finishEdit(m_controller.RemoveControlPoints({ToUtf8StdString(station)}))) {
        m_state.appendLog("已从控制点删除：" + station);
        m_context.selection.selectItem(station, false);
    }
}

void GnssControlPointController::removePoints(const QStringList& names)
{
    if (m_state.isLocked())
        return;
    const std::string error = m_controller.RemoveControlPoints(ToUtf8List(names));
    if (error.empty()) {
        m_state.appendLog(QString("已删除 %1 个控制点，相关成果待重算").arg(names.size()));
        m_context.selection.selectControlRows({});
    }
    m_state.finishEdit(error);
}

// The box that asks is still sending, so the refresh and any error wait for the event loop.
void GnssControlPointController::switchPoint(const QString& name,
                                             const ControlConstraintBatch& switches)
{
    std::string error;
    if (const ControlPoint* stored = m_state.findControl(name); stored && !m_state.isLocked()) {
        ControlPoint point = *stored;
        switches.ApplyTo(point);
        if (point != *stored)
            error = m_controller.SetControlPoint(
                std::size_t(stored - m_state.project().controls.data()), point);
    }
    QTimer::singleShot(0, this, [this, error] { m_state.finishEdit(error); });
}

void GnssControlPointController::toggleColumn(int column)
{
    const SwitchColumn* check = FindSwitch(column);
    if (m_state.isBusy() || !check)
        return;
    const auto value = ToggledValue(*check, m_state.project().controls);
    if (!value)
        return;

    // A second click takes the first back. The opposite value would not: it would clear a partly
    // checked column, and turn fixed points into weighted ones.
    std::optional<bool>& pending = m_state.pendingConstraints().*check->pending;
    pending = pending ? std::nullopt : value;
    if (ChangesConstraints(m_state.pendingConstraints()))
        m_spatial.stop();
    m_state.refresh(GnssStateController::KeepEditors);
    QTimer::singleShot(0, this, &GnssControlPointController::applyPendingConstraints);
}

void GnssControlPointController::applyPendingConstraints()
{
    ControlConstraintBatch& pending = m_state.pendingConstraints();
    if (pending.IsEmpty() || m_state.isBusy() ||
        (m_spatial.isRunning() && ChangesConstraints(pending)))
        return;
    m_state.finishEdit(m_controller.SetControlConstraints(std::exchange(pending, {})));
}

void GnssControlPointController::connectScreenings()
{
    using Self = GnssControlPointController;
    m_context.window.setProperty(SpatialBusy, false);
    m_context.window.setProperty(PlanarBusy, false);
    connect(&m_state, &GnssStateController::refreshFinished, this, [this] {
        m_suspended = false;
        scheduleScreenings();
    });
    connect(&m_state, &GnssStateController::projectReplaced, this, &Self::stopScreenings);
    connect(&m_state, &GnssStateController::stopBackgroundWork, this, &Self::stopScreenings);
    connect(&m_spatial, &ScreeningRunner::due, this, &Self::startSpatialScreening);
    connect(&m_planar, &ScreeningRunner::due, this, &Self::startPlanarScreening);
    connect(&m_spatial, &ScreeningRunner::runningChanged, this,
            [this](bool running) { onScreeningRunning(SpatialBusy, running); });
    connect(&m_planar, &ScreeningRunner::runningChanged, this,
            [this](bool running) { onScreeningRunning(PlanarBusy, running); });
}

// The controller keeps a failed screening too, so one is due exactly while none is stored.
void GnssControlPointController::scheduleScreenings()
{
    const bool mayRun = !m_suspended && !m_state.isLocked() && !m_state.project().controls.empty();
    const std::uint64_t inputs = m_controller.ObservationRevision();
    m_spatial.schedule(inputs, mayRun && m_controller.ScreeningResult().revision != inputs);
    const std::uint64_t revision = m_controller.Revision();
    m_planar.schedule(revision,
                      mayRun && m_controller.PlanarScreeningResult().revision != revision);
}

void GnssControlPointController::stopScreenings()
{
    m_suspended = true;
    m_spatial.stop();
    m_planar.stop();
}

void GnssControlPointController::startSpatialScreening()
{
    m_spatial.start(
        [project = m_state.project(), revision = m_controller.ObservationRevision(),
         quality = m_controller.ObservationQuality()](const JqShared::CancelCallback& cancel) {
            return GnssProjectController::ComputeScreening(project, revision, cancel, quality);
        },
        [this](ControlScreeningResult result) {
            if (m_controller.AcceptScreeningResult(std::move(result)))
                m_state.appendLog(ToQString(m_controller.ScreeningResult().message));
        });
}

void GnssControlPointController::startPlanarScreening()
{
    Project onPlane = m_state.project();
    onPlane.projection.configured = true;
    m_planar.start(
        [project = std::move(onPlane), revision = m_controller.Revision(),
         quality = m_controller.ObservationQuality()](const JqShared::CancelCallback& cancel) {
            return GnssProjectController::ComputePlanarScreening(project, revision, cancel,
                                                                 quality);
        },
        [this](ParameterConversionResult result) {
            m_controller.AcceptPlanarScreeningResult(std::move(result));
        });
}

void GnssControlPointController::onScreeningRunning(const char* property, bool running)
{
    m_context.window.setProperty(property, running);
    emit m_state.screeningChanged();
    if (!running) {
        applyPendingConstraints();
        scheduleScreenings();
    }
}

} // namespace DuVazuVa
