#include "road/RoadKmlDialog.h"

#include "forms/WaitCursor.h"
#include "hub/KeptT47File.h"
#include "road/RoadSurveyWorkflow.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QFileInfo>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

struct RoadKmlDialog::Impl {
    PathField* project = fileField(projectChooser("RoadSurvey/KmlPrj"));
    PathField* t47 =
        fileField({"选择T47参数文件", "T47参数文件(*.T47);;所有文件(*.*)", "RoadSurvey/KmlT47"});
    QDoubleSpinBox* interval = numberField(1, 10000, 2, 20);
    QCheckBox* limitRange = new QCheckBox("限定起止桩号");
    QDoubleSpinBox* start = numberField(0, 9999999, 3, 0);
    QDoubleSpinBox* end = numberField(0, 9999999, 3, 0);
    QCheckBox* heights = new QCheckBox("计算高程");
    QCheckBox* absolute = new QCheckBox("海拔高模式(abs)");
    QCheckBox* kilometres = new QCheckBox("公里桩");
    QCheckBox* features = new QCheckBox("要素桩");
    QCheckBox* hundreds = new QCheckBox("百米桩");
    QCheckBox* centreLine = new QCheckBox("中线");
    QCheckBox* markerLines = new QCheckBox("标注线");
    KeptT47File keptT47;

    JqDomain::GenerateRoadKmlRequest request() const
    {
        return {.projectPath = project->path().toStdString(),
                .t47Path = t47->path().toStdString(),
                .interval = interval->value(),
                .computeHeight = heights->isChecked(),
                .parts = {kilometres->isChecked(), features->isChecked(), hundreds->isChecked(),
                          centreLine->isChecked(), markerLines->isChecked(),
                          heights->isChecked() && absolute->isChecked()},
                .limitRange = limitRange->isChecked(),
                .startStation = start->value(),
                .endStation = end->value()};
    }
};

RoadKmlDialog::RoadKmlDialog(QWidget* parent) : RoadToolDialog(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("路线生成KML");
    resize(800, 600);
    for (QCheckBox* box :
         {m->heights, m->kilometres, m->features, m->hundreds, m->centreLine, m->markerLines})
        box->setChecked(true);
    for (QWidget* field : {m->start, m->end}) {
        field->setEnabled(false);
        connect(m->limitRange, &QCheckBox::toggled, field, &QWidget::setEnabled);
    }
    connect(m->heights, &QCheckBox::toggled, m->absolute, &QWidget::setEnabled); // else all at 0
    auto* inputs = Column({
        Form({{"纬地项目文件:", m->project},
              {"坐标参数文件:", m->t47},
              {"桩号间距(m):", Row({m->interval, Stretch()})}}),
        Row({m->limitRange, "起点:", m->start, "终点:", m->end, Stretch()}),
        Row({m->heights, m->absolute, Stretch()}),
        Row({m->kilometres, m->features, m->hundreds, Stretch()}),
        Row({m->centreLine, m->markerLines, Stretch()}),
    });
    setBody(inputs, "生成KML", "保存KML", textView("KML输出:"));
    connect(m->project, &PathField::pathChosen, this, &RoadKmlDialog::nameKeptT47);
    connect(m->t47, &PathField::pathChosen, this, [this] { m->keptT47.noteChosen(); });
}

RoadKmlDialog::~RoadKmlDialog() = default;

void RoadKmlDialog::nameKeptT47(const QString& project)
{
    const QString t47 = m->t47->path();
    if (m->keptT47.isDoubtful(t47, project))
        showError("坐标参数文件仍是上一条路线的，请核对：" + QFileInfo(t47).fileName());
}

void RoadKmlDialog::onRun()
{
    if (!requireFile(m->project, "请先选择纬地项目文件") ||
        !requireFile(m->t47, "请先选择T47参数文件"))
        return;
    m->keptT47.noteUsed(m->t47->path(), m->project->path());
    const WaitCursor waiting;
    showResult(RoadSurveyWorkflow::GenerateRoadKml(m->request()), "KML生成完成");
}

RoadToolDialog::SaveTarget RoadKmlDialog::saveTarget() const
{
    return {{"保存KML文件", "KML文件(*.kml);;所有文件(*.*)", "RoadSurvey/KmlOutput"},
            "请先生成KML",
            "KML文件",
            SaveTarget::Utf8,
            "KML已保存"};
}

} // namespace Jq
