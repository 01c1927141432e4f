#include "road/StationOffsetDialog.h"

#include "road/RoadSurveyWorkflow.h"

#include <QDoubleSpinBox>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

StationOffsetDialog::StationOffsetDialog(QWidget* parent)
    : RoadToolDialog(parent),
      m_file(fileField({"选择横断面文件", "横断面文件(*.HDM *.hdm *.TDM *.tdm);;所有文件(*.*)",
                        "RoadSurvey/StationOffset"})),
      m_offset(numberField(-9999999, 9999999, 3, 0))
{
    setWindowTitle("桩号加值");
    resize(700, 450);
    setBody(Form({{"横断面文件:", m_file}, {"加值:", Row({m_offset, Stretch()})}}), "执行加值",
            "保存结果", textView("结果:"));
}

void StationOffsetDialog::onRun()
{
    if (requireFile(m_file, "请先选择横断面文件"))
        showResult(
            RoadSurveyWorkflow::OffsetStations({m_file->path().toStdString(), m_offset->value()}),
            "桩号加值完成");
}

RoadToolDialog::SaveTarget StationOffsetDialog::saveTarget() const
{
    return {crossSectionSaveChooser("保存横断面文件", "RoadSurvey/StationOffsetOutput"),
            "请先执行桩号加值", "桩号加值结果"};
}

} // namespace Jq
