#pragma once

#include "road/RoadToolDialog.h"

class QCheckBox;

namespace Jq {

class StationTableModel;

/// Coordinates, design height and azimuth of every station of a road.
class StationCalcDialog : public RoadToolDialog {
public:
    explicit StationCalcDialog(QWidget* parent = nullptr);

private:
    void onRun() override;
    void forgetResult() override;
    SaveTarget saveTarget() const override;

    RoVuzizUi::PathField* m_project;
    QDoubleSpinBox* m_interval;
    QCheckBox* m_heights;
    StationTableModel* m_stations;
};

} // namespace Jq
