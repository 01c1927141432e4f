#include "RibbonWindow.h"
#include "app/SuiteApplication.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    QxRibbon::RibbonWindow window;
    return application.run(window);
}
