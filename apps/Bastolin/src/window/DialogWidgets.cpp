#include "window/DialogWidgets.h"

#include "forms/Layouts.h"
#include "window/NamedWidgets.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>

namespace DuVazuVa {

QLabel* MakeTextLabel(const QString& text)
{
    auto* label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setText(text);
    return label;
}

QLabel* MakeNoteLabel(const QString& text)
{
    QLabel* label = MakeTextLabel(text);
    label->setStyleSheet("color:#52647a");
    return label;
}

QDialogButtonBox* MakeOkCancelBox(QDialog* dialog)
{
    auto* box = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    box->button(QDialogButtonBox::Ok)->setText("确定");
    box->button(QDialogButtonBox::Cancel)->setText("取消");
    QObject::connect(box, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(box, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return box;
}

QDialogButtonBox* MakeCloseBox(QDialog* dialog)
{
    auto* box = new QDialogButtonBox(QDialogButtonBox::Close);
    box->button(QDialogButtonBox::Close)->setText("关闭");
    QObject::connect(box, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return box;
}

QPushButton* MakeActionButton(const QString& text, const QString& objectName)
{
    auto* button = new QPushButton(text);
    button->setObjectName(objectName);
    button->setAutoDefault(false);
    return button;
}

QPushButton* AddActionButton(QDialogButtonBox* box, const QString& text, const QString& objectName)
{
    QPushButton* button = MakeActionButton(text, objectName);
    box->addButton(button, QDialogButtonBox::ActionRole);
    return button;
}

void ShowReasons(QWidget* parent, const QString& title, const QString& summary,
                 const QString& reasons, const QString& name)
{
    QDialog dialog(parent);
    dialog.setObjectName(name + "Dialog");
    dialog.setWindowTitle(title);
    auto* list = Named(name + "Reasons", new QPlainTextEdit(reasons));
    list->setReadOnly(true);
    dialog.setLayout(
        RoVuzizUi::Column({MakeTextLabel(summary), RoVuzizUi::Grow(list), MakeCloseBox(&dialog)}));
    dialog.resize(680, 400);
    dialog.exec();
}

bool AskToProceed(QWidget* parent, const QString& title, const QString& text,
                  const QString& proceed, const QString& objectName, const QString& refuse)
{
    QMessageBox box(QMessageBox::Question, title, text, QMessageBox::NoButton, parent);
    box.setObjectName(objectName);
    const QPushButton* yes = box.addButton(proceed, QMessageBox::AcceptRole);
    box.setDefaultButton(box.addButton(refuse, QMessageBox::RejectRole));
    box.exec();
    return box.clickedButton() == yes;
}

} // namespace DuVazuVa
