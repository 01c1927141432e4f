#pragma once

#include "DialogDriver.h"
#include "Errors.h"

#include <QProcess>
#include <QThread>

namespace JqTest {

/// Generous: the checked build of Terrolan starts on a machine whose cores are all busy.
inline constexpr std::chrono::minutes Patience(3);

struct CommandResult {
    bool succeeded = false;
    QString output; // with the error stream
};

inline CommandResult RunCommand(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, arguments);
    Require(process.waitForFinished(-1), "can't run " + program);
    return {process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0,
            QString::fromUtf8(process.readAll()).trimmed()};
}

/// A program on the test's display, seen and worked only through the X server. It is killed with
/// this object if it still runs.
class RunningProgram {
public:
    RunningProgram(const QString& path, const QStringList& arguments)
    {
        m_process.setProcessChannelMode(QProcess::ForwardedChannels);
        m_process.setWorkingDirectory("/");
        m_process.start(path, arguments);
        Require(m_process.waitForStarted(-1), "can't start " + path);
    }

    /// The id of its mapped window with this title. Throws when there never is one.
    QString waitForWindow(const QString& title) const
    {
        QString found;
        QStringList titles;
        const auto isShown = [&] {
            QThread::msleep(100); // each look costs several processes
            titles.clear();
            for (const QString& window : mappedWindows()) {
                titles << RunCommand("xdotool", {"getwindowname", window}).output;
                if (titles.last() == title)
                    found = window;
            }
            return !found.isEmpty();
        };
        (void)waitUntil([&] { return hasEnded() || isShown(); }, Patience);
        Require(!found.isEmpty(), hasEnded() ? QString("it ended without showing its window")
                                             : "its windows are: " + titles.join(", "));
        return found;
    }

    /// Sends what the window manager's close button sends.
    static void close(const QString& window)
    {
        Require(RunCommand("wmctrl", {"-i", "-c", window}).succeeded, "wmctrl failed");
    }

    bool hasEnded() const { return m_process.state() == QProcess::NotRunning; }

    /// Throws when it crashes or stays.
    int waitForExitCode() const
    {
        Require(waitUntil([this] { return hasEnded(); }, Patience), "it doesn't end");
        Require(m_process.exitStatus() == QProcess::NormalExit, "it crashed");
        return m_process.exitCode();
    }

private:
    QStringList mappedWindows() const
    {
        const auto search = RunCommand("xdotool", {"search", "--all", "--onlyvisible", "--pid",
                                                   QString::number(m_process.processId())});
        return search.succeeded ? search.output.split('\n') : QStringList();
    }

    QProcess m_process;
};

} // namespace JqTest
