#include "app/SuiteApplication.h"
#include "hub/HubStart.h"
#include "hub/HubWindow.h"

int main(int argc, char** argv)
{
    RoVuzizUi::SuiteApplication application(argc, argv);
    const auto options = Jq::ReadHubOptions(QApplication::arguments());
    if (options.backgroundUpdateCheck)
        return Jq::RunBackgroundUpdateCheck(options);

    Jq::HubWindow window;
    if (options.launcherStartup)
        Jq::ScheduleStartupUpdateCheck(options);
    return application.run(window);
}
