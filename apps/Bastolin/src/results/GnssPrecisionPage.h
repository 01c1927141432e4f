#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

namespace DuVazuVa {

/// "精度评定": the weakest point and side of the chosen result, and all the others.
class GnssPrecisionPage : public GnssPage {
public:
    explicit GnssPrecisionPage(GnssContext& context);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    TableContent m_weakest;
    TableContent m_all;
    std::pair<std::uint64_t, JqDomain::Gnss::AdjustmentMode> m_shown{};
};

} // namespace DuVazuVa
