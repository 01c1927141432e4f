#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;

namespace DuVazuVa {

class GnssCalculationController;
class GnssExportController;

/// "前后对比": two results, or a result and the control points, point by point.
class GnssComparisonPage : public GnssPage {
public:
    GnssComparisonPage(GnssContext& context, GnssCalculationController& calculations,
                       GnssExportController& exports);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    void showComparison(int index);
    void showColumns(bool planar, bool againstControls);
    void showCoordinateColumns();

    QComboBox* m_choice;
    QPushButton* m_calculate;
    QCheckBox* m_bothSides;
    QPushButton* m_export;
    QLabel* m_note;
    GnssDataTable* m_table;
    TableContent m_content;
    std::pair<std::uint64_t, int> m_shown{};
};

} // namespace DuVazuVa
