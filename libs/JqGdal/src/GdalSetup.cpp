#include "GdalSetup.h"

#include "app/ProgramFolders.h"

#include <QDir>
#include <QFileInfo>

#include <cpl_conv.h>
#include <gdal.h>
#include <ogr_srs_api.h>

#include <mutex>

namespace JqGdal {
namespace {

void ConfigureGdalDataPaths()
{
    const QDir program(JqShared::ProgramDirectory());
    const QDir thirdParty(JqShared::SuiteRootFilePath("third_party/GDAL/share"));

    const QByteArray proj = QFile::encodeName(JqShared::FindFirstExistingDirectory(
        {qEnvironmentVariable("PROJ_DATA"), qEnvironmentVariable("PROJ_LIB"),
         program.filePath("proj"), program.filePath("share/proj"),
         program.filePath("../share/proj"), thirdParty.filePath("proj")}));
    if (!proj.isEmpty()) {
        CPLSetConfigOption("PROJ_DATA", proj.constData());
        CPLSetConfigOption("PROJ_LIB", proj.constData());
        // PROJ itself does not read GDAL's options.
        const char* const paths[] = {proj.constData(), nullptr};
        OSRSetPROJSearchPaths(paths);
    }

    const QByteArray gdal = QFile::encodeName(JqShared::FindFirstExistingDirectory(
        {qEnvironmentVariable("GDAL_DATA"), program.filePath("gdal"), program.filePath("gdal-data"),
         program.filePath("share/gdal"), program.filePath("../share/gdal"),
         thirdParty.filePath("gdal")}));
    if (!gdal.isEmpty())
        CPLSetConfigOption("GDAL_DATA", gdal.constData());

    CPLSetConfigOption("GDAL_FILENAME_IS_UTF8", "YES");
}

} // namespace

void InitializeGdalOnce()
{
    static std::once_flag once;
    std::call_once(once, [] {
        ConfigureGdalDataPaths();
        GDALAllRegister();
    });
}

void EnsureGdalReady()
{
    static std::once_flag once;
    std::call_once(once, [] {
        if (qEnvironmentVariableIsEmpty("GTIFF_SRS_SOURCE"))
            CPLSetConfigOption("GTIFF_SRS_SOURCE", "GEOKEYS");
        InitializeGdalOnce();
    });
}

void ExportBundledDataDirectories()
{
    const QDir program(JqShared::ProgramDirectory());
    if (QFileInfo(program.filePath("proj/proj.db")).isFile()) {
        for (const char* name : {"PROJ_DATA", "PROJ_LIB"})
            qputenv(name, QFile::encodeName(program.filePath("proj")));
    }
    if (QFileInfo(program.filePath("gdal-data")).isDir())
        qputenv("GDAL_DATA", QFile::encodeName(program.filePath("gdal-data")));
}

} // namespace JqGdal
