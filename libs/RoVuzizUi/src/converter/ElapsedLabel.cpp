#include "converter/ElapsedLabel.h"

namespace RoVuzizUi {

ElapsedLabel::ElapsedLabel(const QString& caption, Format format, QWidget* parent)
    : QLabel(caption + "--", parent), m_caption(caption), m_format(format)
{
    m_ticks.setTimerType(Qt::PreciseTimer); // a coarse tick may come early and repeat a second
    connect(&m_ticks, &QTimer::timeout, this, &ElapsedLabel::showTime);
}

void ElapsedLabel::start()
{
    m_clock.start();
    m_ticks.start(1000);
    showTime();
}

void ElapsedLabel::stop()
{
    if (m_ticks.isActive())
        showTime();
    m_ticks.stop();
}

QString ElapsedLabel::timeText(qint64 elapsedMs, Format format)
{
    const qint64 seconds = elapsedMs / 1000;
    if (format == MinutesSeconds)
        return QString::asprintf("%02lld:%02lld", seconds / 60, seconds % 60);
    return QString::asprintf("%02lld:%02lld:%02lld", seconds / 3600, seconds / 60 % 60,
                             seconds % 60);
}

void ElapsedLabel::showTime()
{
    setText(m_caption + timeText(m_clock.elapsed(), m_format));
}

} // namespace RoVuzizUi
