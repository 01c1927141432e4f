#pragma once

#include <QElapsedTimer>
#include <QLabel>
#include <QTimer>

namespace RoVuzizUi {

/// A caption and the time that a run has taken, "--" before the first.
class ElapsedLabel : public QLabel {
public:
    /// The first field is not limited to two digits.
    enum Format { HoursMinutesSeconds, MinutesSeconds };

    ElapsedLabel(const QString& caption, Format format, QWidget* parent = nullptr);

    /// From zero, once a second.
    void start();
    /// Keeps the time up to now.
    void stop();

    static QString timeText(qint64 elapsedMs, Format format);

private:
    void showTime();

    QString m_caption;
    Format m_format;
    QElapsedTimer m_clock;
    QTimer m_ticks;
};

} // namespace RoVuzizUi
