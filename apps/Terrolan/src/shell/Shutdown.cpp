#include "shell/Shutdown.h"

#include "jobs/BackgroundJob.h"
#include "shell/Messages.h"
#include "shell/ViewArea.h"

#include <set>

namespace Terrolan {

namespace {

const char* const JobNames[] = {"点云加载任务",     "DOM 显示金字塔任务", "点云剖面查询任务",
                                "点云合并任务",     "建筑物提取任务",     "倾斜模型加载任务",
                                "倾斜模型恢复任务", "KML 加载任务"};

} // namespace

void Shutdown::addStep(ShutdownStep place, std::function<void()> step)
{
    m_steps.emplace(place, std::move(step));
}

void Shutdown::addJob(ShutdownJob place, JqShared::BackgroundJob& job)
{
    m_jobs.emplace(place, &job);
}

void Shutdown::shutdownScene()
{
    if (std::exchange(m_shuttingDown, true))
        return;
    emit begun();
    log("正在关闭场景：开始。");
    m_views.stopTimers();
    m_messages.closeLoadDialogs();
    run(ShutdownStep::StopTimers);
    log("正在关闭场景：已停止界面定时器。");

    endJobs();
    run(ShutdownStep::LeaveTools);
    run(ShutdownStep::ClearLayers);
    log("正在关闭场景：已清理地球 OSGB 挂载节点。");
    stopViews();
    log("正在关闭场景：完成。");
}

void Shutdown::log(const QString& text)
{
    m_messages.appendLog(text);
}

void Shutdown::run(ShutdownStep place)
{
    for (const auto& [at, step] : m_steps)
        if (at == place)
            step();
}

void Shutdown::endJobs()
{
    // All are told before the first wait, so that they wind down side by side.
    std::set<const JqShared::BackgroundJob*> running;
    for (const auto& [place, job] : m_jobs) {
        if (job->isRunning())
            running.insert(job);
        job->abandon();
    }
    for (const auto& [place, job] : m_jobs) {
        if (running.contains(job))
            log(QString("正在关闭场景：等待%1结束。").arg(JobNames[int(place)]));
        job->waitForFinished();
        if (running.contains(job) && place == ShutdownJob::BuildingExtraction)
            log("正在关闭场景：建筑物提取任务已结束。");
    }
}

void Shutdown::stopViews()
{
    const auto stop = [this](ViewKind view) {
        if (ViewWindow* window = m_views.window(view))
            window->shutdown();
    };
    log("正在关闭场景：开始停止地球渲染窗口。");
    stop(ViewKind::Globe);
    log("正在关闭场景：地球渲染窗口已停止。");
    log("正在关闭场景：开始释放地球场景。");
    run(ShutdownStep::ReleaseGlobeScene);
    log("正在关闭场景：地球场景已释放。");
    log("正在关闭场景：隐藏地球窗口容器。");
    m_views.hideContainer(ViewKind::Globe);

    log("正在关闭场景：开始停止投影三维窗口。");
    stop(ViewKind::Projected);
    log("正在关闭场景：投影三维窗口已停止。");
    m_views.hideContainer(ViewKind::Projected);

    run(ShutdownStep::ReleasePointClouds);
    stop(ViewKind::Planar);
}

} // namespace Terrolan
