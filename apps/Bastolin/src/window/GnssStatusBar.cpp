#include "window/GnssStatusBar.h"

#include "window/GnssStateController.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

namespace DuVazuVa {
namespace {

QString StateText(const GnssStateController& state)
{
    if (state.isOpening())
        return "正在校验工程缓存，暂不可计算";
    if (!state.hasProject())
        return "请先新建或打开工程";
    if (state.isBusy())
        return "正在计算…";
    const auto mode = state.resultMode(ResultView::Baselines);
    if (!state.currentResult(mode) && state.controller().Result(mode).valid)
        return "数据已修改，待重算";
    return {};
}

} // namespace

GnssStatusBar::GnssStatusBar(GnssStateController& state)
    : m_networkTitle(new QLabel), m_stateLabel(new QLabel), m_progress(new QProgressBar),
      m_cancel(new QPushButton)
{
    m_networkTitle->setObjectName("gnssNetworkTitle");
    m_networkTitle->setTextFormat(Qt::PlainText);
    m_networkTitle->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_stateLabel->setObjectName("gnssStatusLabel");
    m_stateLabel->setContentsMargins(0, 0, 8, 0);
    m_progress->setObjectName("gnssStatusProgress");
    m_progress->setMinimumWidth(180);
    m_progress->setMaximumWidth(280);
    m_progress->setFormat("%v/%m");
    m_cancel->setObjectName("gnssStatusCancel");
    addWidget(m_networkTitle, 1);
    addPermanentWidget(m_stateLabel);
    addPermanentWidget(m_progress);
    addPermanentWidget(m_cancel);
    hideJob();

    connect(m_cancel, &QPushButton::clicked, this, [this] {
        m_cancel->setEnabled(false);
        emit cancelClicked();
    });
    connect(this, &QStatusBar::messageChanged, this, &GnssStatusBar::updateNetworkTitle);
    connect(&state, &GnssStateController::statusMessage, this, &QStatusBar::showMessage);
    connect(&state, &GnssStateController::refreshed, this,
            [this, &state] { setStateText(StateText(state)); });
}

void GnssStatusBar::setNetworkTitle(const QString& text, const QString& toolTip)
{
    m_networkTitle->setText(text);
    m_networkTitle->setToolTip(toolTip);
}

void GnssStatusBar::setNetworkTitleVisible(bool visible)
{
    m_wantsNetworkTitle = visible;
    updateNetworkTitle();
}

// A message is painted in the same place.
void GnssStatusBar::updateNetworkTitle()
{
    m_networkTitle->setVisible(m_wantsNetworkTitle && currentMessage().isEmpty());
}

void GnssStatusBar::setStateText(const QString& text)
{
    m_stateLabel->setText(text);
    m_stateLabel->setVisible(!text.isEmpty());
}

void GnssStatusBar::showJob(bool withPercent, const QString& cancelText)
{
    m_progress->setRange(0, withPercent ? 100 : 0);
    m_progress->setValue(0);
    m_progress->show();
    m_cancel->setText(cancelText);
    m_cancel->setEnabled(true);
    m_cancel->setVisible(!cancelText.isEmpty());
}

void GnssStatusBar::setJobPercent(int percent)
{
    m_progress->setValue(percent);
}

void GnssStatusBar::hideJob()
{
    m_progress->hide();
    m_progress->setRange(0, 100);
    m_cancel->hide();
    m_cancel->setText("取消计算");
}

} // namespace DuVazuVa
