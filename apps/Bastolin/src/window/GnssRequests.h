#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/TrajectoryRecords.h"

#include <QObject>
#include <QPoint>
#include <QStringList>

namespace DuVazuVa {

struct BaselineRunRequest {
    bool selectedOnly = false;
    bool fromResidualPage = false;
    QStringList onlyTaskIds = {};
    bool continueDronePhotos = false;
};

/// What one folder asks of another, or tells it, without knowing its classes. Anyone emits; the
/// folder named above a signal answers, at once. For what is a ribbon command, see
/// `GnssRibbon::trigger`.
class GnssRequests : public QObject {
    Q_OBJECT
signals:
    // baselines/
    void processBaselines(const DuVazuVa::BaselineRunRequest& request);
    /// The processing settings dialog; `forSelection` opens it with the selected tasks as scope.
    void configureTasks(const QString& currentTaskId, const QStringList& taskIds,
                        bool forSelection);
    /// The same dialog with this one task as scope.
    void configureTask(const QString& taskId);
    /// The baseline table's context menu, for the selection's `baselineIds`. `clickedId` (empty:
    /// no row) becomes the only one selected unless it is among them.
    void showBaselineMenu(const QString& clickedId, const QPoint& globalPosition);
    /// The network picture's context menu. Selects `baselineId` (empty: none was hit).
    void showNetworkMenu(const QString& baselineId, const QPoint& globalPosition);

    // editors/
    void addControlFromStation(const QString& name);
    void removeControlPoints(const QStringList& names);

    // results/
    void calculatePlanes(bool segment, bool onePointOneDirection);
    void exportOnePointOneDirection();
    /// Read by the open job, for the project that has just been taken over; a refresh follows.
    void trajectoriesOpened(const std::vector<JqDomain::Gnss::PpkTrajectory>& trajectories);

    // settings/
    void showParameterConversion(const JqDomain::Gnss::FreeNetworkConversionResult& result);
    void showAntennaLibrary();
    /// A run with `continueDronePhotos` has ended; the job slot is free again.
    void droneTrajectoriesProcessed(bool success);
};

} // namespace DuVazuVa
