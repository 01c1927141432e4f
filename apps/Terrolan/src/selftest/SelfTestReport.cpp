#include "selftest/SelfTestReport.h"

#include "selftest/SelfTestRun.h"

#include <QFileInfo>

namespace Terrolan {

std::optional<QStringList> SelfTestSamples(const QStringList& arguments)
{
    const qsizetype option = arguments.indexOf("--pointcloud-layer-test");
    return option < 0 ? std::nullopt : std::optional(arguments.mid(option + 1));
}

void RemoveSelfTestReport()
{
    const QFileInfo report(SideFilePath());
    if (!report.isFile())
        return;
    // A link stays, for it may be /dev/stdout; the file behind it is emptied.
    if (report.isSymLink() || !QFile::remove(report.filePath()))
        QFile::resize(report.filePath(), 0);
}

int ReportSelfTest(bool passed, const QString& error)
{
    QFile report(SideFilePath());
    if (!report.fileName().isEmpty() && report.open(QIODevice::WriteOnly))
        report.write(passed ? "PASS\n" : error.toUtf8());
    return passed ? 0 : 1;
}

} // namespace Terrolan
