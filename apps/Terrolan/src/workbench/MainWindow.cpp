#include "workbench/MainWindow.h"

#include "forms/Questions.h"
#include "ribbon/RibbonBuilder.h"
#include "theme/RibbonTheme.h"
#include "workbench/Controllers.h"
#include "workbench/EmptyViewHints.h"
#include "workbench/WindowCommands.h"
#include "workbench/WorkbenchViews.h"

#include <QCloseEvent>
#include <QTimer>

namespace Terrolan {

MainWindow::MainWindow(QWidget* parent)
    : RibbonWindow(parent), m_context(std::make_unique<WorkbenchContext>(*this))
{
    setWindowTitle("Terrolan - 地理信息系统");
    resize(1440, 900);
    AddWorkbenchViews(m_context->views);
    BindWindowCommands(*m_context);

    Messages& messages = m_context->messages;
    messages.showStatus("Ribbon 菜单已初始化");
    messages.appendLog("Terrolan 主界面已启动，当前采用精简 Ribbon 与图层停靠窗口作为主入口。");
    m_context->layers.loadSavedLayerConfiguration();
    m_controllers.reset(new Controllers{*m_context});
    AddEmptyViewHints(*m_context, *m_controllers);

    RoVuzizUi::ApplyRibbonLightPalette(this);
    RoVuzizUi::AddSuiteThemeGroup(this, RoVuzizUi::RibbonBuilder(this).page("视图"));
}

MainWindow::~MainWindow()
{
    m_context->shutdown.shutdownScene();
}

void MainWindow::showWhenFirstFrameReady()
{
    const auto reveal = [this] {
        if (isVisible() && windowOpacity() < 1) {
            repaint();
            setWindowOpacity(1);
        }
    };
    setWindowOpacity(0);
    connect(m_context->views.window(ViewKind::Planar), &QOpenGLWindow::frameSwapped, this, reveal,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    showMaximized();
    QTimer::singleShot(5000, this, reveal);
}

void MainWindow::closeEvent(QCloseEvent* event)
{
    if (!RoVuzizUi::MayDiscard(this, "关闭 Terrolan", m_context->unsaved.list()))
        return event->ignore();
    m_context->layers.saveLayerState();
    m_context->shutdown.shutdownScene();
    event->accept();
    emit closed();
}

} // namespace Terrolan
