#pragma once

#include <QMessageBox>

#include <optional>

namespace RoVuzizUi {

/// What the buttons for yes and no say, where that is plainer than 是 and 否.
struct AnswerTexts {
    QString yes, no;
};

/// A question about how to go on; `enter` is what the Enter key answers. Nothing when the user
/// cancels, as with Esc: then nothing goes on.
std::optional<bool> AskYesOrNo(QWidget* owner, const QString& title, const QString& question,
                               QMessageBox::StandardButton enter, const AnswerTexts& texts = {});

// Questions before something is lost. Enter and Esc answer No.

bool Confirm(QWidget* owner, const QString& title, const QString& question,
             const AnswerTexts& texts = {});

/// Whether these existing files or folders may be replaced. True without a question when there
/// are none.
bool ConfirmReplace(QWidget* owner, const QString& title, const QStringList& existing);

/// Whether these unsaved works, as in "3 条绘制的线", may be lost. Empty texts don't count; true
/// without a question when no other is left.
bool MayDiscard(QWidget* owner, const QString& title, QStringList works);

/// No more lines than leave the buttons of a message box on the screen.
QString ListForBox(const QStringList& lines);

} // namespace RoVuzizUi
