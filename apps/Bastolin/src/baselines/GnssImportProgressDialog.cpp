#include "baselines/GnssImportProgressDialog.h"

#include "converter/ElapsedLabel.h"
#include "forms/Layouts.h"
#include "text/Utf8.h"
#include "window/NamedWidgets.h"

#include <QDir>
#include <QProgressBar>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

constexpr int QuietSeconds = 9; // a row that stands still for longer says so

QLabel* BoldLabel(const QString& text)
{
    auto* label = new QLabel(text);
    label->setStyleSheet("font-weight:600;");
    return label;
}

} // namespace

class GnssImportProgressRow : public QWidget {
public:
    GnssImportProgressRow()
    {
        m_name->setTextFormat(Qt::PlainText);
        m_name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        m_phaseLabel->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        setLayout(Padded(Column({Row({Grow(m_name), m_phaseLabel}), m_bar}), 0, 3));
        setState({}, "空闲", 0);
    }

    /// A negative percent is unknown.
    void setState(const QString& path, const QString& phase, int percent)
    {
        if (std::tie(path, phase, percent) == std::tie(m_path, m_phase, m_percent))
            return;
        std::tie(m_path, m_phase, m_percent) = std::tie(path, phase, percent);
        m_unchanged.start();
        m_name->setText(path.isEmpty() ? "等待文件" : QFileInfo(path).fileName());
        m_name->setToolTip(QDir::toNativeSeparators(path));
        m_phaseLabel->setToolTip(phase);
        SetProgressLazily(*m_bar, std::clamp(percent, 0, 100), percent < 0 ? 0 : 100);
        showWaitText();
    }

    void showWaitText()
    {
        const qint64 seconds = m_unchanged.elapsed() / 1000;
        const bool waits = !m_path.isEmpty() && m_phase != u"已完成" && seconds > QuietSeconds;
        m_phaseLabel->setText(
            waits ? QString("%1 · 已等待 %2 秒").arg(m_phase, QString::number(seconds)) : m_phase);
    }

private:
    QLabel* m_name = Named("gnssImportFileName", new QLabel);
    QLabel* m_phaseLabel = Named("gnssImportFilePhase", new QLabel);
    QProgressBar* m_bar = Named("gnssImportFileProgress", new QProgressBar);
    QString m_path;
    QString m_phase;
    int m_percent = 0;
    QElapsedTimer m_unchanged;
};

GnssImportProgressDialog::GnssImportProgressDialog(QWidget* parent, int fileCount)
    : GnssJobDialog(parent, "导入观测数据", "取消"), m_fileCount(fileCount),
      m_phase(BoldLabel("正在准备观测数据！")),
      m_count(new QLabel(QString("已完成 0/%1").arg(fileCount))),
      m_total(Named("gnssImportTotal", new QProgressBar))
{
    setObjectName("gnssObservationImportProgress");
    setWindowModality(Qt::WindowModal);
    m_total->setValue(0);
    auto* lines = Column({BoldLabel("总进度"), Row({Grow(m_phase), m_count}), m_total});
    lines->setContentsMargins(16, 12, 16, 12);
    lines->setSpacing(6);
    setLayout(lines);

    auto* ticks = new QTimer(this);
    for (int index = 0; index < RowCount; ++index) {
        m_rows[index] = Named(QString("gnssImportFileRow%1").arg(index), new GnssImportProgressRow);
        lines->addWidget(m_rows[index]);
        m_rows[index]->setVisible(index < fileCount);
        connect(ticks, &QTimer::timeout, m_rows[index], &GnssImportProgressRow::showWaitText);
    }
    auto* elapsed = new ElapsedLabel("总耗时 ", ElapsedLabel::HoursMinutesSeconds);
    lines->addWidget(elapsed);
    lines->addWidget(buttonBox());
    elapsed->start();
    ticks->start(500);
    fitHeight();
}

void GnssImportProgressDialog::report(const JqService::ImportProgress& progress)
{
    if (m_canceling)
        return;
    if (!progress.path.empty()) {
        if (!progress.text.empty() && cancelButton()->isEnabled()) // else the project is saved
            m_phase->setText("正在处理观测文件");
        return reportFile(ToQString(progress.path), ToQString(progress.text), progress.percent);
    }
    m_count->setText(QString("已完成 %1/%2").arg(progress.finishedFiles).arg(m_fileCount));
    m_phase->setText(ToQString(progress.text));
    SetProgressLazily(*m_total, std::clamp(progress.percent, m_total->value(), 100));
}

void GnssImportProgressDialog::reportFile(const QString& path, const QString& phase, int percent)
{
    const bool done = phase.isEmpty();
    auto slot = std::ranges::find(m_rowPaths, path);
    if (slot == m_rowPaths.end() && !done)
        slot = std::ranges::find(m_rowPaths, QString());
    if (slot == m_rowPaths.end())
        return;
    *slot = done ? QString() : path;
    m_rows[slot - m_rowPaths.begin()]->setState(path, done ? "已完成" : phase,
                                                done ? 100 : percent);
}

void GnssImportProgressDialog::showFinalStep(const char* text, int percent)
{
    cancelButton()->setEnabled(false);
    report({.text = text, .percent = percent, .finishedFiles = m_fileCount});
}

void GnssImportProgressDialog::showCanceling()
{
    m_canceling = true;
    cancelButton()->setEnabled(false);
    cancelButton()->setText("正在取消…");
    m_phase->setText("正在取消，等待后台任务退出");
}

} // namespace DuVazuVa
