#include "forms/Questions.h"

#include <QAbstractButton>

namespace RoVuzizUi {

namespace {

int Ask(QWidget* owner, const QString& title, const QString& question,
        QMessageBox::StandardButtons buttons, QMessageBox::StandardButton enter,
        const AnswerTexts& texts)
{
    QMessageBox box(QMessageBox::Question, title, question, buttons, owner);
    box.setDefaultButton(enter);
    if (!texts.yes.isEmpty())
        box.button(QMessageBox::Yes)->setText(texts.yes);
    if (!texts.no.isEmpty())
        box.button(QMessageBox::No)->setText(texts.no);
    return box.exec();
}

} // namespace

std::optional<bool> AskYesOrNo(QWidget* owner, const QString& title, const QString& question,
                               QMessageBox::StandardButton enter, const AnswerTexts& texts)
{
    const int answer = Ask(owner, title, question,
                           QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, enter, texts);
    return answer == QMessageBox::Cancel ? std::nullopt : std::optional(answer == QMessageBox::Yes);
}

bool Confirm(QWidget* owner, const QString& title, const QString& question,
             const AnswerTexts& texts)
{
    return Ask(owner, title, question, QMessageBox::Yes | QMessageBox::No, QMessageBox::No,
               texts) == QMessageBox::Yes;
}

bool ConfirmReplace(QWidget* owner, const QString& title, const QStringList& existing)
{
    return existing.isEmpty() || Confirm(owner, title,
                                         QString("已有 %1 个输出文件，是否覆盖？\n%2")
                                             .arg(existing.size())
                                             .arg(ListForBox(existing)));
}

bool MayDiscard(QWidget* owner, const QString& title, QStringList works)
{
    works.removeAll(QString());
    return works.isEmpty() ||
           Confirm(owner, title,
                   QString("以下内容尚未保存，继续将会丢失：\n\n%1\n\n确定继续吗？")
                       .arg(works.join('\n')));
}

QString ListForBox(const QStringList& lines)
{
    constexpr int mostLines = 20;
    return lines.mid(0, mostLines).join('\n') + (lines.size() > mostLines ? "\n…" : "");
}

} // namespace RoVuzizUi
