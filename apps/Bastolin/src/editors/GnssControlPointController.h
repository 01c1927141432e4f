#pragma once

#include "editors/ScreeningRunner.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

/// Answers the requests that add, remove and switch control points, and keeps the spatial and the
/// planar screening of them up to date. The window's properties "gnssScreeningBusy" and
/// "gnssPlanarScreeningBusy" say whether one is running.
class GnssControlPointController : public QObject {
    Q_OBJECT
public:
    explicit GnssControlPointController(GnssContext& context);

private:
    void connectEdits();
    void addFromStation(const QString& name);
    void removeFromStation(const QString& name);
    void removePoints(const QStringList& names);
    void switchPoint(const QString& name, const JqWorkflow::ControlConstraintBatch& switches);
    void toggleColumn(int column);
    void applyPendingConstraints();

    void connectScreenings();
    void scheduleScreenings();
    void stopScreenings();
    void startSpatialScreening();
    void startPlanarScreening();
    void onScreeningRunning(const char* property, bool running);

    GnssContext& m_context;
    GnssStateController& m_state;
    JqWorkflow::GnssProjectController& m_controller;
    bool m_suspended = false; // until the next refresh
    ScreeningRunner m_spatial;
    ScreeningRunner m_planar;
};

} // namespace DuVazuVa
