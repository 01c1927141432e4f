#include "road/StationCalcDialog.h"

#include "forms/WaitCursor.h"
#include "road/RoadSurveyWorkflow.h"
#include "road/StationTableModel.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QHeaderView>
#include <QTableView>

namespace Jq {

using namespace RoVuzizUi;
using JqWorkflow::RoadSurveyWorkflow;

StationCalcDialog::StationCalcDialog(QWidget* parent)
    : RoadToolDialog(parent), m_project(fileField(projectChooser("RoadSurvey/Prj"))),
      m_interval(numberField(0.1, 100000, 1, 20)), m_heights(new QCheckBox("计算设计高程")),
      m_stations(new StationTableModel(this))
{
    setWindowTitle("逐桩坐标计算");
    resize(900, 600);
    m_heights->setChecked(true);
    auto* table = new QTableView;
    table->setModel(m_stations);
    table->setAlternatingRowColors(true);
    table->horizontalHeader()->setDefaultSectionSize(130);
    table->horizontalHeader()->setStretchLastSection(true);
    setBody(Form({{"纬地项目文件:", m_project},
                  {"逐桩间距(m):", Row({m_interval, m_heights, Stretch()})}}),
            "逐桩计算", "导出CSV", table);
}

void StationCalcDialog::onRun()
{
    if (!requireFile(m_project, "请先选择纬地项目文件"))
        return;
    emit logInfo("开始逐桩坐标计算");
    const WaitCursor waiting;
    auto result = RoadSurveyWorkflow::StationCoordinates(
        {m_project->path().toStdString(), m_interval->value(), m_heights->isChecked()});
    if (!result.success)
        return showError(ToQString(result.message));
    m_stations->setStations(std::move(result.stations));
    showText(ToQString(result.csvText),
             QString("逐桩坐标计算完成，共 %1 个桩号").arg(m_stations->rowCount()));
    if (!result.message.empty())
        showError(ToQString(result.message));
}

void StationCalcDialog::forgetResult()
{
    RoadToolDialog::forgetResult();
    m_stations->setStations({});
}

RoadToolDialog::SaveTarget StationCalcDialog::saveTarget() const
{
    return {{"导出逐桩坐标", "CSV文件(*.csv);;所有文件(*.*)", "RoadSurvey/CsvExport"},
            "请先执行逐桩计算",
            "逐桩坐标",
            SaveTarget::Csv,
            "逐桩坐标已导出"};
}

} // namespace Jq
