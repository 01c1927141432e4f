#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

namespace DuVazuVa {

class GnssControlResidualTabs;

/// "控制点": the control points with their four switches, above the screenings' residuals. It
/// changes nothing itself: switches and menu send requests.
class GnssControlPage : public GnssPage {
public:
    explicit GnssControlPage(GnssContext& context);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin origin) override;

private:
    void connectTable();
    void showSwitches();
    void onSwitched(const QTableWidgetItem* cell);
    void showMenu(const QPoint& at);

    GnssDataTable* m_table;
    TableContent m_content;
    GnssControlResidualTabs* m_residuals;
};

} // namespace DuVazuVa
