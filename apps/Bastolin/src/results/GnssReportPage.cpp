#include "results/GnssReportPage.h"

#include "forms/Layouts.h"

namespace DuVazuVa {

using namespace RoVuzizUi;

GnssReportPage::GnssReportPage(GnssContext& context) : GnssPage(context), m_view(new GnssReportView)
{
    setLayout(Padded(Column({Grow(m_view)}), 0));
    // A report that couldn't be written is tried again when the user comes back to it.
    connect(&context.pages, &GnssPageHost::pageShown, this, [this] {
        if (!isCurrentPage() && !m_view->hasReportFile())
            markStale();
    });
}

void GnssReportPage::refresh()
{
    const std::uint64_t version = state().dataVersion();
    if (version == m_writtenVersion && m_view->hasReportFile())
        return;
    if (m_view->WriteReportFiles(controller().ReportHtml(), state().projectPath()))
        m_writtenVersion = version;
}

} // namespace DuVazuVa
