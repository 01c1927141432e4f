#pragma once

#include <QString>
#include <QStringList>

namespace JqShared {

/// Starts a program that outlives this one, without a shell. It works in its own folder unless
/// another is given.
bool StartDetached(const QString& program, const QStringList& arguments = {},
                   const QString& workingDirectory = {}, qint64* processId = nullptr);

struct [[nodiscard]] SiblingStart {
    enum Outcome { Started, Missing, Failed };
    Outcome outcome = Missing;
    QString path; // absolute, for the message
};

/// Starts another program of the suite, detached; the path is relative to the program folder.
SiblingStart StartSiblingProgram(const QString& relativePath, const QStringList& arguments = {});

/// True once the process has ended, also when there never was one; false when the time is up.
/// The process need not be a child of this one.
bool WaitForProcessExit(qint64 processId, int timeoutMs);

enum class ProgramTrial { Running, Closed, Failed };

/// Starts a program in its own folder and watches it: Closed when it ends by itself and reports no
/// error, Failed when it can't start, crashes or reports one. A program that still runs when the
/// time is up goes on, also after this process.
ProgramTrial TryProgram(const QString& program, int trialMs);

/// The programs that run from below the folder, by absolute path. Other users' are left out when
/// the system hides where they lie.
QStringList RunningProgramsBelow(const QString& folder);

} // namespace JqShared
