#include "converter/BatchQuestions.h"

#include "forms/Questions.h"

#include <QFileInfo>
#include <QWidget>

namespace RoVuzizUi {

bool ConfirmMissingFiles(QWidget* owner, const QStringList& missing)
{
    return missing.isEmpty() ||
           Confirm(owner, owner->window()->windowTitle(),
                   QString("有 %1 个输入文件不存在：\n%2\n\n只转换其余文件吗？")
                       .arg(missing.size())
                       .arg(ListForBox(missing)));
}

bool ConfirmOtherSystems(QWidget* owner, const QStringList& files)
{
    return files.isEmpty() ||
           Confirm(
               owner, owner->window()->windowTitle(),
               QString(
                   "有 %1 个文件自带的坐标系与窗口中的中央子午线或投影面不一致：\n%2"
                   "\n\n仍按窗口中的转换吗？如果文件自带的是对的，成果位置会出错；拿不准时请选“否”，核对后再转换。")
                   .arg(files.size())
                   .arg(ListForBox(files)));
}

std::optional<bool> AskToKeepHeights(QWidget* owner, const QStringList& files)
{
    if (files.isEmpty())
        return false;
    QStringList names;
    for (const QString& file : files)
        names << QFileInfo(file).fileName();
    return AskYesOrNo(owner, owner->window()->windowTitle(),
                      QString("有 %1 个文件写明高程已是海拔高：\n%2\n\n"
                              "参数的高程拟合从大地高算起，再作一次，高程会出错。")
                          .arg(files.size())
                          .arg(ListForBox(names)),
                      QMessageBox::Yes, {"高程不变", "转换高程"});
}

bool ConfirmStop(QWidget* owner)
{
    return Confirm(owner, owner->window()->windowTitle(),
                   "转换还没有完成。要停止转换并关闭窗口吗？");
}

} // namespace RoVuzizUi
