#include "GdalSetup.h"
#include "app/SuiteApplication.h"
#include "raster/BackgroundConversion.h"
#include "raster/DomToolDialog.h"

int main(int argc, char** argv)
{
    // Decided first, because an application with windows needs a display.
    if (std::count(argv + 1, argv + argc, std::string_view("--convert-jqf")) > 0) {
        const QCoreApplication application(argc, argv);
        JqGdal::ExportBundledDataDirectories();
        return Drusket::RunBackgroundJqfConversion(QCoreApplication::arguments());
    }

    RoVuzizUi::SuiteApplication application(argc, argv);
    JqGdal::ExportBundledDataDirectories();
    Drusket::DomToolDialog window;
    window.applyOptions(QApplication::arguments());
    return application.run(window);
}
