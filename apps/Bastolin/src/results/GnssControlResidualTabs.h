#pragma once

#include "tables/TableContent.h"
#include "window/GnssContext.h"

#include <QTabWidget>

namespace DuVazuVa {

/// The lower half of the control page: parameters and residuals of the two screenings.
class GnssControlResidualTabs : public QTabWidget {
public:
    explicit GnssControlResidualTabs(GnssContext& context);

    void refresh();
    void showSelection();

private:
    GnssContext& m_context;
    TableContent m_spatialParameters;
    TableContent m_spatialResiduals;
    TableContent m_planarParameters;
    TableContent m_planarResiduals;
};

} // namespace DuVazuVa
