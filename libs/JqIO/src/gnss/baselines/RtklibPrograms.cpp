#include "gnss/baselines/RtklibPrograms.h"

#include "ErrorText.h"

#include <QStandardPaths>

namespace JqIO::Gnss {

QString RtklibProgram(const QString& name)
{
    const QString path = QStandardPaths::findExecutable(name);
    Require(!path.isEmpty(), "本机缺少 RTKLIB 程序 " + name + "，请安装软件包 rtklib");
    return path;
}

std::string RtklibProblem()
{
    return JqShared::ErrorTextOf([] {
        (void)RtklibProgram("rnx2rtkp");
        (void)RtklibProgram("convbin");
    });
}

} // namespace JqIO::Gnss
