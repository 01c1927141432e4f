#pragma once

#include "Errors.h"
#include "view/ViewKind.h"

#include <QFile>
#include <QImage>
#include <QStringList>

#include <functional>

namespace Terrolan {

struct Controllers;
struct WorkbenchContext;

/// What a scenario of the self-test works with. A scenario stops at its first failed check, with
/// `Require`. No event loop runs meanwhile: loads and timers advance only inside the waits below.
struct SelfTestRun {
    WorkbenchContext& context;
    Controllers& controllers;
    QStringList samples;

    /// These two stop the run when there is none.
    void requireSample() const;
    QString firstSample() const;
    /// Maximises the window and waits until the view is on screen at its final size.
    void show(ViewKind view) const;
    /// Draws one frame and reads it back.
    QImage capture(ViewKind view) const;
};

/// Calls `afterPass`, when given, after each pass through the pending events.
void ProcessEventsFor(int milliseconds, const std::function<void()>& afterPass = {});
/// False when the time has run out. A slow frame or a stalled process uses hardly any of it, so a
/// busy machine waits longer instead of failing.
bool ProcessEventsUntil(const std::function<bool()>& done, int limitMs);

/// The report's path with this suffix appended.
QString SideFilePath(const QString& suffix = {});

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
