#include "osgb/OsgbPage.h"

#include "forms/LogPane.h"
#include "forms/Questions.h"
#include "text/Utf8.h"

#include <QKeyEvent>
#include <QProgressBar>
#include <QPushButton>

namespace Sarvelt {

using namespace RoVuzizUi;

OsgbPage::OsgbPage()
    : m_start(new QPushButton("开始转换")), m_stop(new QPushButton("停止")),
      m_progress(new QProgressBar), m_log(new LogPane)
{
    m_stop->setEnabled(false);
    m_progress->setValue(0);
    m_log->setLineWrapMode(QPlainTextEdit::NoWrap);
    connect(m_start, &QPushButton::clicked, this, &OsgbPage::startConversion);
    connect(m_stop, &QPushButton::clicked, this, &OsgbPage::stopConversion);
    connect(&m_job, &JqShared::BackgroundJob::progressChanged, m_progress, &QProgressBar::setValue);
    connect(&m_job, &JqShared::BackgroundJob::runningChanged, this, &OsgbPage::setProcessing);
}

void OsgbPage::setBody(QLayout* inputs, LayoutItem before, LayoutItem middle)
{
    auto* clearLog = new QPushButton("清空日志");
    connect(clearLog, &QPushButton::clicked, m_log, &LogPane::clear);
    m_inputs = Panel(Padded(inputs, 0, 8));
    setLayout(Padded(
        Column({m_inputs, Row({before, m_start, m_stop, Stretch(), middle, Stretch(), clearLog}),
                m_progress, Grow(m_log)}),
        10, 8));
}

void OsgbPage::appendLog(const QString& line)
{
    m_log->appendLog(line);
}

void OsgbPage::appendWarning(const QString& line)
{
    m_log->appendWarning(line);
}

void OsgbPage::appendError(const QString& line)
{
    m_log->appendError(line);
}

JqDomain::OsgbRunListener OsgbPage::listenerFor(const JqShared::JobControl& control)
{
    return {[this, control](const std::string& line) {
                control.post([=, this] { appendLog(ToQString(line)); });
            },
            [control](int percent) { control.progress(percent, {}); },
            [this, control](const std::string& line) {
                control.post([=, this] { appendError(ToQString(line)); });
            }};
}

void OsgbPage::setProcessing(bool processing)
{
    m_inputs->setEnabled(!processing);
    m_start->setEnabled(!processing);
    m_stop->setEnabled(processing);
    m_progress->setValue(0);
    if (processing)
        m_stop->setFocus();
    emit processingStateChanged(processing);
}

void OsgbPage::showEnd(bool success)
{
    m_progress->setValue(success ? 100 : 0);
}

void OsgbPage::stopConversion()
{
    if (!isProcessing())
        return;
    appendLog("收到停止请求");
    m_job.cancel();
}

void OsgbPage::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Escape)
        return QWidget::keyPressEvent(event);
    if (isProcessing() && Confirm(this, window()->windowTitle(), "转换还没有完成。要停止转换吗？"))
        stopConversion();
}

} // namespace Sarvelt
