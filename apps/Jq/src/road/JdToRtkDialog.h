#pragma once

#include "road/RoadToolDialog.h"

class QCheckBox;

namespace Jq {

/// A road's intersection points as the line-element book of a Hi-Target controller.
class JdToRtkDialog : public RoadToolDialog {
public:
    explicit JdToRtkDialog(QWidget* parent = nullptr);

private:
    void onRun() override;
    SaveTarget saveTarget() const override;

    RoVuzizUi::PathField* m_project;
    QCheckBox* m_wholeRoute;
    QDoubleSpinBox* m_start;
    QDoubleSpinBox* m_end;
};

} // namespace Jq
