#include "shell/ViewArea.h"

#include "forms/Layouts.h"
#include "shell/Messages.h"

#include <QCursor>
#include <QDockWidget>
#include <QMainWindow>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QStackedWidget>
#include <QTabBar>

namespace Terrolan {

using namespace RoVuzizUi;
using enum ViewKind;

namespace {

constexpr int RefreshMs = 250;
const QString NoPosition = "东: ---.-- m  北: ---.-- m  高: ---.-- m";

bool IsUnderMouse(const QWindow* view)
{
    return view && QRect(QPoint(), view->size()).contains(view->mapFromGlobal(QCursor::pos()));
}

const char* const TabStyle = "QTabBar { background-color: #edf3fa; padding: 4px 6px 0px 6px; }"
                             "QTabBar::tab {"
                             "    background-color: #edf3fa;"
                             "    color: #52647a;"
                             "    padding: 6px 18px;"
                             "    margin-right: 4px;"
                             "    min-width: 72px;"
                             "    border: 1px solid #d7e2ef;"
                             "    border-bottom: none;"
                             "    border-top-left-radius: 8px;"
                             "    border-top-right-radius: 8px;"
                             "    font-weight: normal;"
                             "}"
                             "QTabBar::tab:hover {"
                             "    background-color: #e8f0fe;"
                             "    color: #163a63;"
                             "}"
                             "QTabBar::tab:selected,QTabBar::tab:selected:!active {"
                             "    background-color: #2563eb;"
                             "    color: #ffffff;"
                             "    border-color: #2563eb;"
                             "    font-weight: bold;"
                             "}";

const struct {
    const char* tab;
    const char* layerSection;
    const char* background;
    QSize minimumSize;
} Looks[] = {
    {"平面", "二维图层", "#000000", {200, 150}},
    {"投影三维", "三维图层", "#202020", {200, 150}},
    {"三维地球", "地球图层", "#203050", {1, 1}},
};

QSplitter* MakeSplitter(Qt::Orientation orientation)
{
    auto* splitter = new QSplitter(orientation);
    splitter->setChildrenCollapsible(false);
    splitter->setHandleWidth(4);
    return splitter;
}

DualViewSync::Time Now()
{
    return std::chrono::steady_clock::now();
}

} // namespace

ViewArea::ViewArea(QMainWindow& window, Messages& messages) : m_window(window), m_messages(messages)
{
    buildCentre();
    buildLayerDock();
    applyViewLayout();
    m_messages.setReadout(NoPosition);

    m_sizeTimer.setSingleShot(true);
    connect(&m_sizeTimer, &QTimer::timeout, this, &ViewArea::sizeChanged);
    connect(&m_syncTimer, &QTimer::timeout, this, &ViewArea::syncDualViews);
    connect(&m_statusTimer, &QTimer::timeout, this, &ViewArea::updateStatusReadout);
    connect(m_tabs, &QTabBar::currentChanged, this, &ViewArea::onViewTabChanged);
    m_statusTimer.start(RefreshMs);
}

void ViewArea::buildCentre()
{
    m_tabs = new QTabBar;
    for (const auto& look : Looks)
        m_tabs->addTab(look.tab);
    m_tabs->setStyleSheet(TabStyle);

    m_viewSplitter = MakeSplitter(Qt::Horizontal);
    m_stack = new QStackedWidget;
    m_stack->addWidget(m_viewSplitter);
    m_profileSplitter = MakeSplitter(Qt::Vertical);
    m_profileSplitter->addWidget(m_stack);
    m_profileSplitter->setStretchFactor(0, 3);
    m_window.setCentralWidget(Panel(Padded(Column({m_tabs, Grow(m_profileSplitter)}), 0, 0)));
}

void ViewArea::buildLayerDock()
{
    m_layerSplitter = MakeSplitter(Qt::Vertical);
    for (const ViewKind view : AllViews) {
        auto* section = new QGroupBox(Looks[int(view)].layerSection);
        section->setLayout(Padded(Column({}), 4));
        m_layerSplitter->addWidget(section);
        m_views[view].layerSection = section;
    }
    m_layerDock = new QDockWidget("图层管理", &m_window);
    m_layerDock->setObjectName("Terrolan.LayerDock");
    m_layerDock->setWidget(m_layerSplitter);
    m_window.addDockWidget(Qt::LeftDockWidgetArea, m_layerDock);
}

void ViewArea::setView(ViewKind view, ViewWindow* window, ViewHooks hooks)
{
    QWidget* container = QWidget::createWindowContainer(window);
    container->setFocusPolicy(Qt::StrongFocus);
    container->setMinimumSize(Looks[int(view)].minimumSize);
    container->setStyleSheet(QString("background-color: %1;").arg(Looks[int(view)].background));
    m_views[view].window = window;
    m_views[view].hooks = std::move(hooks);
    m_views[view].container = container;

    if (view == Globe) {
        m_stack->addWidget(container);
    } else {
        m_viewSplitter->insertWidget(int(view), container);
        for (const auto signal : {&QWindow::widthChanged, &QWindow::heightChanged})
            connect(window, signal, this, [this] { m_sizeTimer.start(0); });
    }
    applyViewLayout();
    emit viewAdded(view);
}

void ViewArea::setLayerList(ViewKind view, QWidget* list)
{
    m_views[view].layerSection->layout()->addWidget(list);
}

void ViewArea::setProfilePanel(QWidget* panel)
{
    m_profilePanel = panel;
    m_profileSplitter->addWidget(panel);
    m_profileSplitter->setStretchFactor(1, 1);
    applyViewLayout();
}

void ViewArea::reportCursor(ViewKind view, double east, double north, std::optional<double> height)
{
    if (isShown(view))
        m_messages.setReadout(QString::asprintf("东: %.2f m  北: %.2f m  高: ", east, north) +
                              (height ? QString::asprintf("%.2f m", *height) : "---.-- m"));
}

/// That comes a frame after the mouse. Who has gone on in the other view by then leads from there.
void ViewArea::reportCameraFollowed(ViewKind view)
{
    if (m_sync.lastUsedView() == view)
        reportCameraMoved(view);
    else
        emit cameraChanged(view);
}

void ViewArea::reportCameraMoved(ViewKind view)
{
    if (!m_syncInProgress)
        noteInteraction(view);
    emit cameraChanged(view);
}

ViewKind ViewArea::currentView() const
{
    return ViewKind(m_tabs->currentIndex());
}

void ViewArea::setCurrentView(ViewKind view)
{
    m_tabs->setCurrentIndex(int(view));
}

void ViewArea::bringToFront(ViewKind view)
{
    if (!m_dualView)
        setCurrentView(view);
}

bool ViewArea::isShown(ViewKind view) const
{
    if (m_profileView)
        return view == m_profileView;
    return m_dualView ? view != Globe : view == currentView();
}

void ViewArea::applyViewLayout()
{
    m_tabs->setVisible(!m_dualView && !isProfileMode());
    m_stack->setCurrentIndex(isShown(Globe) ? 1 : 0);
    QList<int> sectionSizes;
    for (const ViewKind view : AllViews) {
        const Slot& slot = m_views[view];
        if (slot.container && view != Globe)
            slot.container->setVisible(isShown(view));
        slot.layerSection->setVisible(isShown(view));
        sectionSizes << (isShown(view) ? m_window.height() : 0);
    }
    m_layerSplitter->setSizes(sectionSizes);

    if (m_profilePanel)
        m_profilePanel->setVisible(isProfileMode());
    if (isProfileMode()) {
        const int height = m_window.height();
        m_profileSplitter->setSizes({std::max(1, 7 * height / 10), std::max(180, 3 * height / 10)});
    } else {
        // Left to its next layout, a view that comes back would draw its first frame too narrow.
        const int width = std::max(1, m_window.width());
        m_viewSplitter->setSizes({isShown(Planar) ? width : 0, isShown(Projected) ? width : 0});
    }
}

void ViewArea::updateStatusReadout()
{
    const bool sideBySide = m_dualView && !isProfileMode();
    if (sideBySide && !IsUnderMouse(window(Projected)))
        return;
    const ViewKind view = sideBySide ? Projected : m_profileView.value_or(currentView());
    if (const auto& refresh = hooks(view).refreshReadout)
        refresh();
}

void ViewArea::initializeShownViews()
{
    for (const ViewKind view : {Planar, Projected})
        if (isShown(view) && window(view))
            window(view)->ensureInitialized();
}

void ViewArea::onViewTabChanged()
{
    if (m_dualView || isProfileMode())
        return;
    const ViewKind view = currentView();
    m_messages.setReadout(NoPosition);
    onModeChanged();
    updateStatusReadout();
    emit currentViewChanged(view);
}

void ViewArea::onModeChanged()
{
    applyViewLayout();
    initializeShownViews();
    if (m_dualView && !isProfileMode())
        m_syncTimer.start(RefreshMs);
    else
        m_syncTimer.stop();

    emit layoutChanged();
    for (const ViewKind view : {Planar, Projected}) {
        if (isShown(view) && window(view)) {
            window(view)->update();
            emit cameraChanged(view);
        }
    }
}

void ViewArea::enterDualView()
{
    if (isProfileMode()) {
        emit profileExitRequested();
        leaveProfileMode();
    }
    if (m_dualView)
        return;
    m_dualView = true;
    if (currentView() == Globe) {
        setCurrentView(Planar);
        m_messages.setReadout(NoPosition);
    }
    m_sync.start(currentView(), Now());
    onModeChanged();
    m_messages.appendLog("已开启二三维同屏。");
    m_messages.showStatus("二维与投影三维已同步显示");
}

void ViewArea::exitDualView()
{
    if (!m_dualView)
        return;
    m_dualView = false;
    onModeChanged();
    m_messages.appendLog("已关闭二三维同屏，视图内容保持不变。");
    m_messages.showStatus("已恢复单视图显示");
}

void ViewArea::syncDualViews()
{
    if (!m_dualView || m_syncInProgress)
        return;
    const auto leader = m_sync.takeLeader(Now());
    if (!leader)
        return;
    const ViewKind follower = leader == Planar ? Projected : Planar;
    if (!hooks(*leader).visibleExtent || !hooks(follower).followExtent)
        return;
    const QScopedValueRollback syncing(m_syncInProgress, true);
    if (const auto extent = hooks(*leader).visibleExtent()) {
        hooks(follower).followExtent(*extent, window(*leader)->width());
        emit cameraChanged(follower);
    }
}

void ViewArea::noteInteraction(ViewKind view)
{
    if (m_dualView)
        m_sync.noteInteraction(view, Now());
}

double ViewArea::dualViewDensityScale(int width) const
{
    if (!m_dualView || isProfileMode())
        return 1;
    return std::max(1.0, double(m_viewSplitter->width()) / std::max(width, 1));
}

void ViewArea::enterProfileMode(ViewKind view)
{
    m_profileView = view;
    onModeChanged();
}

void ViewArea::leaveProfileMode()
{
    if (!m_profileView)
        return;
    m_profileView.reset();
    onModeChanged();
}

void ViewArea::stopTimers()
{
    blockSignals(true);
    for (QTimer* timer : {&m_statusTimer, &m_syncTimer, &m_sizeTimer}) {
        timer->stop();
        timer->disconnect(this);
    }
}

void ViewArea::hideContainer(ViewKind view)
{
    if (QWidget* container = m_views[view].container)
        container->hide();
}

} // namespace Terrolan
