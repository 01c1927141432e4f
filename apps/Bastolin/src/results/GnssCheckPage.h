#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

namespace DuVazuVa {

/// "重复基线", "同步环" or "异步环". These checks need no adjustment.
class GnssCheckPage : public GnssPage {
public:
    GnssCheckPage(GnssContext& context, JqDomain::Gnss::QualityCheckKind kind);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    JqDomain::Gnss::QualityCheckKind m_kind;
    TableContent m_content;
    JqWorkflow::SharedQuality m_shown;
};

} // namespace DuVazuVa
