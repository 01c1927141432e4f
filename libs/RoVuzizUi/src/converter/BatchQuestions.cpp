#include "converter/BatchQuestions.h"

#include <QMessageBox>

namespace RoVuzizUi {
namespace {

bool Ask(QWidget* owner, const QString& question)
{
    return QMessageBox::question(owner, owner->window()->windowTitle(), question,
                                 QMessageBox::Yes | QMessageBox::No,
                                 QMessageBox::No) == QMessageBox::Yes;
}

} // namespace

QString ListForBox(const QStringList& lines)
{
    constexpr int mostLines = 20;
    return lines.mid(0, mostLines).join('\n') + (lines.size() > mostLines ? "\n…" : "");
}

bool ConfirmOtherSystems(QWidget* owner, const QStringList& files)
{
    return files.isEmpty() ||
           Ask(owner, QString("有 %1 个文件声明的坐标系与所填的原始坐标中央子午线和平面不一致：\n%2"
                              "\n\n仍按所填的转换吗？如果文件的声明正确，成果的位置就是错的。")
                          .arg(files.size())
                          .arg(ListForBox(files)));
}

bool ConfirmStop(QWidget* owner)
{
    return Ask(owner, "转换还没有完成。要停止转换并关闭窗口吗？");
}

} // namespace RoVuzizUi
