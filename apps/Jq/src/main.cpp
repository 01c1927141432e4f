#include "app/SuiteApplication.h"
#include "hub/HubStart.h"
#include "hub/HubWindow.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    const auto options = Jq::readHubOptions(QApplication::arguments());
    if (options.backgroundUpdateCheck)
        return Jq::runBackgroundUpdateCheck(options);

    Jq::HubWindow window;
    if (options.launcherStartup)
        Jq::scheduleStartupUpdateCheck(options);
    return application.run(window);
}
