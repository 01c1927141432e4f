#include "road/RoadKmlDialog.h"

#include "forms/KeptValues.h"
#include "forms/WaitCursor.h"
#include "road/HintcadReaders.h"
#include "road/RoadSurveyWorkflow.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QFileInfo>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

namespace {

JobData DataOf(const QString& projectPath)
{
    const auto project = JqIO::ReadHintcadProject(projectPath.toStdString());
    std::vector<JqDomain::UCoordinatePoint> corners;
    for (const auto& element : JqIO::ReadHintcadPlanElements(project.planFilePath)) {
        corners.push_back({element.startX, element.startY, 0});
        corners.push_back({element.endX, element.endY, 0});
    }
    return JobData::OfFile(
        projectPath, JqAlgorithm::PlaceOfPoints(corners, JqDomain::CoordinateKind::Plane, 0, 0));
}

} // namespace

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
    KeptValues kept;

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
    m->kept.add(m->t47, "坐标参数文件 %1");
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
    connect(m->project, &PathField::pathChosen, this,
            [this](const QString& path) { m->kept.showData(DataOf(path)); });
    connect(&m->kept, &KeptValues::takenOver, this, &RoadKmlDialog::logWarning);
}

RoadKmlDialog::~RoadKmlDialog() = default;

void RoadKmlDialog::onRun()
{
    if (!requireFile(m->project, "请先选择纬地项目文件") ||
        !requireFile(m->t47, "请先选择T47参数文件"))
        return;
    m->kept.noteResult();
    const WaitCursor waiting;
    showResult(RoadSurveyWorkflow::GenerateRoadKml(m->request()),
               "KML生成完成" + m->kept.madeWith());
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
