#pragma once

#include "rinex/RinexRecords.h"

#include <QDialog>

#include <memory>

namespace Quillet {

/// Quillet's window: control points, the observation files that take their positions, and the
/// distribution of a base station's file to LiDAR flights.
class RinexModifyDialog : public QDialog {
public:
    explicit RinexModifyDialog(QWidget* parent = nullptr);
    ~RinexModifyDialog() override;

    /// Also by Esc and the closing box; asks before corrections are lost.
    void reject() override;

private:
    void buildUi();
    void connectSignals();
    void updateActionStates();
    void showObservationContextMenu(const QPoint& position);

    void browseControlPointFile();
    bool readControlPoints(const QString& path);
    bool followControlPointFile();
    bool confirmHeightPlace();
    void importObservationFolder();
    void importFolder(const QString& folder);
    void addObservationFiles();
    void addFiles(const QStringList& files);
    void chooseOutputDirectory();
    void loadObservationPaths(const std::vector<std::string>& paths);

    void modifySelectedObservations();
    void onModificationFinished(const JqDomain::PositionUpdateResult& result, int leftOut);
    bool mayDistribute(int line);
    void distributeCurrentObservation();
    void distribute(const JqDomain::BaseStationDistributionRequest& request);
    void onDistributionFinished(JqDomain::BaseStationDistributionRequest request,
                                const JqDomain::BaseStationDistributionResult& result);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Quillet
