#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

class QLabel;

namespace DuVazuVa {

/// "站点": the best coordinates known for every point. Its menu makes a point a control point.
class GnssStationPage : public GnssPage {
public:
    explicit GnssStationPage(GnssContext& context);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    void showMenu(const QPoint& at);

    GnssDataTable* m_table;
    TableContent m_content;
    QLabel* m_note;
    std::uint64_t m_shownVersion = 0;
};

} // namespace DuVazuVa
