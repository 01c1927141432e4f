#pragma once

#include "road/RoadToolDialog.h"

class QComboBox;

namespace Jq {

/// Gives cross sections the stations of a ground line, or keeps only those that it names.
class StationMatchDialog : public RoadToolDialog {
public:
    enum Mode { Pairing, ThinByGroundLine };

    explicit StationMatchDialog(Mode mode, QWidget* parent = nullptr);

private:
    void onRun() override;
    SaveTarget saveTarget() const override;

    QComboBox* m_mode;
    RoVuzizUi::PathField* m_sections;
    RoVuzizUi::PathField* m_groundLine;
};

} // namespace Jq
