#pragma once

#include "Errors.h"
#include "shell/ViewKind.h"

#include <QFile>
#include <QImage>
#include <QStringList>

#include <functional>

namespace Terrolan {

class MainWindow;
struct Controllers;
struct WorkbenchContext;

/// What a scenario of the self-test works with. A scenario stops at its first failed check, with
/// `Require`. No event loop runs meanwhile: loads and timers advance only inside the waits below.
struct SelfTestRun {
    MainWindow& window;
    WorkbenchContext& context;
    Controllers& controllers;
    QStringList samples;

    /// Stops the run when there is none.
    QString firstSample() const;
    /// Maximises the window and waits until the view is on screen at its final size.
    void show(ViewKind view) const;
    /// Draws one frame and reads it back.
    QImage capture(ViewKind view) const;
};

void processEventsFor(int milliseconds);
/// False when the time has run out.
bool processEventsUntil(const std::function<bool()>& done, int limitMs);

/// The form in which the window keys its layers.
QString normalisedSamplePath(const QString& path);

/// The report's path with this suffix appended.
QString sideFilePath(const QString& suffix = {});

/// The measurements of a run, flushed line by line. A file that can't be opened takes none.
class MetricsFile {
public:
    explicit MetricsFile(const QString& suffix = ".metrics.txt");

    bool isOpen() const { return m_file.isOpen(); }
    void write(const QString& line);

private:
    QFile m_file;
};

} // namespace Terrolan
