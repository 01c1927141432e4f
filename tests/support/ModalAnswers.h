#pragma once

#include <QMessageBox>

#include <deque>
#include <functional>

class QFileDialog;

namespace JqTest {

struct SeenBox {
    QMessageBox::Icon icon = QMessageBox::NoIcon;
    QString title;
    QString text;
};

struct SeenChooser {
    QString title;
    QString folder;
    QString proposedName;
    QStringList filters;
};

/// While it lives, it answers what would block a test. Queue the answers, then act:
///
///     ModalAnswers answers;
///     answers.choose(inputPath).answer(QMessageBox::Yes);
///     press(dialog, "生成");
///     EXPECT_EQ(answers.lastBox().title, "生成完成");
///
/// Choosers, questions and other dialogs each have a queue of their own. A box with one button
/// is recorded and closed. A chooser or question without a queued answer is cancelled and fails
/// the test, and so does an answer that was never asked for.
class ModalAnswers : public QObject {
public:
    ModalAnswers();
    ~ModalAnswers() override;

    /// For the next file or folder chooser. A file that exists is replaced without a question.
    ModalAnswers& choose(const QString& path) { return chooseAll({path}); }
    ModalAnswers& chooseAll(const QStringList& paths);
    ModalAnswers& cancelChooser() { return chooseAll({}); }

    /// For the next message box with more than one button.
    ModalAnswers& answer(QMessageBox::StandardButton standardButton);
    ModalAnswers& answer(const QString& buttonText);

    /// Answers every question for which nothing is queued.
    void answerRest(std::function<QAbstractButton*(QMessageBox&)> answer);
    /// Files and work for choosers and dialogs that a refusal kept from opening.
    void forgetUnopened();

    /// For the next other modal dialog; it is rejected if `work` leaves it open. Without such
    /// an entry a dialog is left alone, and progress dialogs always are.
    ModalAnswers& inDialog(std::function<void(QDialog&)> work);

    const QList<SeenBox>& boxes() const { return m_boxes; }
    /// Empty texts while there was none.
    SeenBox lastBox() const { return m_boxes.value(m_boxes.size() - 1); }
    const QList<SeenChooser>& choosers() const { return m_choosers; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void handle(QDialog& dialog);
    void handleChooser(QFileDialog& chooser);
    void handleBox(QMessageBox& box);

    std::deque<QStringList> m_choices;
    std::deque<std::function<QAbstractButton*(QMessageBox&)>> m_answers;
    std::function<QAbstractButton*(QMessageBox&)> m_answerRest;
    std::deque<std::function<void(QDialog&)>> m_dialogWork;
    QList<SeenBox> m_boxes;
    QList<SeenChooser> m_choosers;
};

} // namespace JqTest
