#pragma once

#include "results/GnssReportView.h"
#include "window/GnssPage.h"

namespace DuVazuVa {

/// The adjustment report of the current results.
class GnssReportPage : public GnssPage {
public:
    explicit GnssReportPage(GnssContext& context);

    GnssReportView& view() { return *m_view; }

protected:
    void refresh() override;

private:
    GnssReportView* m_view;
    std::uint64_t m_writtenVersion = 0;
};

} // namespace DuVazuVa
