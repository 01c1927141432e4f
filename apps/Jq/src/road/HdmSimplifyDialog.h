#pragma once

#include "road/RoadToolDialog.h"

class QComboBox;
class QSpinBox;

namespace Jq {

/// Thins a file of cross sections, or a project's ground line.
class HdmSimplifyDialog : public RoadToolDialog {
public:
    enum Mode { CrossSections, GroundLine };

    explicit HdmSimplifyDialog(Mode mode, QWidget* parent = nullptr);

private:
    void onRun() override;
    SaveTarget saveTarget() const override;
    void showMode();

    QComboBox* m_mode;
    RoVuzizUi::PathField* m_file;
    QDoubleSpinBox* m_threshold;
    QSpinBox* m_spacing;
};

} // namespace Jq
