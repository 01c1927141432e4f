#include "rtklib/RtklibProcess.h"

#include "Errors.h"
#include "gnss/baselines/RtklibPrograms.h"

#include <sys/prctl.h>

#include <csignal>

namespace Gorvath {

RtklibProcess::RtklibProcess(const QString& program, const QStringList& arguments,
                             const QString& folder)
{
    m_process.setProgram(JqIO::Gnss::RtklibProgram(program));
    m_process.setArguments(arguments);
    m_process.setWorkingDirectory(folder);
    m_process.setStandardInputFile(QProcess::nullDevice());
    m_process.setStandardOutputFile(QProcess::nullDevice());
    m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    m_process.start();
    Require(m_process.waitForStarted(), "无法启动 " + program + "：" + m_process.errorString());
}

RtklibProcess::~RtklibProcess()
{
    if (m_process.state() != QProcess::NotRunning) {
        m_process.kill();
        m_process.waitForFinished(-1);
    }
}

bool RtklibProcess::EndsWithin(int milliseconds)
{
    m_process.waitForFinished(milliseconds);
    return m_process.state() == QProcess::NotRunning;
}

void RtklibProcess::RequireSuccess() const
{
    Require(m_process.exitStatus() == QProcess::NormalExit && m_process.exitCode() == 0,
            "RTKLIB 程序异常退出：" + m_process.program());
}

void RunRtklib(const QString& program, const QStringList& arguments, const QString& folder,
               const std::function<void()>& heedCancel)
{
    RtklibProcess process(program, arguments, folder);
    while (!process.EndsWithin(100)) {
        (void)process.TakeMessages();
        heedCancel();
    }
    process.RequireSuccess();
}

} // namespace Gorvath
