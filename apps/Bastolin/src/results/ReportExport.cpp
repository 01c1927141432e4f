// A file of its own, so that only its users link the report's code.
#include "results/GnssExportController.h"

#include <QDesktopServices>
#include <QUrl>

namespace DuVazuVa {

void GnssExportController::exportReport()
{
    const QString path =
        saveFile("导出平差报告", "平差报告.html", "平差报告 (*.html)",
                 [this](const auto& file) { return m_state.controller().ExportReport(file); });
    if (path.isEmpty())
        return;
    m_state.appendLog("平差报告已导出：" + path);
    QDesktopServices::openUrl(QUrl::fromLocalFile(path));
}

} // namespace DuVazuVa
