#include "workbench/WorkbenchStart.h"

#include "GdalSetup.h"
#include "app/Log.h"
#include "app/ProgramFolders.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>

namespace Terrolan {

void PrepareWorkbenchProcess()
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

} // namespace Terrolan
