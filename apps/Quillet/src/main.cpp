#include "app/SuiteApplication.h"
#include "rinex/RinexModifyDialog.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    Quillet::RinexModifyDialog window;
    return application.run(window);
}
