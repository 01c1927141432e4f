#include "flightlayers/FlightLayerPanels.h"

#include "forms/Layouts.h"

#include <QHeaderView>
#include <QSplitter>

namespace Terrolan {
namespace {

using namespace RoVuzizUi;

void SetUpLength(QDoubleSpinBox& box, int decimals, double least, double most, double step,
                 double value)
{
    box.setDecimals(decimals);
    box.setRange(least, most);
    box.setSingleStep(step);
    box.setValue(value);
    box.setSuffix(" 米");
}

/// For texts with paths in them, which must not widen their panel.
void FitIntoPanel(QLabel& label)
{
    label.setTextFormat(Qt::PlainText);
    label.setWordWrap(true);
    label.setTextInteractionFlags(Qt::TextSelectableByMouse);
    label.setSizePolicy(QSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred));
}

} // namespace

FlightProjectPanel::FlightProjectPanel()
{
    setLayout(
        Padded(Column({
                   Group("点云目录与架次",
                         Column({Row({Grow(path), choose}), "实际架次：", sorties, detail,
                                 Form({{"重叠统计网格：", gridSize}}), Row({start, cancel})})),
                   Grow(Group("项目—架次—航迹/航带", tree)),
               }),
               4));
    path->setReadOnly(true);
    path->setPlaceholderText("选择目录后递归搜索 *.las、*.jlas 和 *sbet.out");
    sorties->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    FitIntoPanel(*detail);
    SetUpLength(*gridSize, 1, 1, 50, 1, 5);
    tree->setHeaderLabels({"对象", "抽样点"});
    tree->header()->setStretchLastSection(false);
    tree->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    tree->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
}

FlightViewPanel::FlightViewPanel()
{
    QWidget* container = createWindowContainer(view);
    container->setFocusPolicy(Qt::StrongFocus);
    container->setMinimumSize(420, 120);
    chart->setMinimumHeight(100);
    auto* pictures = new QSplitter(Qt::Vertical);
    pictures->addWidget(container);
    pictures->addWidget(chart);
    pictures->setStretchFactor(0, 3);
    pictures->setStretchFactor(1, 1);
    pictures->setSizes({600, 250});
    setLayout(Padded(Column({
                         Row({"显示状态：", displayState, Spacing{12}, "剖面总宽度：", profileWidth,
                              pick, Stretch()}),
                         Row({measure, highlight, Spacing{12}, Grow(hint)}),
                         Grow(pictures),
                     }),
                     0, 3));
    displayState->addItems({"原始诊断", "改正后（只读预览）"});
    SetUpLength(*profileWidth, 2, 0.01, 100, 0.05, 0.2);
    pick->setCheckable(true);
    measure->setCheckable(true);
    highlight->setTextFormat(Qt::PlainText);
    FitIntoPanel(*hint);
}

void FlightViewPanel::showHighlight(const QString& text, const QColor& color) const
{
    highlight->setText(text);
    highlight->setStyleSheet(
        color.isValid()
            ? QString(
                  "QLabel { background:#1f2937; color:%1; border:1px solid %1; font-weight:600; padding:2px 8px; }")
                  .arg(color.name())
            : "");
}

FlightResultPanel::FlightResultPanel()
{
    setLayout(
        Padded(Column({Grow(Group("诊断结论", conclusion)),
                       Grow(Group("稳定局部平面法向残差", pairs)), Group("资源预算", resources)}),
               4));
    conclusion->setReadOnly(true);
    pairs->setHorizontalHeaderLabels(
        {"航带对", "有效曲面", "中位法向差", "MAD", "RMSE", "P95", "曲面粗糙度"});
    pairs->setEditTriggers(QAbstractItemView::NoEditTriggers);
    pairs->setSelectionBehavior(QAbstractItemView::SelectRows);
    pairs->verticalHeader()->hide();
    pairs->resizeColumnsToContents();
    resources->setWordWrap(true);
    reset("等待分析");
}

void FlightResultPanel::reset(const QString& text) const
{
    conclusion->setPlainText(text);
    pairs->setRowCount(0);
    resources->setText("任务开始时自动读取电脑配置");
}

FlightMonitorPanel::FlightMonitorPanel() : QGroupBox("处理监测")
{
    setLayout(Column({Row({status, Grow(progress)}), log}));
    progress->setValue(0);
    log->setMaximumBlockCount(500);
    log->setMaximumHeight(90);
}

void FlightMonitorPanel::appendLog(const QString& text) const
{
    if (const QString line = text.simplified(); !line.isEmpty())
        log->appendLog(line);
}

} // namespace Terrolan
