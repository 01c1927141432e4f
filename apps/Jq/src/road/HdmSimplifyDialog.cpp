#include "road/HdmSimplifyDialog.h"

#include "road/RoadSurveyWorkflow.h"

#include <QComboBox>
#include <QSpinBox>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

HdmSimplifyDialog::HdmSimplifyDialog(Mode mode, QWidget* parent)
    : RoadToolDialog(parent), m_mode(new QComboBox), m_file(fileField({})),
      m_threshold(numberField(0.001, 100, 3, 0.1)), m_spacing(new QSpinBox)
{
    resize(800, 500);
    m_mode->addItems({"横断面HDM抽稀", "纵断面DMX抽稀"});
    m_mode->setCurrentIndex(mode);
    m_threshold->setSingleStep(0.01);
    m_spacing->setRange(1, 1000);
    m_spacing->setValue(20);
    auto* inputs = Form({
        {"抽稀模式:", Row({m_mode, Stretch()})},
        {"文件:", m_file},
        {"抽稀阈值:", Row({m_threshold, "DMX桩号间距:", m_spacing, Stretch()})},
    });
    setBody(inputs, "执行抽稀", "保存结果", textView("抽稀结果:"));
    connect(m_mode, &QComboBox::currentIndexChanged, this, &HdmSimplifyDialog::showMode);
    showMode();
}

void HdmSimplifyDialog::showMode()
{
    const bool groundLine = m_mode->currentIndex() == GroundLine;
    setWindowTitle(groundLine ? "纵断面抽稀" : "横断面抽稀");
    m_spacing->setEnabled(groundLine);
    m_file->setChooser(groundLine ? projectChooser("RoadSurvey/DmxSimplify")
                                  : crossSectionChooser("RoadSurvey/HdmSimplify"));
}

void HdmSimplifyDialog::onRun()
{
    if (!requireFile(m_file, "请先选择文件"))
        return;
    const auto result = RoadSurveyWorkflow::SimplifyCrossSections(
        {m_file->path().toStdString(), m_threshold->value(), double(m_spacing->value()),
         m_mode->currentIndex() == GroundLine});
    showResult(
        result,
        QString("抽稀完成: 原始%1点 → 抽稀后%2点").arg(result.countBefore).arg(result.countAfter));
}

RoadToolDialog::SaveTarget HdmSimplifyDialog::saveTarget() const
{
    const Chooser groundLine{"保存抽稀结果", "地面线文件(*.DMX);;所有文件(*.*)",
                             "RoadSurvey/DmxSimplifyOutput"};
    return {m_mode->currentIndex() == GroundLine
                ? groundLine
                : crossSectionSaveChooser("保存抽稀结果", "RoadSurvey/HdmSimplifyOutput"),
            "请先执行抽稀", "抽稀结果"};
}

} // namespace Jq
