#include "coordinates/MainWindow.h"

#include "app/AboutDialog.h"
#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "coordinates/AngleConverterGroup.h"
#include "coordinates/CoordIconEngine.h"
#include "coordinates/DeformationExchangeController.h"
#include "coordinates/OnePointController.h"
#include "coordinates/SegmentationController.h"
#include "forms/Questions.h"
#include "ribbon/RibbonBuilder.h"
#include "theme/RibbonTheme.h"
#include "theme/SuiteTheme.h"

#include <QCloseEvent>
#include <QMenu>
#include <QStatusBar>
#include <QTabWidget>

namespace Pelorin {

using namespace RoVuzizUi;
using enum IconKind;

namespace {

/// The ribbon's first pages belong to the tabs of the same index; the last of them to the rest too.
constexpr int DeformationTab = 1;
constexpr int ConversionTab = 2;

template <class Owner>
std::function<void()> on(Owner* owner, void (Owner::*command)())
{
    return [owner, command] { (owner->*command)(); };
}

} // namespace

struct MainWindow::Impl {
    CoordinatePage* page = new CoordinatePage({"参数计算", "坐标转换", "单点坐标转换"});
    ProjectionDeformPage* deformation = new ProjectionDeformPage(page->context());
    DeformationExchangeController exchange{*page, *deformation};
    SegmentationController segmentation{*page, *deformation};
    OnePointController onePoint{*page};
    CoordinateActions actions;
    SuiteTheme* theme = nullptr;
};

MainWindow::MainWindow(QWidget* parent) : RibbonWindow(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("坐标系统及转换工具");
    PlaceOnScreen(*this, {1360, 700}, {1200, 600});
    m->page->tabs().insertTab(DeformationTab, m->deformation, "投影变形");
    m->page->singlePointPage().addGroup(new AngleConverterGroup);
    setCentralWidget(m->page);
    for (auto* table : findChildren<PointTable*>()) {
        table->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(table, &QWidget::customContextMenuRequested, this,
                [this, table] { showTableContextMenu(table); });
    }

    RibbonBuilder ribbon(this);
    addParameterPage(ribbon);
    addDeformationPage(ribbon);
    addConversionPage(ribbon);
    addGeneralPages(ribbon);
    m->page->setActions(m->actions);
    coupleRibbonAndTabs();
    statusBar()->showMessage("就绪");

    ApplyRibbonLightPalette(this);
    m->theme = AddSuiteThemeGroup(this, ribbon.page("视图"));
    findChild<QAction*>("suiteLightThemeAction")->setIcon(CoordIcon(this, Light));
    findChild<QAction*>("suiteDarkThemeAction")->setIcon(CoordIcon(this, Dark));
}

MainWindow::~MainWindow() = default;

void MainWindow::closeEvent(QCloseEvent* event)
{
    event->setAccepted(MayDiscard(this, "关闭", m->page->unsavedWork()));
}

void MainWindow::applyThemeOption(const QStringList& arguments)
{
    const bool dark = arguments.contains("--theme=dark");
    if (dark || arguments.contains("--theme=light"))
        m->theme->setDarkTheme(dark, false);
}

// clang-format off
void MainWindow::addParameterPage(RibbonBuilder& ribbon)
{
    ribbon.add("参数计算", "控制点", {
        {"import_control_points", "导入控制点对", CoordIcon(this, ImportPoints),
         on(m->page, &CoordinatePage::importControlPointPairs)},
        {"import_parameters", "导入参数", CoordIcon(this, ImportParameters),
         on(m->page, &CoordinatePage::importT47Parameters)},
    });
    const auto added = ribbon.add("参数计算", "参数", {
        {"calculate_parameters", "参数计算", CoordIcon(this, Calculate),
         on(m->page, &CoordinatePage::calculateT47Parameters)},
        {"apply_parameters", "应用于本项目", CoordIcon(this, Apply),
         on(m->page, &CoordinatePage::applyParametersToProject)},
        {"save_parameters", "参数另存为", CoordIcon(this, Save),
         on(m->page, &CoordinatePage::saveParametersAs)},
        {.name = "one_point", .text = "一点一方向", .icon = CoordIcon(this, OnePoint), .checkable = true},
    });
    m->actions.calculate = added[0];
    m->actions.apply = added[1];
    m->actions.saveAs = added[2];
    connect(added[3], &QAction::toggled, &m->onePoint, &OnePointController::setPointRoleMode);
}

void MainWindow::addDeformationPage(RibbonBuilder& ribbon)
{
    using Exchange = DeformationExchangeController;
    constexpr auto medium = QxRibbon::RibbonGroup::Medium;
    const auto added = ribbon.add("投影变形计算", "投影变形", {
        {"import_deformation", "导入", CoordIcon(this, Import),
         on(&m->exchange, &Exchange::importDeformationTable)},
        {"export_deformation", "导出", CoordIcon(this, Export),
         on(&m->exchange, &Exchange::exportDeformationTable)},
        {"to_calculation", "转到参数计算", CoordIcon(this, ToCalculation),
         on(&m->exchange, &Exchange::transferDeformationToParameterCalculation)},
        {"to_conversion", "转到坐标转换", CoordIcon(this, ToConversion),
         on(&m->exchange, &Exchange::transferDeformationToConversion)},
        {"auto_segment", "投影自动分段", CoordIcon(this, Segment),
         on(&m->segmentation, &SegmentationController::toggleAutoSegmentation), {}, medium},
        {"multi_segment", "多段一点一方向", CoordIcon(this, MultiSegment),
         on(&m->segmentation, &SegmentationController::runMultiSegmentOnePointOneDirection),
         {}, medium},
    });
    const auto* table = &m->deformation->table();
    for (QAction* needsRows : added.mid(1, 3)) {
        needsRows->setEnabled(false);
        connect(table, &PointTable::rowsChanged, needsRows,
                [needsRows, table] { needsRows->setEnabled(table->rowCount() > 0); });
    }
}

void MainWindow::addConversionPage(RibbonBuilder& ribbon)
{
    const auto added = ribbon.add("坐标转换", "坐标计算", {
        {"import_points", "导入计算点", CoordIcon(this, ImportTable),
         on(m->page, &CoordinatePage::importCalculationPoints)},
        {"convert_forward", "坐标计算", CoordIcon(this, Forward),
         on(m->page, &CoordinatePage::convertForward)},
        {"convert_inverse", "坐标反算", CoordIcon(this, Inverse),
         on(m->page, &CoordinatePage::convertInverse)},
        {"save_points", "保存计算点", CoordIcon(this, SaveTable),
         on(m->page, &CoordinatePage::saveCalculationPoints)},
    });
    m->actions.forward = added[1];
    m->actions.inverse = added[2];
    m->actions.savePoints = added[3];
}

void MainWindow::addGeneralPages(RibbonBuilder& ribbon)
{
    ribbon.add("编辑", "行操作", {
        {"add_row", "新增行", CoordIcon(this, AddRow), on(this, &MainWindow::addTableRow)},
        {"delete_rows", "删除选中行", CoordIcon(this, DeleteRow),
         on(this, &MainWindow::deleteSelectedRows)},
        {"clear_table", "清空表格", CoordIcon(this, ClearTable), on(this, &MainWindow::clearTable)},
    });
    ribbon.add("帮助", "信息", {
        {"about", "关于", CoordIcon(this, About), [this] { ShowAboutDialog(this); }},
        {"update", "检查更新", CoordIcon(this, Update), [this] { CheckForUpdates(this); }},
    });
}
// clang-format on

void MainWindow::coupleRibbonAndTabs()
{
    auto* tabs = &m->page->tabs();
    connect(ribbonBar(), &QxRibbon::RibbonBar::currentPageChanged, tabs, [tabs](int index) {
        if (index <= ConversionTab)
            tabs->setCurrentIndex(index);
    });
    connect(tabs, &QTabWidget::currentChanged, ribbonBar(), [bar = ribbonBar()](int index) {
        const QSignalBlocker quiet(bar); // or the single point's tab could never be reached
        bar->setCurrentIndex(std::min(index, ConversionTab));
    });
}

PointTable* MainWindow::currentEditableTable() const
{
    const QWidget* shown = m->page->tabs().currentWidget();
    if (shown != m->deformation)
        return shown->findChild<PointTable*>();
    PointTable* segments = &m->deformation->segmentTable();
    return segments->isAncestorOf(focusWidget()) ? segments : &m->deformation->table();
}

void MainWindow::addTableRow()
{
    if (auto* table = currentEditableTable())
        table->addRow();
    else
        m->page->context().log.appendLog("没有可编辑的表格");
}

void MainWindow::deleteSelectedRows()
{
    if (auto* table = currentEditableTable())
        table->removeSelectedRows();
}

void MainWindow::clearTable()
{
    if (auto* table = currentEditableTable())
        table->removeAllRows();
}

void MainWindow::showTableContextMenu(PointTable* table)
{
    using Exchange = DeformationExchangeController;
    auto* menu = new QMenu(table);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [this, menu](const char* text, bool enabled, std::function<void()> run) {
        menu->addAction(text, this, std::move(run))->setEnabled(enabled);
    };
    const bool isDeformation = table == &m->deformation->table();
    const bool hasRows = table->rowCount() > 0;
    const bool hasSelection = table->selectionModel()->hasSelection();
    if (isDeformation) {
        add("导入坐标", true, on(&m->exchange, &Exchange::importDeformationTable));
        add("导出结果", hasRows, on(&m->exchange, &Exchange::exportDeformationTable));
        menu->addSeparator();
    }
    add("新增行", true, on(table, &PointTable::addRow));
    add("删除选中行", hasSelection, on(table, &PointTable::removeSelectedRows));
    menu->addSeparator();
    add("清空表格", hasRows, on(table, &PointTable::removeAllRows));
    if (isDeformation) {
        menu->addSeparator();
        add("转到参数计算", hasRows,
            on(&m->exchange, &Exchange::transferDeformationToParameterCalculation));
        add("转到坐标转换", hasRows, on(&m->exchange, &Exchange::transferDeformationToConversion));
    } else if (table == &m->deformation->segmentTable()) {
        menu->addSeparator();
        add("新增分段", true, on(table, &PointTable::addRow));
        add("删除分段", hasSelection, on(table, &PointTable::removeSelectedRows));
    }
    menu->popup(QCursor::pos());
}

} // namespace Pelorin
