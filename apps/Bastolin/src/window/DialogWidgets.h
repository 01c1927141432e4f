#pragma once

#include <QString>

class QDialog;
class QDialogButtonBox;
class QLabel;
class QPushButton;
class QWidget;

// Small pieces that the dialogs and pages share.
namespace DuVazuVa {

/// Wraps its words, and never takes them as markup.
QLabel* MakeTextLabel(const QString& text = {});
/// The same in the quiet colour of explanations.
QLabel* MakeNoteLabel(const QString& text = {});

/// "确定" and "取消", or "关闭" alone, connected to the dialog.
QDialogButtonBox* MakeOkCancelBox(QDialog* dialog);
QDialogButtonBox* MakeCloseBox(QDialog* dialog);

/// One that Enter in a field doesn't press.
QPushButton* MakeActionButton(const QString& text, const QString& objectName = {});
QPushButton* AddActionButton(QDialogButtonBox* box, const QString& text,
                             const QString& objectName = {});

/// A list to read and to copy, under a sentence that says what it is. The dialog is named `name`
/// and "Dialog", its list `name` and "Reasons".
void ShowReasons(QWidget* parent, const QString& title, const QString& summary,
                 const QString& reasons, const QString& name);

/// A question with the buttons `proceed` and `refuse`; true for the first. Enter and Esc take the
/// second.
bool AskToProceed(QWidget* parent, const QString& title, const QString& text,
                  const QString& proceed, const QString& objectName = {},
                  const QString& refuse = "取消");

} // namespace DuVazuVa
