#include "GdalSetup.h"
#include "app/Log.h"
#include "app/ProgramFolders.h"
#include "app/SuiteApplication.h"
#include "osgb/OsgbToolDialog.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    JqGdal::ExportBundledDataDirectories();
    JqShared::Log::Initialize(JqShared::SystemDirectoryPath() + "/app.log");
    Sarvelt::OsgbToolDialog window;
    if (QApplication::arguments().contains("--page=export"))
        window.showExportPage();
    return application.run(window);
}
