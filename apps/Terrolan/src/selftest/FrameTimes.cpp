#include "selftest/FrameTimes.h"

#include "OrderStatistics.h"
#include "selftest/CloudChecks.h"

#include <QElapsedTimer>

namespace Terrolan {

FrameTimes TimeFrames(const SelfTestRun& run, ViewKind view,
                      const std::function<void(int step)>& move, const AfterFrame& afterFrame)
{
    std::vector<double> times;
    QElapsedTimer timer;
    for (int step = 0; step < TimedFrames; ++step) {
        timer.start();
        move(step);
        const QImage frame = run.capture(view);
        times.push_back(timer.nsecsElapsed() / 1e6);
        afterFrame(step, frame);
    }
    return {JqAlgorithm::NthSmallest(times, TimedFrames / 2), JqAlgorithm::Percentile95(times),
            std::ranges::max(times)};
}

FrameTimes TimeRotation(const SelfTestRun& run, const AfterFrame& afterFrame)
{
    const auto send = [&](QEvent::Type type, int step, Qt::MouseButton button,
                          Qt::MouseButtons held) {
        SendMouseEvent(run, ViewKind::Projected, type, QPointF(400 + 3 * step, 300 + 2 * step),
                       button, held);
    };
    send(QEvent::MouseButtonPress, 0, Qt::MiddleButton, Qt::MiddleButton);
    const FrameTimes times = TimeFrames(
        run, ViewKind::Projected,
        [&](int step) { send(QEvent::MouseMove, step, Qt::NoButton, Qt::MiddleButton); },
        afterFrame);
    send(QEvent::MouseButtonRelease, TimedFrames - 1, Qt::MiddleButton, Qt::NoButton);
    return times;
}

} // namespace Terrolan
