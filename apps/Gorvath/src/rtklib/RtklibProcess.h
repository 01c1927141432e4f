#pragma once

#include <QProcess>

#include <functional>

namespace Gorvath {

/// A running program of RTKLIB. It is killed with this object, and with the worker itself.
class RtklibProcess {
public:
    /// The program works in `folder`, so its arguments may be bare names. Throws the user's message
    /// when the machine lacks it.
    RtklibProcess(const QString& program, const QStringList& arguments, const QString& folder);
    ~RtklibProcess();

    bool EndsWithin(int milliseconds);
    /// What it said on its standard error since the last call.
    QByteArray TakeMessages() { return m_process.readAllStandardError(); }
    /// Throws when the program crashed or exited with another code than 0.
    void RequireSuccess() const;

private:
    QProcess m_process;
};

/// Runs a program to its end. `heedCancel` is called every 100 ms, and may throw.
void RunRtklib(const QString& program, const QStringList& arguments, const QString& folder,
               const std::function<void()>& heedCancel);

} // namespace Gorvath
