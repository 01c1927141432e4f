#pragma once

#include "osgb/OsgbPage.h"

class QComboBox;
class QDoubleSpinBox;

namespace RoVuzizUi {
class ElapsedLabel;
class PathField;
} // namespace RoVuzizUi

namespace Sarvelt {

/// The page that makes an orthophoto, a surface model and a point cloud from a model. Its log also
/// goes to the log file.
class OsgbToDomDsmDialog : public OsgbPage {
public:
    OsgbToDomDsmDialog();

private:
    void startConversion() override;
    void appendLog(const QString& line) override;
    void appendError(const QString& line) override;
    void updateOptionStates();
    void logPlan(const JqDomain::DomDsmExportRequest& request);
    void onConversionFinished(const JqDomain::DomDsmExportResult& result);

    RoVuzizUi::PathField* m_input;
    RoVuzizUi::PathField* m_output;
    QDoubleSpinBox* m_resolution;
    QComboBox* m_kind;
    QComboBox* m_pointMode;
    QDoubleSpinBox* m_spacing;
    RoVuzizUi::ElapsedLabel* m_elapsed;
};

} // namespace Sarvelt
