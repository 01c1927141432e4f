#pragma once

#include "window/GnssContext.h"

#include <QPointer>

namespace DuVazuVa {

class GnssDronePhotoDialog;

/// The commands for drone flights and their photos. A run first has missing trajectories
/// processed. It works on a copy, so the old photos stay unless it ends well.
class GnssDroneController : public QObject {
    Q_OBJECT
public:
    explicit GnssDroneController(GnssContext& context);

private:
    struct Outcome;

    void manageFlights();
    void startCalculation(bool afterProcessing);
    void onTrajectoriesProcessed(bool allSolved);
    void calculatePhotos();
    void finishCalculation(const Outcome& outcome, std::uint64_t revision);
    /// In the dialog. The window's log has the same before anything is solved, and at the end.
    void warnOfRoughBases();
    void showPhotos();
    /// Asks when a flight has no photo positions yet.
    bool mayLeaveOutFlights();
    void exportPhotos();

    GnssContext& m_context;
    GnssStateController& m_state;
    QPointer<GnssDronePhotoDialog> m_dialog; // lives at least until its run has ended
};

} // namespace DuVazuVa
