#include "update/UpdaterUi.h"

#include "MessageBox.h"

#include <QApplication>
#include <QCloseEvent>
#include <QElapsedTimer>
#include <QProgressDialog>
#include <QPushButton>

namespace Vantrel {
namespace {

/// Stays on screen until its work has really stopped, whatever the user presses.
class UpdateProgressDialog final : public QProgressDialog, public IUpdateProgress {
public:
    UpdateProgressDialog(const QString& label, const QString& cancelText)
        : QProgressDialog(label, cancelText, 0, 0), m_cancelable(!cancelText.isEmpty())
    {
        if (!m_cancelable)
            setCancelButton(nullptr);
        setWindowTitle(QGuiApplication::applicationDisplayName());
        setWindowModality(Qt::ApplicationModal);
        setMinimumDuration(0);
        setMinimumWidth(380);
        setAutoReset(false);
        setAutoClose(false);
        connect(this, &QProgressDialog::canceled, this, &UpdateProgressDialog::reject);
        show();
        QCoreApplication::processEvents();
        m_sinceEvents.start();
    }

    void setLabel(const QString& text) override { setLabelText(text); }

    void setPermille(int permille) override
    {
        setMaximum(1000);
        setValue(permille);
    }

    void processEvents() override
    {
        if (!m_sinceEvents.hasExpired(20))
            return;
        QCoreApplication::processEvents();
        m_sinceEvents.restart();
    }

    bool wasCanceled() const override { return m_canceled; }

private:
    void reject() override
    {
        m_canceled = m_cancelable;
        if (auto* button = findChild<QPushButton*>())
            button->setEnabled(false);
        show();
    }

    void closeEvent(QCloseEvent* event) override
    {
        event->ignore();
        reject();
    }

    const bool m_cancelable;
    bool m_canceled = false;
    QElapsedTimer m_sinceEvents;
};

QMessageBox::Icon IconOf(MessageKind kind)
{
    return kind == MessageKind::Critical  ? QMessageBox::Critical
           : kind == MessageKind::Warning ? QMessageBox::Warning
                                          : QMessageBox::Information;
}

} // namespace

void UpdaterUi::showMessage(MessageKind kind, const QString& text)
{
    SuiteLook::MessageBox(IconOf(kind), QGuiApplication::applicationDisplayName(), text).exec();
}

bool UpdaterUi::askToUpdate(const QString& text, const QString& notes)
{
    QMessageBox box(QMessageBox::Question, "发现新版本", text, QMessageBox::NoButton);
    box.setTextFormat(Qt::PlainText);
    if (!text.contains(notes))
        box.setDetailedText(notes);
    QPushButton* update = box.addButton("立即更新", QMessageBox::AcceptRole);
    box.addButton("跳过更新", QMessageBox::RejectRole);
    box.setDefaultButton(update);
    box.exec();
    return box.clickedButton() == update;
}

std::unique_ptr<IUpdateProgress> UpdaterUi::showProgress(const QString& label,
                                                         const QString& cancelText)
{
    return std::make_unique<UpdateProgressDialog>(label, cancelText);
}

} // namespace Vantrel
