#pragma once

#include "window/GnssPage.h"

class QTextBrowser;

namespace DuVazuVa {

/// "质量汇总": how many checks have passed, and the figures of the chosen adjustment.
class GnssQualitySummaryPage : public GnssPage {
public:
    explicit GnssQualitySummaryPage(GnssContext& context);

protected:
    void refresh() override;

private:
    QTextBrowser* m_browser;
    QString m_html;
};

} // namespace DuVazuVa
