#include "profile/PointCloudProfilePanel.h"

#include "forms/Layouts.h"

#include <QDoubleSpinBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

namespace Terrolan {

using namespace RoVuzizUi;

namespace {

constexpr char PanelStyle[] =
    "QWidget#pointCloudProfilePanel { background-color: #151b23; border-top: 1px solid #3d4857; }"
    "QLabel { color: #d7dde7; }"
    "QPushButton { min-height: 24px; padding: 2px 10px; }";

constexpr int ChartHeight = 260;

QDoubleSpinBox* MakeWidthBox()
{
    auto* box = new QDoubleSpinBox;
    box->setRange(0.01, 100);
    box->setDecimals(2);
    box->setSingleStep(0.05);
    box->setValue(0.2);
    box->setSuffix(" m");
    box->setToolTip("沿剖面中心线两侧筛选点云的总宽度");
    return box;
}

} // namespace

PointCloudProfilePanel::PointCloudProfilePanel(QWidget* parent)
    : QWidget(parent), m_width(MakeWidthBox()), m_measure(new QPushButton("剖面量距")),
      m_prompt(new QLabel("请选择剖面起点")), m_progress(new QProgressBar), m_legend(new QLabel),
      m_chart(new ProfileChartWidget)
{
    using Self = PointCloudProfilePanel;
    setObjectName("pointCloudProfilePanel");
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet(PanelStyle);
    const auto button = [this](const char* text, void (Self::*signal)()) {
        auto* made = new QPushButton(text);
        connect(made, &QPushButton::clicked, this, signal);
        return made;
    };
    auto* title = new QLabel("点云剖面");
    QFont bold = font();
    bold.setBold(true);
    title->setFont(bold);
    m_measure->setCheckable(true);
    m_prompt->setTextFormat(Qt::PlainText);
    // A long message takes more lines, but must not widen the window.
    m_prompt->setWordWrap(true);
    m_prompt->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_progress->setFixedWidth(140);
    m_legend->setTextFormat(Qt::RichText);
    m_legend->setWordWrap(true);
    m_chart->setPointCloudProfileMode(true);

    auto* tools =
        Row({title, Spacing{8}, "剖面宽度", m_width, button("重新绘制", &Self::redrawRequested),
             m_measure, button("清除", &Self::clearRequested),
             button("关闭", &Self::closeRequested), Grow(m_prompt), m_progress});
    setLayout(Padded(Column({Padded(tools, 0, 6), m_legend, Grow(m_chart)}), 0, 4));
    layout()->setContentsMargins(6, 5, 6, 5);

    connect(m_measure, &QPushButton::toggled, this, &Self::setPointCloudProfileMeasuring);
    hideProgress();
    clearProfile();
}

void PointCloudProfilePanel::setPrompt(const QString& text)
{
    m_prompt->setText(text);
}

void PointCloudProfilePanel::setLegend(const std::vector<LegendEntry>& entries)
{
    QStringList items;
    for (const auto& [name, colorIndex] : entries) {
        const QColor color(ToRgb(JqAlgorithm::PointCloudLayerColor(colorIndex)));
        items << QString("<span style='color:%1'>■</span> %2")
                     .arg(color.name(), name.toHtmlEscaped());
    }
    m_legend->setText(items.join(" &nbsp; "));
    m_legend->setVisible(!items.isEmpty());
    // Its room is the chart's, so that the view above stays as it is.
    const int room = items.isEmpty() ? 0 : m_legend->sizeHint().height() + layout()->spacing();
    m_chart->setMinimumHeight(ChartHeight - room);
}

void PointCloudProfilePanel::showProgress(int percent)
{
    m_progress->setValue(percent);
    m_progress->show();
}

void PointCloudProfilePanel::hideProgress()
{
    m_progress->hide();
}

void PointCloudProfilePanel::showProfile(const JqDomain::PointCloudProfileResult& result)
{
    m_chart->setPointCloudProfile(result);
    allowMeasuring(!result.points.empty());
}

void PointCloudProfilePanel::clearProfile()
{
    m_chart->clearProfile();
    setLegend({});
    allowMeasuring(false);
}

void PointCloudProfilePanel::allowMeasuring(bool allowed)
{
    m_measure->setEnabled(allowed);
    if (!allowed)
        m_measure->setChecked(false);
}

void PointCloudProfilePanel::setPointCloudProfileMeasuring(bool on)
{
    m_chart->setMeasureMode(on);
    if (on)
        setPrompt("在下方剖面中依次选择两个点进行量距");
}

} // namespace Terrolan
