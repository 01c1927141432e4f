#include "workbench/WorkbenchStart.h"

#include "GdalSetup.h"
#include "app/Log.h"
#include "app/ProgramFolders.h"
#include "selftest/SelfTestRun.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace Terrolan {

void prepareWorkbenchProcess()
{
    QCoreApplication::setApplicationName("Terrolan");
    QCoreApplication::setOrganizationName("DeDud");
    QCoreApplication::setOrganizationDomain("dedud.example");

    JqGdal::ExportBundledDataDirectories();
    const QString home = JqShared::ProgramDirectory();
    const QString plugins = home + "/osgPlugins-3.6.5";
    qputenv("OSG_PLUGIN_PATH", QFile::encodeName(plugins));
    QStringList path = {home, plugins, qEnvironmentVariable("PATH")};
    path.removeAll(QString()); // an empty entry would stand for the working folder
    qputenv("PATH", QFile::encodeName(path.join(QDir::listSeparator())));

    JqShared::Log::Initialize(JqShared::SystemDirectoryPath() + "/app.log");
}

std::optional<QStringList> selfTestSamples(const QStringList& arguments)
{
    const qsizetype option = arguments.indexOf("--pointcloud-layer-test");
    return option < 0 ? std::nullopt : std::optional(arguments.mid(option + 1));
}

void removeSelfTestReport()
{
    const QFileInfo report(sideFilePath());
    if (!report.isFile())
        return;
    // A link stays, for it may be /dev/stdout; the file behind it is emptied.
    if (report.isSymLink() || !QFile::remove(report.filePath()))
        QFile::resize(report.filePath(), 0);
}

int reportSelfTest(bool passed, const QString& error)
{
    QFile report(sideFilePath());
    if (!report.fileName().isEmpty() && report.open(QIODevice::WriteOnly))
        report.write(passed ? "PASS\n" : error.toUtf8());
    return passed ? 0 : 1;
}

} // namespace Terrolan
