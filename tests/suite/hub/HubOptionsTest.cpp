#include "StandInProgram.h"

#include <QProcess>

using namespace JqTest;

namespace {

/// A copy of the hub in a tree of its own, so that it never meets the real updater.
class HubOptions : public testing::Test {
protected:
    HubOptions()
    {
        suite.write("Jq/.keep", "");
        EXPECT_TRUE(QFile::copy(ProgramPath("Jq/Jq.exe"), suite.path("Jq/Jq.exe")));
    }
    ~HubOptions() override
    {
        hub.kill();
        hub.waitForFinished();
    }

    void start(const QStringList& arguments) { hub.start(suite.path("Jq/Jq.exe"), arguments); }
    bool endsWell()
    {
        return hub.waitForFinished(-1) && hub.exitStatus() == QProcess::NormalExit &&
               hub.exitCode() == 0;
    }

    TempFolder suite;
    QProcess hub;
};

} // namespace

TEST_F(HubOptions, ABackgroundCheckRunsTheUpdaterAndEnds)
{
    const std::pair<QStringList, QStringList> cases[] = {
        {{"--background-update-check", "--restart-target", "DeVoz/Terrolan.exe", "--unknown"},
         {"--silent", "--startup-check", "--launch", "DeVoz/Terrolan.exe"}},
        {{"--manual-update-check", "--background-update-check", "--restart-target"},
         {"--launch", "Jq/Jq.exe"}},
    };
    const StandInProgram updater(suite.path("Updater/Vantrel.exe"));
    for (const auto& [options, expected] : cases) {
        start(options);
        ASSERT_TRUE(endsWell());
        ASSERT_TRUE(updater.wasCalled()) << "the hub must wait for the updater";
        EXPECT_EQ(updater.takeCall().arguments, expected);
    }
}

TEST_F(HubOptions, ABackgroundCheckWithoutAnUpdaterEndsQuietly)
{
    start({"--background-update-check"});
    EXPECT_TRUE(endsWell());
}

TEST_F(HubOptions, StartedByTheLauncherItChecksSilentlyAndStaysOpen)
{
    const StandInProgram updater(suite.path("Updater/Vantrel.exe"));
    start({"--launcher-startup", "--restart-target", "Jq/Jq.exe"});

    EXPECT_EQ(updater.takeCall().arguments,
              QStringList({"--silent", "--startup-check", "--launch", "Jq/Jq.exe"}));
    EXPECT_FALSE(hub.waitForFinished(200));
}
