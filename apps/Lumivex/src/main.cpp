#include "GdalSetup.h"
#include "app/SuiteApplication.h"
#include "pointcloud/LasConverterDialog.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    JqGdal::ExportBundledDataDirectories();
    Lumivex::LasConverterDialog window;
    return application.run(window);
}
