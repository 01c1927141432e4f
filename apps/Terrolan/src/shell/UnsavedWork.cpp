#include "shell/UnsavedWork.h"

#include <QMessageBox>

namespace Terrolan {

bool MayDiscard(QWidget* owner, const QString& title, QStringList works)
{
    works.removeAll(QString());
    return works.isEmpty() ||
           QMessageBox::question(owner, title,
                                 QString("以下内容尚未保存，继续将会丢失：\n\n%1\n\n确定继续吗？")
                                     .arg(works.join('\n')),
                                 QMessageBox::Yes | QMessageBox::No,
                                 QMessageBox::No) == QMessageBox::Yes;
}

QStringList UnsavedWork::list() const
{
    QStringList works;
    for (const auto& describe : m_holders)
        works << describe();
    return works;
}

} // namespace Terrolan
