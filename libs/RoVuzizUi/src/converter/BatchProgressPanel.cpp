#include "converter/BatchProgressPanel.h"

#include "forms/Layouts.h"

#include <QProgressBar>

namespace RoVuzizUi {
namespace {

/// Qt's own bar shows no text while it is busy.
class StepBar : public QProgressBar {
public:
    QString text() const override { return maximum() == 0 ? format() : QProgressBar::text(); }
};

} // namespace

BatchProgressPanel::BatchProgressPanel(const QString& elapsedCaption, ElapsedLabel::Format format,
                                       QWidget* parent)
    : QWidget(parent), m_elapsed(new ElapsedLabel(elapsedCaption, format)),
      m_files(new QProgressBar), m_current(new StepBar)
{
    m_files->setObjectName("batchFilesBar");
    m_files->setValue(0);
    m_files->setFormat("文件 %p%");
    m_current->setObjectName("batchCurrentBar");
    m_current->setValue(0);
    setLayout(Padded(Column({m_elapsed, m_files, m_current}), 0, 8));
}

void BatchProgressPanel::start(int fileCount)
{
    m_anyFailed = m_canceled = false;
    m_files->setRange(0, fileCount);
    m_files->setValue(0);
    showFileCount();
    showBusy("等待中…");
    m_elapsed->start();
}

void BatchProgressPanel::showProgress(int percent, const QString& text)
{
    m_current->setRange(0, 100);
    m_current->setValue(std::clamp(percent, 0, 100));
    m_current->setFormat(text);
}

void BatchProgressPanel::showBusy(const QString& text)
{
    m_current->setFormat(text); // first, for a busy bar would show the old one's "%p"
    m_current->setRange(0, 0);
}

void BatchProgressPanel::noteStopRequest()
{
    m_canceled = true;
    m_elapsed->stop();
}

bool BatchProgressPanel::finishFile(bool success, bool canceled)
{
    m_anyFailed |= !success;
    m_canceled |= canceled;
    m_files->setValue(m_files->value() + 1);
    showFileCount();
    if (m_files->value() < m_files->maximum())
        return false;
    showOutcome();
    return true;
}

BatchProgressPanel::Outcome BatchProgressPanel::outcome() const
{
    return m_canceled ? Canceled : m_anyFailed ? PartlyFailed : Completed;
}

QString BatchProgressPanel::outcomeText() const
{
    constexpr const char* texts[] = {"全部完成", "部分文件处理失败", "已停止"};
    return texts[outcome()];
}

void BatchProgressPanel::showFileCount()
{
    m_files->setFormat(QString("文件 %1 / %2").arg(m_files->value()).arg(m_files->maximum()));
}

void BatchProgressPanel::showOutcome()
{
    constexpr const char* texts[] = {"转换完成", "完成（部分失败）", "已取消"};
    m_elapsed->stop();
    m_files->setFormat(texts[outcome()]);
    showProgress(100, texts[outcome()]);
}

} // namespace RoVuzizUi
