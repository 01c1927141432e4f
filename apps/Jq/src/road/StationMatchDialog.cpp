#include "road/StationMatchDialog.h"

#include "road/RoadSurveyWorkflow.h"

#include <QComboBox>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

StationMatchDialog::StationMatchDialog(Mode mode, QWidget* parent)
    : RoadToolDialog(parent), m_mode(new QComboBox),
      m_sections(fileField(crossSectionChooser("RoadSurvey/StationMatchHdm"))),
      m_groundLine(fileField({"选择地面线文件", "地面线文件(*.DMX *.dmx);;所有文件(*.*)",
                              "RoadSurvey/StationMatchDmx"}))
{
    resize(750, 500);
    connect(m_mode, &QComboBox::currentTextChanged, this, &QWidget::setWindowTitle);
    m_mode->addItems({"纵横桩号配对", "根据地面线抽稀横断面"});
    m_mode->setCurrentIndex(mode);
    auto* inputs = Form({
        {"处理模式:", Row({m_mode, Stretch()})},
        {"横断面文件:", m_sections},
        {"地面线文件:", m_groundLine},
    });
    setBody(inputs, "执行", "保存结果", textView("结果:"));
}

void StationMatchDialog::onRun()
{
    const QString warning = "请先选择横断面文件和地面线文件";
    if (!requireFile(m_sections, warning) || !requireFile(m_groundLine, warning))
        return;
    const auto result = RoadSurveyWorkflow::MatchStations(
        {m_sections->path().toStdString(), m_groundLine->path().toStdString(),
         m_mode->currentIndex() == ThinByGroundLine});
    showResult(result,
               QString("处理完成: 原始%1 → 结果%2").arg(result.countBefore).arg(result.countAfter));
}

RoadToolDialog::SaveTarget StationMatchDialog::saveTarget() const
{
    return {crossSectionSaveChooser("保存横断面文件", "RoadSurvey/StationMatchOutput"),
            "请先执行处理", "处理结果"};
}

} // namespace Jq
