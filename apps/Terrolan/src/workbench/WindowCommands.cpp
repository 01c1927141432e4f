#include "workbench/WindowCommands.h"

#include "app/ApplicationVersion.h"
#include "app/SiblingProgram.h"
#include "app/UpdateCheck.h"
#include "pointcloud/PointCloudToJqcDialog.h"
#include "shell/WorkbenchContext.h"
#include "terrain/TifToJqtConverterDialog.h"

#include <QAction>
#include <QDockWidget>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

namespace {

void ToggleFullScreen(WorkbenchContext& context)
{
    // Only this flag changes, so a window that was maximised is so again afterwards.
    context.window.setWindowState(context.window.windowState() ^ Qt::WindowFullScreen);
    context.messages.report(context.window.isFullScreen() ? "已进入全屏" : "已退出全屏");
}

void Quit(WorkbenchContext& context)
{
    context.messages.appendLog("收到退出请求");
    context.window.close();
}

void ToggleLayerDock(WorkbenchContext& context)
{
    QDockWidget& dock = context.views.layerDock();
    dock.setVisible(dock.isHidden());
    context.messages.report(dock.isHidden() ? "已隐藏图层管理" : "已显示图层管理");
}

void ToggleLog(WorkbenchContext& context)
{
    QDockWidget& dock = context.messages.logDock();
    dock.setVisible(dock.isHidden());
}

void ToggleDualView(WorkbenchContext& context)
{
    if (context.views.isDualView())
        context.views.exitDualView();
    else
        context.views.enterDualView();
}

void LoadKmlIntoCurrentView(WorkbenchContext& context)
{
    if (context.views.isDualView() || context.views.isProfileMode())
        return context.messages.showStatus("当前为组合视图，请从 KML 下拉菜单明确选择目标视图");
    const Command byTab[] = {Command::LoadKmlToPlanar, Command::LoadKmlToProjected,
                             Command::LoadKmlToGlobe};
    context.commands.action(byTab[int(context.views.currentView())]).trigger();
}

void LoadPointCloudIntoCurrentView(WorkbenchContext& context)
{
    const ViewArea& views = context.views;
    const ViewKind target = views.isDualView() ? views.lastUsedView() : views.currentView();
    if (target == ViewKind::Globe)
        return context.messages.showStatus(
            "三维地球不支持点云加载，请从下拉菜单指定平面或投影三维视图");
    context.commands
        .action(target == ViewKind::Planar ? Command::LoadPointCloudToPlanar
                                           : Command::LoadPointCloudToProjected)
        .trigger();
}

void OpenTerrainConverter(WorkbenchContext& context)
{
    TifToJqtConverterDialog(&context.window).exec();
    context.messages.report("已打开本地高程 tif 转 jdem 转换窗口");
}

void OpenPointCloudConverter(WorkbenchContext& context)
{
    PointCloudToJqcDialog(&context.window).exec();
    context.messages.showStatus("已关闭点云转 JLAS 窗口");
}

void OpenDomConverter(WorkbenchContext& context)
{
    if (RoVuzizUi::StartSiblingProgram(&context.window, {"独立 DOM 转换工具", "Drusket.exe"}))
        context.messages.showStatus("已打开独立 DOM 转换工具");
}

void OpenOsgbExporter(WorkbenchContext& context)
{
    if (RoVuzizUi::StartSiblingProgram(
            &context.window, {"独立 OSGB 成果导出工具", "Sarvelt.exe", {"--page=export"}}))
        context.messages.showStatus("已打开独立 OSGB 成果导出工具");
}

void ShowAbout(WorkbenchContext& context)
{
    QMessageBox::information(&context.window, "关于 Terrolan",
                             QString("Terrolan 软件\n版本：%1").arg(JqShared::SuiteVersion));
}

} // namespace

void BindWindowCommands(WorkbenchContext& context)
{
    const std::pair<Command, void (*)(WorkbenchContext&)> handlers[] = {
        {Command::FullScreen, ToggleFullScreen},
        {Command::Quit, Quit},
        {Command::LoadKml, LoadKmlIntoCurrentView},
        {Command::MoreOnlineSources,
         [](auto& c) { c.messages.appendLog("更多在线图源（待实现）"); }},
        {Command::ConvertTerrain, OpenTerrainConverter},
        {Command::ConvertDom, OpenDomConverter},
        {Command::LoadPointCloud, LoadPointCloudIntoCurrentView},
        {Command::ConvertPointCloud, OpenPointCloudConverter},
        {Command::ExportOsgb, OpenOsgbExporter},
        {Command::LayerTree, ToggleLayerDock},
        {Command::Log, ToggleLog},
        {Command::DualView, ToggleDualView},
        {Command::PointSnap, [](auto& c) { c.input.clearPointCloudHover(); }},
        {Command::About, ShowAbout},
        {Command::Update, [](auto& c) { RoVuzizUi::CheckForUpdates(&c.window, "版本更新"); }},
    };
    for (const auto& [command, handler] : handlers)
        context.commands.bind(command, [&context, run = handler] { run(context); });
    // These come on with the first of their items.
    for (const Command mainButton : {Command::LoadKml, Command::LoadPointCloud})
        context.commands.setEnabled(mainButton, false);

    QObject::connect(&context.views, &ViewArea::layoutChanged, &context.commands, [&context] {
        context.commands.action(Command::DualView).setChecked(context.views.isDualView());
    });
}

} // namespace Terrolan
