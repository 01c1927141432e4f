#include "rinex/FileCountJob.h"

#include <QProgressBar>

namespace Quillet {

void FileCountJob::open(const Texts& texts)
{
    m_texts = texts;
    m_dialog = new QProgressDialog(texts.preparing, "取消", 0, 0, m_window);
    // The bar is driven directly: a modal dialog's own setValue runs the event loop.
    m_bar = new QProgressBar;
    m_bar->setRange(0, 0);
    m_dialog->setBar(m_bar);
    m_dialog->setWindowTitle(texts.title);
    m_dialog->setWindowModality(Qt::WindowModal);
    m_dialog->setAutoClose(false);
    m_dialog->setAutoReset(false);
    QObject::connect(m_dialog, &QProgressDialog::canceled, &m_job,
                     &JqShared::BackgroundJob::cancel);
    QObject::connect(m_dialog, &QDialog::rejected, &m_job, &JqShared::BackgroundJob::cancel);
    m_dialog->show();
}

void FileCountJob::showCount(int done, int total)
{
    m_bar->setRange(0, total);
    m_bar->setValue(done);
    m_dialog->setLabelText(total > 0 ? m_texts.counting(done, total) : m_texts.preparing);
}

void FileCountJob::close()
{
    m_dialog->hide();
    std::exchange(m_dialog, nullptr)->deleteLater();
}

} // namespace Quillet
