#include "results/GnssReportPage.h"

#include "forms/Layouts.h"

namespace DuVazuVa {

using namespace RoVuzizUi;

GnssReportPage::GnssReportPage(GnssContext& context) : GnssPage(context), m_view(new GnssReportView)
{
    setLayout(Padded(Column({Grow(m_view)}), 0));
    // A report that couldn't be written is tried again when the user comes back to it.
    connect(&context.pages, &GnssPageHost::pageShown, this, [this] {
        if (!isCurrentPage() && !m_view->isWriting() && !m_view->hasReportFile())
            markStale();
    });
}

void GnssReportPage::refresh()
{
    const std::uint64_t version = state().dataVersion();
    if (version == m_writtenVersion && (m_view->isWriting() || m_view->hasReportFile()))
        return;
    m_writtenVersion = version;
    m_view->writeReport(
        [copy = std::make_shared<const JqWorkflow::GnssProjectController>(controller())](
            const auto& canceled) { return copy->ReportHtml(canceled); },
        state().projectPath());
}

} // namespace DuVazuVa
