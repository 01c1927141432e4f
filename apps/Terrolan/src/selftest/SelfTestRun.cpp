#include "selftest/SelfTestRun.h"

#include "shell/WorkbenchContext.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QMainWindow>
#include <QScreen>
#include <QThread>

namespace Terrolan {

void SelfTestRun::requireSample() const
{
    Require(!samples.isEmpty(), "此自检需要一个样本文件");
}

QString SelfTestRun::firstSample() const
{
    requireSample();
    return samples.first();
}

void SelfTestRun::show(ViewKind view) const
{
    QMainWindow& frame = context.window;
    frame.showMaximized();
    context.views.setCurrentView(view);
    // Without a window manager the window keeps its size, and the scenario runs in that.
    ProcessEventsUntil(
        [&] { return frame.frameGeometry().width() >= frame.screen()->availableSize().width(); },
        10'000);
    Require(ProcessEventsUntil([&] { return context.views.window(view)->isExposed(); }, 60'000),
            "视图未能显示，自检需要图形环境");
    ProcessEventsFor(100);
}

QImage SelfTestRun::capture(ViewKind view) const
{
    return context.views.window(view)->captureImage();
}

void ProcessEventsFor(int milliseconds, const std::function<void()>& afterPass)
{
    const QDeadlineTimer end(milliseconds, Qt::PreciseTimer);
    ProcessEventsUntil(
        [&] {
            if (afterPass)
                afterPass();
            return end.hasExpired();
        },
        milliseconds);
}

bool ProcessEventsUntil(const std::function<bool()>& done, int limitMs)
{
    constexpr qint64 MostMsOfAPass = 10;
    QElapsedTimer pass;
    pass.start();
    for (qint64 left = limitMs;; left -= std::min(pass.restart(), MostMsOfAPass)) {
        QCoreApplication::processEvents();
        if (done())
            return true;
        if (left <= 0)
            return false;
        QThread::msleep(2);
    }
}

QString SideFilePath(const QString& suffix)
{
    return qEnvironmentVariable("TERROLAN_TEST_REPORT") + suffix;
}

MetricsFile::MetricsFile(const QString& suffix) : m_file(SideFilePath(suffix))
{
    m_file.open(QIODevice::WriteOnly);
}

void MetricsFile::write(const QString& line)
{
    if (!isOpen())
        return;
    m_file.write(line.toUtf8() + '\n');
    m_file.flush();
}

} // namespace Terrolan
