#include "app/SiblingProgram.h"

#include "app/Processes.h"

#include <QMessageBox>

namespace RoVuzizUi {

bool StartSiblingProgram(QWidget* owner, const SiblingProgram& program)
{
    using JqShared::SiblingStart;
    const auto start = JqShared::StartSiblingProgram(program.relativePath, program.arguments);
    if (start.outcome == SiblingStart::Missing)
        QMessageBox::warning(owner, "打开失败", QString("未找到独立工具：%1").arg(start.path));
    else if (start.outcome == SiblingStart::Failed)
        QMessageBox::warning(owner, "打开失败", QString("%1启动失败。").arg(program.name));
    return start.outcome == SiblingStart::Started;
}

} // namespace RoVuzizUi
