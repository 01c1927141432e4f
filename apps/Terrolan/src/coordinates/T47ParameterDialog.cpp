#include "coordinates/T47ParameterDialog.h"

#include "app/SuiteApplication.h"
#include "coordinates/CoordIconEngine.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/OnePointPage.h"
#include "coordinates/PlaneDeformationPage.h"
#include "forms/CommandButton.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"

#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>
#include <QToolBar>

namespace Terrolan {

using namespace RoVuzizUi;

T47ParameterDialog::T47ParameterDialog(QWidget* parent)
    : QDialog(parent), m_page(new CoordinatePage({"控制点点对", "文件坐标转换", "单点坐标转换"}))
{
    setWindowTitle("T47 参数计算");
    setModal(true);
    PlaceOnScreen(*this, {1360, 860}, {1200, 600});
    m_page->layout()->setContentsMargins({});
    setLayout(Padded(Column({makeToolBar(), Grow(m_page)}), 8, 8));
    addTableButtons();

    LogPane* log = &m_page->context().log;
    log->setFixedHeight(150);
    m_page->addBelowLog(Row({Stretch(), CommandButton("清空日志", log, &LogPane::clear)}));

    // Enter ends a number; it must not press whichever button comes first.
    for (auto* button : findChildren<QPushButton*>())
        button->setAutoDefault(false);
}

void T47ParameterDialog::showPage(int index)
{
    index = std::clamp(index, 0, m_page->tabs().count() - 1);
    if (QAction* toggle = m_tabToggles.value(index))
        toggle->setChecked(true);
    m_page->tabs().setCurrentIndex(index);
}

void T47ParameterDialog::reject()
{
    if (MayDiscard(this, "关闭 T47 参数计算", m_page->unsavedWork()))
        QDialog::reject();
}

QToolBar* T47ParameterDialog::makeToolBar()
{
    using enum IconKind;
    using Page = CoordinatePage;
    auto* bar = new QToolBar;
    bar->setMovable(false);
    bar->setFloatable(false);
    bar->setIconSize({24, 24});
    bar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    const auto add = [&](const char* text, IconKind icon, void (Page::*command)() = nullptr) {
        QAction* action = bar->addAction(CoordIcon(this, icon), text);
        if (command)
            connect(action, &QAction::triggered, m_page, command);
        return action;
    };

    CoordinateActions actions;
    add("导入控制点对", ImportPoints, &Page::importControlPointPairs);
    actions.calculate = add("参数计算", Calculate, &Page::calculateT47Parameters);
    actions.apply = add("应用于本项目", Apply, &Page::applyParametersToProject);
    actions.saveAs = add("参数另存为", Save, &Page::saveParametersAs);
    add("导入参数", ImportParameters, &Page::importT47Parameters);
    bar->addSeparator();
    add("导入计算点", ImportTable, &Page::importCalculationPoints);
    actions.forward = add("坐标计算", Forward, &Page::convertForward);
    actions.inverse = add("坐标反算", Inverse, &Page::convertInverse);
    actions.savePoints = add("保存计算点", SaveTable, &Page::saveCalculationPoints);
    bar->addSeparator();
    addOptionalTab(add("投影变形", Segment), new PlaneDeformationPage(m_page->context()));
    addOptionalTab(add("一点一方向", OnePoint), new OnePointPage(m_page->context()));
    bar->addSeparator();
    connect(add("帮助", About), &QAction::triggered, this, &T47ParameterDialog::showHelp);
    m_page->setActions(actions);
    return bar;
}

void T47ParameterDialog::addOptionalTab(QAction* toggle, QWidget* tab)
{
    QTabWidget* tabs = &m_page->tabs();
    const int index = tabs->addTab(tab, toggle->text());
    tabs->setTabVisible(index, false);
    toggle->setCheckable(true);
    m_tabToggles[index] = toggle;
    connect(toggle, &QAction::toggled, tabs, [tabs, index](bool on) {
        tabs->setTabVisible(index, on);
        if (on)
            tabs->setCurrentIndex(index);
    });
}

void T47ParameterDialog::addTableButtons()
{
    auto* hint =
        new QLabel("通过工具栏的“导入计算点 / 坐标计算 / 坐标反算 / 保存计算点”完成批量坐标转换。"
                   "可直接手工编辑表格，也可从 xlsx/csv/txt 导入。");
    hint->setWordWrap(true);
    ConversionPage& conversion = m_page->conversionPage();
    static_cast<QVBoxLayout*>(conversion.layout())->insertWidget(0, hint);

    PointTable* table = &conversion.table();
    conversion.addBeforeOptions(
        Row({CommandButton("新增一行", table, &PointTable::addRow),
             CommandButton("删除选中", table, &PointTable::removeSelectedRows),
             CommandButton("清空表格", table, &PointTable::removeAllRows), Spacing{12}}));
}

void T47ParameterDialog::showHelp()
{
    QMessageBox::information(this, "帮助",
                             "请先导入控制点或参数文件，再执行参数计算、批量转换或单点转换。");
    m_page->context().log.appendLog("已打开 T47 参数计算帮助说明。");
}

} // namespace Terrolan
