#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/TrajectoryRecords.h"
#include "tables/TableRecords.h"

#include <QObject>
#include <QPoint>
#include <QStringList>

#include <functional>

namespace DuVazuVa {

struct BaselineRunRequest {
    bool selectedOnly = false;
    bool fromResidualPage = false;
    QStringList onlyTaskIds = {}; // empty: all that may be processed
    /// Called at the end, with the job slot free again, if the run has begun.
    std::function<void(bool allSolved)> finished = {};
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
    /// The two entries of the station table's menu.
    void addControlFromStation(const QString& name);
    void removeControlFromStation(const QString& name);
    /// The entry of the control table's menu.
    void removeControlPoints(const QStringList& names);
    /// A check box of the control table. The answer must refresh, at once or later, even if it
    /// refuses: that puts the box back.
    void setControlConstraint(const QString& name, bool horizontal, bool checked);
    void setControlTargetUse(const QString& name, bool plane, bool checked);
    /// A click on the control table's header in column 1, 2, 6 or 7.
    void toggleControlColumn(int column);

    // results/
    void controlPointsImported(const JqDomain::TableNotes& notes);
    /// The network picture, with what is selected in view.
    void showSelectionInNetwork();
    void calculatePlanes(bool segment, bool onePointOneDirection);
    void exportOnePointOneDirection();
    /// Read by the open job, for the project that has just been taken over; a refresh follows.
    void trajectoriesOpened(const std::vector<JqDomain::Gnss::PpkTrajectory>& trajectories);

    // settings/
    void projectOpened();
    void showParameterConversion(const JqDomain::Gnss::FreeNetworkConversionResult& result);
    void showAntennaLibrary();
};

} // namespace DuVazuVa
