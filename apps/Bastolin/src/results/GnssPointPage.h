#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

class QButtonGroup;
class QLabel;

namespace DuVazuVa {

/// "点位成果": the adjusted points of the free, the constrained or the two-dimensional result.
class GnssPointPage : public GnssPage {
public:
    explicit GnssPointPage(GnssContext& context);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    QWidget* makeModeButton(PointMode mode, const QString& text, const QString& icon);
    void showTitle(const JqDomain::Gnss::AdjustmentResult* result);
    void showHeaders(const JqDomain::GaussProjectionSettings& system);

    QButtonGroup* m_modes;
    QLabel* m_title;
    GnssDataTable* m_table;
    TableContent m_content;
    std::pair<std::uint64_t, PointMode> m_shown{};
};

} // namespace DuVazuVa
