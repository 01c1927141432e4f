#include "ModalAnswers.h"

#include "DialogDriver.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QPointer>
#include <QProgressDialog>
#include <QTimer>

#include <gtest/gtest.h>

#include <stdexcept>

namespace JqTest {
namespace {

template <class Entry>
Entry takeNext(std::deque<Entry>& queue, const QString& askedBy)
{
    if (queue.empty())
        throw std::runtime_error("No answer was queued for " + askedBy.toStdString());
    Entry next = std::move(queue.front());
    queue.pop_front();
    return next;
}

/// What a user types to name these paths; several are quoted.
QString typedText(const QStringList& paths)
{
    return paths.size() == 1 ? paths[0] : '"' + paths.join("\" \"") + '"';
}

} // namespace

ModalAnswers::ModalAnswers()
{
    qApp->installEventFilter(this);
}

ModalAnswers::~ModalAnswers()
{
    EXPECT_TRUE(m_choices.empty()) << "An expected chooser never opened";
    EXPECT_TRUE(m_answers.empty()) << "An expected question was never asked";
    EXPECT_TRUE(m_dialogWork.empty()) << "An expected dialog never opened";
}

ModalAnswers& ModalAnswers::chooseAll(const QStringList& paths)
{
    m_choices.push_back(paths);
    return *this;
}

ModalAnswers& ModalAnswers::answer(QMessageBox::StandardButton standardButton)
{
    m_answers.push_back([standardButton](QMessageBox& box) { return box.button(standardButton); });
    return *this;
}

ModalAnswers& ModalAnswers::answer(const QString& buttonText)
{
    m_answers.push_back([buttonText](QMessageBox& box) { return button(box, buttonText); });
    return *this;
}

void ModalAnswers::answerRest(std::function<QAbstractButton*(QMessageBox&)> answer)
{
    m_answerRest = std::move(answer);
}

void ModalAnswers::forgetUnopened()
{
    m_choices.clear();
    m_dialogWork.clear();
}

ModalAnswers& ModalAnswers::inDialog(std::function<void(QDialog&)> work)
{
    m_dialogWork.push_back(std::move(work));
    return *this;
}

bool ModalAnswers::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Show || event->spontaneous())
        return false;
    const QPointer<QDialog> dialog = qobject_cast<QDialog*>(watched);
    // One shot for each dialog: a repeating timer would rest while its own slot opens the next.
    if (dialog && dialog->isModal() && !qobject_cast<QProgressDialog*>(watched)) {
        QTimer::singleShot(0, this, [this, dialog] {
            if (dialog && dialog->isVisible())
                handle(*dialog);
        });
    }
    return false;
}

void ModalAnswers::handle(QDialog& dialog)
{
    const QPointer<QDialog> alive = &dialog;
    try {
        if (auto* chooser = qobject_cast<QFileDialog*>(&dialog))
            handleChooser(*chooser);
        else if (auto* box = qobject_cast<QMessageBox*>(&dialog))
            handleBox(*box);
        else if (!m_dialogWork.empty())
            takeNext(m_dialogWork, dialog.windowTitle())(dialog);
        else
            return;
    } catch (const std::exception& error) { // must not pass through Qt's event loop
        ADD_FAILURE() << error.what();
    }
    if (alive && alive->isVisible())
        alive->done(QDialog::Rejected); // without a question about what the test has typed
}

void ModalAnswers::handleChooser(QFileDialog& chooser)
{
    auto* name = chooser.findChild<QLineEdit*>("fileNameEdit");
    m_choosers << SeenChooser{chooser.windowTitle(), chooser.directory().absolutePath(),
                              name->text(), chooser.nameFilters()};
    const QStringList paths = takeNext(m_choices, "the chooser " + chooser.windowTitle());
    if (paths.isEmpty())
        return;
    chooser.setOption(QFileDialog::DontConfirmOverwrite);
    // A proposed file that exists is selected in the list, and would win over a name that is set
    // without the keyboard's focus.
    chooser.findChild<QAbstractItemView*>("listView")->clearSelection();
    name->setText(typedText(paths));
    static_cast<QDialog&>(chooser).accept();
    EXPECT_FALSE(chooser.isVisible()) << "The chooser refused " << typedText(paths).toStdString();
}

void ModalAnswers::handleBox(QMessageBox& box)
{
    m_boxes << SeenBox{box.icon(), box.windowTitle(), box.text()};
    auto buttons = box.buttons();
    buttons.removeIf([&](QAbstractButton* candidate) { // the one that unfolds the details
        return !box.detailedText().isEmpty() &&
               box.buttonRole(candidate) == QMessageBox::ActionRole;
    });
    QAbstractButton* chosen = nullptr;
    if (buttons.size() == 1)
        chosen = buttons[0];
    else if (m_answers.empty() && m_answerRest)
        chosen = m_answerRest(box);
    else
        chosen = takeNext(m_answers, "the question " + box.text())(box);
    if (!chosen)
        throw std::runtime_error("The queued button is not offered by " + box.text().toStdString());
    chosen->click();
}

} // namespace JqTest
