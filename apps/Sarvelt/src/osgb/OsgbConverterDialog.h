#pragma once

#include "osgb/OsgbPage.h"

namespace RoVuzizUi {
class PathField;
class T47Fields;
} // namespace RoVuzizUi

namespace Sarvelt {

/// The page that carries a model through a T47 set. It remembers its three paths.
class OsgbConverterDialog : public OsgbPage {
public:
    OsgbConverterDialog();

private:
    void startConversion() override;
    void appendLog(const QString& line) override;
    void appendError(const QString& line) override;
    void updateActionStates();
    void suggestOutputDirectory();
    void scanInputDirectory();

    RoVuzizUi::PathField* m_input;
    RoVuzizUi::PathField* m_output;
    RoVuzizUi::T47Fields* m_t47;
    QPushButton* m_scan;
};

} // namespace Sarvelt
