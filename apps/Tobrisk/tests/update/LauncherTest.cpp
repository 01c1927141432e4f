#include "update/Launcher.h"
#include "TestFiles.h"

#include <QDir>
#include <QProcess>
#include <QSettings>
#include <gmock/gmock.h>

using namespace JqTest;
using testing::ElementsAre;
using testing::HasSubstr;

namespace Tobrisk {
namespace {

/// Every program but Cendrilo is installed.
struct RecordingShell final : ILauncherShell {
    QStringList events;
    QString choice;
    QString suite = "/suite/";

    bool startProgramProcess(const QString& path, const QStringList& arguments) override
    {
        if (path.contains("Cendrilo") || !path.startsWith(suite))
            return false;
        events << (QStringList(path.mid(suite.size())) + arguments).join(' ');
        return true;
    }

    bool showBox(BoxKind, const QString&, const QString& text) override
    {
        events << text;
        return true;
    }

    std::optional<QStringList> showMenu(const QList<MenuItem>& items) override
    {
        events << "menu";
        const auto item = std::ranges::find(items, choice, &MenuItem::caption);
        return item->arguments;
    }
};

TEST(Launcher, FollowsCommandLineAndMenuAndRemembersTheLastProgram)
{
    QSettings("RoVuziz", "Launcher").setValue("LastProgram", "Withdrawn");
    const QString check = "Jq/Jq.exe --background-update-check --restart-target ";
    const struct {
        QStringList arguments;
        int code;
        QStringList events;
        QString choice;
    } steps[] = {
        {{"--launch-last"}, 0, {"Jq/Jq.exe --launcher-startup --restart-target Jq/Jq.exe"}},
        {{"--launch-last", "--launch", "Terrolan"},
         0,
         {"DeVoz/Terrolan.exe", check + "DeVoz/Terrolan.exe"}},
        {{"--launch", "Cendrilo"}, 2, {"未找到或无法启动：\n/suite/Jq/Cendrilo.exe"}},
        {{"--launch", "jq"}, 5, {"指定的软件不存在。"}},
        {{"--check-updates"}, 0, {check + "DeVoz/Terrolan.exe --manual-update-check"}},
        {{"--launch"}, 0, {"menu"}},
        {{}, 0, {"menu", "Jq/Bastolin.exe"}, "VeZevo数据处理"},
        {{}, 0, {"menu", "Jq/Bastolin.exe"}, "启动上次使用的软件"},
        {{}, 0, {"menu", check + "Jq/Bastolin.exe --manual-update-check"}, "检查更新"},
    };
    for (const auto& step : steps) {
        RecordingShell shell;
        shell.choice = step.choice;
        EXPECT_EQ(Launcher("/suite/Tobrisk.exe", shell).run(step.arguments), step.code);
        EXPECT_EQ(shell.events, step.events);
    }
}

TEST(Launcher, SaysWhatIsMissing)
{
    RecordingShell shell;
    EXPECT_EQ(Launcher("/alone/Tobrisk.exe", shell).run({"--check-updates"}), 4);
    EXPECT_EQ(Launcher("", shell).run({"--properties"}), 7);
    EXPECT_THAT(shell.events, ElementsAre("未找到 Jq 公共更新检查程序。", "无法读取启动器位置。"));
}

class DesktopFolder : public testing::Test {
protected:
    DesktopFolder() { QDir::home().mkdir("Desktop"); }
    int run(const QString& option) { return Launcher(launcher, shell).run({option}); }

    TempFolder folder;
    const QString launcher = folder.write("测绘 100% $x \"y\"/Tobrisk.exe", "");
    const QString inMenu = QDir::homePath() + "/.local/share/applications/RoVuziz.Launcher.desktop";
    const QString onDesktop = QDir::homePath() + "/Desktop/RoVuziz.Launcher.desktop";
    RecordingShell shell;
};

TEST_F(DesktopFolder, IsAValidEntryThatCanBeRemoved)
{
    ASSERT_EQ(run("--create-desktop-shortcut"), 0);
    EXPECT_EQ(QProcess::execute("desktop-file-validate", {inMenu, onDesktop}), 0);
    EXPECT_TRUE(QFileInfo(onDesktop).isExecutable());
    const QByteArray entry = ReadBytes(inMenu);
    EXPECT_EQ(entry.count("[Desktop Action "), 12);
    EXPECT_THAT(entry.toStdString(),
                HasSubstr(R"(/测绘 100%% \\$x \\"y\\"/Tobrisk.exe" --launch Bastolin)"));

    EXPECT_EQ(run("--remove-desktop-shortcut"), 0);
    EXPECT_FALSE(QFile::exists(inMenu) || QFile::exists(onDesktop));
    EXPECT_EQ(run("--remove-desktop-shortcut"), 0);
}

TEST_F(DesktopFolder, FollowsTheSuiteToItsNewFolder)
{
    shell.suite = QFileInfo(launcher).path() + '/';
    ASSERT_EQ(run("--create-desktop-shortcut"), 0);
    const QByteArray entry = ReadBytes(inMenu);
    const QString copy = folder.write("copy/Tobrisk.exe", "");
    shell.suite = folder.path("copy/");
    ASSERT_EQ(Launcher(copy, shell).run({"--launch", "Jq"}), 0);
    EXPECT_EQ(ReadBytes(inMenu), entry) << "a second suite leaves the first one's entry alone";

    QFile::remove(launcher);
    ASSERT_EQ(Launcher(copy, shell).run({"--launch", "Jq"}), 0);
    EXPECT_THAT(ReadBytes(onDesktop).toStdString(), HasSubstr("/copy/Tobrisk.exe\" --launch-last"));
    run("--remove-desktop-shortcut");
}

TEST_F(DesktopFolder, FailureHalfWayLeavesNothing)
{
    QDir().mkpath(onDesktop);
    EXPECT_EQ(run("--create-desktop-shortcut"), 3);
    EXPECT_FALSE(QFile::exists(inMenu));
    QDir().rmdir(onDesktop);
}

} // namespace
} // namespace Tobrisk
