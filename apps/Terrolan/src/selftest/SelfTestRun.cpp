#include "selftest/SelfTestRun.h"

#include "shell/WorkbenchContext.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QMainWindow>
#include <QScreen>
#include <QThread>

namespace Terrolan {

QString SelfTestRun::firstSample() const
{
    Require(!samples.isEmpty(), "此自检需要一个样本文件");
    return samples.first();
}

void SelfTestRun::show(ViewKind view) const
{
    QMainWindow& frame = context.window;
    frame.showMaximized();
    context.views.setCurrentView(view);
    // Without a window manager the window keeps its size, and the scenario runs in that.
    processEventsUntil(
        [&] { return frame.frameGeometry().width() >= frame.screen()->availableSize().width(); },
        10'000);
    Require(processEventsUntil([&] { return context.views.window(view)->isExposed(); }, 60'000),
            "视图未能显示，自检需要图形环境");
    processEventsFor(100);
}

QImage SelfTestRun::capture(ViewKind view) const
{
    return context.views.window(view)->captureImage();
}

void processEventsFor(int milliseconds)
{
    processEventsUntil([] { return false; }, milliseconds);
}

bool processEventsUntil(const std::function<bool()>& done, int limitMs)
{
    QElapsedTimer timer;
    timer.start();
    for (;;) {
        QCoreApplication::processEvents();
        if (done())
            return true;
        if (timer.elapsed() >= limitMs)
            return false;
        QThread::msleep(2);
    }
}

QString normalisedSamplePath(const QString& path)
{
    return QDir::fromNativeSeparators(path.trimmed());
}

QString sideFilePath(const QString& suffix)
{
    return qEnvironmentVariable("TERROLAN_TEST_REPORT") + suffix;
}

MetricsFile::MetricsFile(const QString& suffix) : m_file(sideFilePath(suffix))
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
