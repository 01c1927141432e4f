#pragma once

#include "gnss/ConversionRecords.h"

#include <QDialog>

namespace DuVazuVa {

class GnssStateController;

/// Whether the result still belongs to the project and its free network.
bool IsCurrentConversion(const GnssStateController& state,
                         const JqDomain::Gnss::FreeNetworkConversionResult& result);

/// The free network's points in the target system, with the fit that took them there. Changes
/// nothing, and exports only while the result is current.
class GnssParameterConversionDialog : public QDialog {
    Q_OBJECT
public:
    GnssParameterConversionDialog(GnssStateController& state,
                                  JqDomain::Gnss::FreeNetworkConversionResult result,
                                  QWidget* parent);

private:
    void exportResult();

    GnssStateController& m_state;
    JqDomain::Gnss::FreeNetworkConversionResult m_result;
};

} // namespace DuVazuVa
