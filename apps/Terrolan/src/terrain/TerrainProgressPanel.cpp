#include "terrain/TerrainProgressPanel.h"

#include "forms/Layouts.h"

#include <QProgressBar>

namespace Terrolan {

namespace {

void SetBar(QProgressBar* bar, int value, int maximum, const char* format)
{
    bar->setRange(0, maximum);
    bar->setValue(std::clamp(value, 0, maximum));
    bar->setFormat(format);
}

} // namespace

TerrainProgressPanel::TerrainProgressPanel(QWidget* parent)
    : QWidget(parent), m_overall(new QProgressBar), m_stage(new QProgressBar)
{
    setLayout(RoVuzizUi::Padded(RoVuzizUi::Column({m_overall, m_stage}), 0));
    reset();
}

void TerrainProgressPanel::reset()
{
    SetBar(m_overall, 0, 100, "总进度 %p%");
    SetBar(m_stage, 0, 1, "0% (0/0)");
}

void TerrainProgressPanel::showProgress(int percent, JqDomain::TerrainConversionStage stage,
                                        int done, int total)
{
    using enum JqDomain::TerrainConversionStage;
    SetBar(m_overall, percent, 100, "总进度 %p%");
    if (stage >= FinestLevelTiles && stage <= PackageWriting && total >= 1)
        SetBar(m_stage, done, total, "%p% (%v/%m)");
    else
        SetBar(m_stage, percent, 100, "%p%");
}

void TerrainProgressPanel::showSuccess()
{
    const int maximum = m_stage->maximum();
    SetBar(m_overall, 100, 100, "总进度 100%");
    SetBar(m_stage, maximum, maximum, maximum < 2 ? "100% (0/0)" : "%p% (%v/%m)");
}

void TerrainProgressPanel::showEnd(const QString& text)
{
    m_overall->setFormat(text);
    m_stage->setFormat(text);
}

} // namespace Terrolan
