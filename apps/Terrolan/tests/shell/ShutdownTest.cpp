#include "jobs/BackgroundJob.h"
#include "shell/ShellTest.h"

#include <QSignalSpy>
#include <QThread>

using namespace Terrolan;
using namespace JqTest;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

TEST_F(ShellTest, NoViewIsReleasedWhileAJobRuns)
{
    std::atomic<bool> ended = false;
    JqShared::BackgroundJob merge;
    JqShared::BackgroundJob idle;
    merge.start(
        [&](const JqShared::JobControl& control) {
            while (!control.canceled())
                QThread::msleep(1);
            QThread::msleep(100);
            ended = true;
        },
        [] { ADD_FAILURE() << "a completion ran during the shutdown"; });

    Shutdown& shutdown = context().shutdown;
    shutdown.addJob(ShutdownJob::Merge, merge);
    shutdown.addJob(ShutdownJob::CloudLoad, idle);
    std::vector<bool> seen;
    for (const auto step : {ShutdownStep::ReleaseGlobeScene, ShutdownStep::LeaveTools})
        shutdown.addStep(step, [&] {
            EXPECT_TRUE(ended);
            seen.push_back(context().views.window(ViewKind::Globe)->isShutDown());
        });
    shutdown.shutdownScene();
    shutdown.shutdownScene();

    EXPECT_THAT(seen, testing::ElementsAre(false, true));
    EXPECT_THAT(log(), ContainsRegex("等待点云合并任务结束。.*正在关闭场景：完成。$"));
    EXPECT_THAT(log(), Not(HasSubstr("点云加载任务")));
}

TEST_F(WorkbenchTest, EachViewDrawsAndQuittingLogsOnce)
{
    for (const ViewKind view : AllViews) {
        context().views.setCurrentView(view);
        EXPECT_FALSE(capture(view).isNull());
    }
    const QSignalSpy closed(window.get(), &MainWindow::closed);
    run(Command::Quit);
    EXPECT_EQ(closed.count(), 1);
    window.reset();

    EXPECT_FALSE(QFile::exists(home.path("data/layer_state.json"))) << "nothing was changed";
    const QByteArray lines = home.read("data/runtime.log");
    EXPECT_THAT(lines.toStdString(), HasSubstr("imagery_sources.json（4 个）\r\n"));
    EXPECT_EQ(lines.count("正在关闭场景：完成。"), 1);
}

TEST_F(WorkbenchTest, BecomesOpaqueWithItsFirstFrame)
{
    MainWindow second;
    const QSignalSpy frames(second.context().views.window(ViewKind::Planar),
                            &QOpenGLWindow::frameSwapped);
    second.showWhenFirstFrameReady();
    EXPECT_EQ(second.windowOpacity(), 0);
    ASSERT_TRUE(waitUntil([&] { return !frames.isEmpty(); }));
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(second.windowOpacity(), 1);
}
