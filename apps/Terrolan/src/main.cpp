#include "app/SuiteApplication.h"
#include "view/ViewWindow.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    Terrolan::ViewWindow window;
    window.show();
    return QApplication::exec();
}
