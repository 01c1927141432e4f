#include "RunningProgram.h"
#include "update/LoopbackServer.h"
#include "worker/SurveyJob.h"

#include <QFileInfo>

using namespace JqTest;
using namespace testing;

namespace {

const struct MainWindowProgram {
    const char* path;
    const char* title;
} MainWindowPrograms[] = {
    {"DeVoz/Drusket.exe", "DOM 转换工具"},
    {"DeVoz/Lumivex.exe", "LAS 坐标转换工具"},
    {"DeVoz/Sarvelt.exe", "OSGB 转换工具"},
    {"DeVoz/Terrolan.exe", "Terrolan - 地理信息系统"},
    {"Jq/Bastolin.exe", "未命名控制网 — GNSS数据处理"},
    {"Jq/Jq.exe", "Jq 测绘"},
    {"Jq/Pelorin.exe", "坐标系统及转换工具"},
    {"Jq/Quillet.exe", "修改Rinex文件站点坐标及分发"},
};
constexpr char Launcher[] = "Tobrisk.exe";
constexpr char Updater[] = "Updater/Vantrel.exe";
constexpr char Worker[] = "Jq/Gorvath.exe";
constexpr char Unpacker[] = "DeVoz/LazUnpacker.exe";
constexpr char Solver[] = "Jq/libMostrane.so";

void PrintTo(const MainWindowProgram& program, std::ostream* stream)
{
    *stream << program.path;
}

/// The current build, installed once for all tests.
class Installation : public Environment {
public:
    static inline QDir root;
    static inline QStringList executables;

private:
    void SetUp() override
    {
        root.setPath(QDir(m_folder.emplace().path()).canonicalPath() + "/测绘 软件");
        const auto install =
            RunCommand("cmake", {"--install", ProgramPath(".."), "--prefix", root.path()});
        ASSERT_TRUE(install.succeeded) << install.output.toStdString();
        for (const QString& file : m_folder->files()) {
            if (const QFileInfo info(m_folder->path(file)); info.isExecutable())
                executables << root.relativeFilePath(info.canonicalFilePath());
        }
    }
    void TearDown() override { m_folder.reset(); }

    std::optional<TempFolder> m_folder;
};
[[maybe_unused]] const auto* const installation = AddGlobalTestEnvironment(new Installation);

QString Installed(const QString& path)
{
    return Installation::root.filePath(path);
}

TEST(InstalledSuite, HoldsTheProgramsThatAreStartedHereAndNoOthers)
{
    QStringList known{Launcher, Updater, Worker, Unpacker};
    for (const auto& program : MainWindowPrograms)
        known << program.path;
    QStringList programs = Installation::executables;
    programs.removeAll(Solver); // whether a library is marked executable depends on the system
    EXPECT_THAT(programs, UnorderedElementsAreArray(known));
}

TEST(InstalledSuite, NoProgramLoadsALibraryFromTheBuildTree)
{
    const std::string buildTree = QDir(ProgramPath("..")).canonicalPath().toStdString();
    for (const QString& program : Installation::executables) {
        const auto libraries = RunCommand("ldd", {Installed(program)}).output.toStdString();
        EXPECT_THAT(libraries, AllOf(HasSubstr("libc.so"), Not(HasSubstr("not found")),
                                     Not(HasSubstr(buildTree))))
            << program.toStdString();
        if (program == Worker) {
            EXPECT_THAT(libraries, HasSubstr("=> " + Installed(Solver).toStdString()));
        }
    }
}

using InstalledProgram = TestWithParam<MainWindowProgram>;

TEST_P(InstalledProgram, ShowsItsWindowAndEndsWhenThatIsClosed)
{
    const RunningProgram program(Installed(GetParam().path), {});
    RunningProgram::close(program.waitForWindow(GetParam().title));
    EXPECT_EQ(program.waitForExitCode(), 0);
}

INSTANTIATE_TEST_SUITE_P(, InstalledProgram, ValuesIn(MainWindowPrograms), [](const auto& each) {
    return QFileInfo(each.param.path).baseName().toStdString();
});

TEST(InstalledSuite, TheLauncherShowsItsMenuAndEndsOnEscape)
{
    const RunningProgram launcher(Installed(Launcher), {});
    launcher.waitForWindow("Tobrisk.exe");
    // A menu has no close button, and takes the keyboard only a moment after it is mapped.
    EXPECT_TRUE(waitUntil(
        [&] {
            return !RunCommand("xdotool", {"key", "Escape"}).succeeded || launcher.hasEnded();
        },
        Patience));
    EXPECT_EQ(launcher.waitForExitCode(), 0);
}

TEST(InstalledSuite, TheUpdaterOffersAReleaseAndEndsWhenTheOfferIsClosed)
{
    LoopbackServer server;
    const SampleRelease release{"2099.1.1.1", {{"Jq/Jq.exe", "newer"}}, server.url("files/")};
    server.files["manifest.json"] = release.manifest();
    const RunningProgram updater(
        Installed(Updater), {"--manifest-url", server.url("manifest.json"), "--allow-unsigned"});
    RunningProgram::close(updater.waitForWindow("发现新版本 — Jq 软件升级"));
    EXPECT_EQ(updater.waitForExitCode(), 0);
    EXPECT_EQ(server.requests, QStringList{"manifest.json"});
}

using InstalledWorker = SurveyJob;

TEST_F(InstalledWorker, SolvesABaseline)
{
    JqShared::SetProgramDirectory(Installed("Jq"));
    keepOnePair();
    importSurvey();
    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_LT(errorOf(result.solution), 0.01);
}

} // namespace
