#include "road/JdToRtkDialog.h"

#include "road/RoadSurveyWorkflow.h"

#include <QCheckBox>
#include <QDoubleSpinBox>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

JdToRtkDialog::JdToRtkDialog(QWidget* parent)
    : RoadToolDialog(parent), m_project(fileField(projectChooser("RoadSurvey/PrjFile"))),
      m_wholeRoute(new QCheckBox("全路线")), m_start(numberField(0, 9999999, 2, 0)),
      m_end(numberField(0, 9999999, 2, 0))
{
    setWindowTitle("交点JD→中海达RTK手簿（线元法）");
    resize(750, 500);
    for (QWidget* field : {m_start, m_end})
        connect(m_wholeRoute, &QCheckBox::toggled, field, &QWidget::setDisabled);
    m_wholeRoute->setChecked(true);
    auto* inputs = Form({
        {"项目文件:", m_project},
        {{}, Row({m_wholeRoute, "起点桩号:", m_start, "终点桩号:", m_end, Stretch()})},
    });
    setBody(inputs, "生成RTK手簿", "保存手簿", textView("输出:"));
}

void JdToRtkDialog::onRun()
{
    if (!requireFile(m_project, "请先选择输入文件"))
        return;
    showResult(RoadSurveyWorkflow::JdToRtkLineElements({m_project->path().toStdString(),
                                                        m_wholeRoute->isChecked(), m_start->value(),
                                                        m_end->value()}),
               "RTK手簿生成完成");
}

RoadToolDialog::SaveTarget JdToRtkDialog::saveTarget() const
{
    return {{"保存RTK手簿", "文本文件(*.txt);;所有文件(*.*)", "RoadSurvey/RtkOutput"},
            "请先生成RTK手簿",
            "RTK手簿"};
}

} // namespace Jq
