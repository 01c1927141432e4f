#include "app/SuiteApplication.h"
#include "coordinates/MainWindow.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    Pelorin::MainWindow window;
    window.applyThemeOption(QApplication::arguments());
    return application.run(window);
}
