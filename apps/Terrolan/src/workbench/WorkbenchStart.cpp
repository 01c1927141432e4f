#include "workbench/WorkbenchStart.h"

#include "GdalSetup.h"
#include "app/Log.h"
#include "app/ProgramFolders.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>

#include <osgDB/Registry>

#include <malloc.h>

namespace Terrolan {

void PrepareWorkbenchProcess()
{
    // By default the allocator soon keeps blocks of up to 32 MB for later, in each thread. After a
    // walk through a large cloud that is gigabytes.
    mallopt(M_MMAP_THRESHOLD, 320 << 10);
    // A software renderer takes and frees a hundred megabytes in each frame, in blocks of up to
    // 280 KB. Returned to the system each time, they would double the time that a frame takes.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);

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

    // Search trees for oblique models. The pager reads their finer tiles with its own options.
    osgDB::Registry::instance()->setBuildKdTreesHint(osgDB::Options::BUILD_KDTREES);

    JqShared::Log::Initialize(JqShared::SystemDirectoryPath() + "/app.log");
}

} // namespace Terrolan
