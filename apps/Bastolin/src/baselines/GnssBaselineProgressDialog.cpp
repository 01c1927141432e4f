#include "baselines/GnssBaselineProgressDialog.h"

#include "converter/ElapsedLabel.h"
#include "forms/Layouts.h"
#include "window/NamedWidgets.h"

#include <QProgressBar>

#include <cmath>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

constexpr QStringView Running = u"处理中";

} // namespace

QString ProcessingStageText(const QString& phase)
{
    static const struct {
        QStringList anyOf;
        QString stage;
        QString togetherWith = {};
    } rules[] = {
        {{"补算反向"}, "反向补算"},     {{"条件补算"}, "条件补算"},
        {{"生成残差"}, "生成残差"},     {{"整理"}, "整理结果"},
        {{"分段"}, "分段复核"},         {{"参照", "种子"}, "Lc 参照", "Lc"},
        {{"复算", "重算"}, "重新解算"}, {{"筛", "统计"}, "质量筛选"},
        {{"写入", "保存"}, "保存结果"}, {{"准备", "读取", "初始化"}, "准备数据"},
        {{"多频联合估计"}, "正向解算"},
    };
    const auto has = [&](const QString& word) { return phase.contains(word); };
    for (const auto& rule : rules)
        if (std::ranges::any_of(rule.anyOf, has) && has(rule.togetherWith))
            return rule.stage;
    return "解算中";
}

/// One task with its stage and its seconds, which stand still once it has ended.
class GnssProcessingProgressRow : public QWidget {
public:
    GnssProcessingProgressRow()
    {
        m_thread->setTextFormat(Qt::PlainText);
        m_thread->setFixedWidth(m_thread->fontMetrics().horizontalAdvance("线程 4：GPS01 → GPS04") +
                                8);
        m_bar->setMinimumWidth(200);
        m_bar->setValue(0);
        m_phase->setMinimumWidth(160);
        setLayout(Padded(Row({m_thread, Grow(m_bar), m_phase}), 0));
    }

    void setTaskState(const QString& title, const QString& state, int percent, const QString& phase)
    {
        const bool running = state == Running;
        if (running && (!m_running || title != m_thread->toolTip()))
            m_clock.start();
        else if (!running && m_running)
            m_frozenMs = m_clock.elapsed();
        m_running = running;
        m_stage = running ? ProcessingStageText(phase) : state;

        m_thread->setText(
            m_thread->fontMetrics().elidedText(title, Qt::ElideRight, m_thread->width()));
        m_thread->setToolTip(title);
        m_phase->setToolTip(phase);
        m_bar->setToolTip(phase);
        m_bar->setFormat(state == u"失败" || state == u"已取消" ? state : "%p%");
        SetProgressLazily(*m_bar, std::clamp(percent, 0, 100), running && percent < 0 ? 0 : 100);
        showElapsed();
    }

    void showElapsed()
    {
        if (!m_clock.isValid())
            return;
        const qint64 seconds = (m_running ? m_clock.elapsed() : m_frozenMs) / 1000;
        m_phase->setText(QString("%1 · %2秒").arg(m_stage).arg(seconds));
    }

private:
    QLabel* m_thread = new QLabel;
    QProgressBar* m_bar = Named("gnssWorkerProgress", new QProgressBar);
    QLabel* m_phase = Named("gnssWorkerPhase", new QLabel("空闲"));
    QString m_stage;
    QElapsedTimer m_clock;
    qint64 m_frozenMs = 0;
    bool m_running = false;
};

GnssBaselineProgressDialog::GnssBaselineProgressDialog(QWidget* parent,
                                                       const QHash<QString, QString>& titles)
    : GnssJobDialog(parent, "基线处理", "取消处理"),
      m_total(Named("gnssBaselineTotal", new QProgressBar))
{
    setObjectName("gnssBaselineProgress");
    for (const auto& [id, title] : titles.asKeyValueRange())
        m_tasks.insert(id, {title});

    auto* elapsed = new ElapsedLabel("总耗时 ", ElapsedLabel::HoursMinutesSeconds);
    auto* ticks = new QTimer(this);
    for (auto*& each : m_rows) {
        each = new GnssProcessingProgressRow;
        connect(ticks, &QTimer::timeout, each, &GnssProcessingProgressRow::showElapsed);
    }
    setLayout(Column({QString("总进度（%1 条基线）").arg(titles.size()), m_total, m_rows[0],
                      m_rows[1], m_rows[2], m_rows[3], elapsed, buttonBox()}));
    for (auto* each : m_rows)
        each->hide();
    showTotal();
    elapsed->start();
    ticks->start(250);
    fitHeight();
}

void GnssBaselineProgressDialog::report(const QStringList& taskIds, const QString& state,
                                        int percent, const QString& phase)
{
    for (const QString& id : taskIds)
        if (const auto task = m_tasks.find(id); task != m_tasks.end() && !task->done)
            reportTask(*task, state, percent, phase);
    showTotal();
}

void GnssBaselineProgressDialog::reportTask(Task& task, const QString& state, int percent,
                                            const QString& phase)
{
    task.done = state != Running;
    m_doneCount += task.done;
    if (!task.done && percent >= 0)
        percent = std::min(percent, 99); // until its result is there
    const int counted = task.done ? 100 : percent < 0 ? task.percent : percent;
    m_percentSum += counted - std::exchange(task.percent, counted);

    if (!task.done && task.row < 0)
        task.row = takeFreeRow();
    if (task.row < 0)
        return;
    GnssProcessingProgressRow* shown = m_rows[task.row];
    shown->setTaskState(QString("线程 %1：%2").arg(task.row + 1).arg(task.title), state,
                        state == u"已完成" ? 100 : percent, phase);
    if (shown->isHidden()) {
        shown->show();
        fitHeight();
    }
    m_rowTaken[task.row] = !task.done;
}

int GnssBaselineProgressDialog::takeFreeRow()
{
    const auto free = std::ranges::find(m_rowTaken, false);
    if (free == m_rowTaken.end())
        return -1;
    *free = true;
    return int(free - m_rowTaken.begin());
}

void GnssBaselineProgressDialog::showTotal()
{
    const int count = int(m_tasks.size());
    const int total = count > 0 ? int(std::lround(double(m_percentSum) / count)) : 0;
    SetProgressLazily(*m_total, total);
    m_total->setFormat(QString("总进度 %1%（完成 %2/%3）").arg(total).arg(m_doneCount).arg(count));
}

void GnssBaselineProgressDialog::showSaving()
{
    m_total->setFormat("正在保存工程并更新表格");
    cancelButton()->setEnabled(false);
}

} // namespace DuVazuVa
