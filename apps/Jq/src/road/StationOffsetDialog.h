#pragma once

#include "road/RoadToolDialog.h"

namespace Jq {

/// Adds a constant to every station of a file of cross sections.
class StationOffsetDialog : public RoadToolDialog {
public:
    explicit StationOffsetDialog(QWidget* parent = nullptr);

private:
    void onRun() override;
    SaveTarget saveTarget() const override;

    RoVuzizUi::PathField* m_file;
    QDoubleSpinBox* m_offset;
};

} // namespace Jq
