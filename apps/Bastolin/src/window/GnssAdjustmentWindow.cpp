#include "window/GnssAdjustmentWindow.h"

#include "app/AboutDialog.h"
#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "theme/RibbonTheme.h"
#include "window/GnssAreas.h"
#include "window/GnssHelpDialog.h"
#include "window/GnssIcons.h"
#include "window/GnssNavigator.h"
#include "window/GnssProjectFileController.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QPointer>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>
#include <QTimer>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

constexpr int LogLines = 2000;

QSplitter* MakeSplitter(QWidget* left, QWidget* right, const QList<int>& sizes, int growing,
                        const QString& toolTip)
{
    auto* splitter = new QSplitter;
    splitter->setHandleWidth(7);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(left);
    splitter->addWidget(right);
    splitter->setStretchFactor(growing, 1);
    splitter->setSizes(sizes);
    splitter->handle(1)->setToolTip(toolTip);
    return splitter;
}

/// A busy window would drop an edit that a widget has put off, and a refresh what stands in a field
/// that a shortcut hasn't left.
void TakeOpenEdits()
{
    const QPointer<QWidget> focused = QApplication::focusWidget();
    if (focused)
        focused->clearFocus();
    bool areTaken = false;
    QTimer::singleShot(0, [&areTaken] { areTaken = true; });
    while (!areTaken)
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::WaitForMoreEvents);
    if (focused)
        focused->setFocus();
}

} // namespace

struct GnssAdjustmentWindow::Impl {
    explicit Impl(GnssAdjustmentWindow& owner) : window(owner) {}
    ~Impl();

    void buildWorkspace();
    void bindOwnCommands();
    void applyTheme();

    GnssAdjustmentWindow& window;
    GnssStateController state{&window};
    GnssSelectionController selection{state};
    GnssRequests requests;
    GnssRibbon ribbon{window, state, selection};
    QWidget* workspace = new QWidget;
    GnssStatusBar* statusBar = new GnssStatusBar(state);
    GnssPageHost* pages = new GnssPageHost(state, selection);
    LogPane* log = new LogPane;
    GnssJobController jobs{state, *statusBar};
    QObject controllers;
    GnssContext context{window, state,      selection, jobs,       ribbon,
                        *pages, *statusBar, requests,  controllers};
    GnssProjectFileController files{context, *workspace};
};

// Pages and controllers go while all that they refer to still stands, and hear nothing more.
GnssAdjustmentWindow::Impl::~Impl()
{
    emit state.stopBackgroundWork();
    jobs.abandonAndWait();
    const auto refreshing = state.refreshingScope();
    for (QObject* sender : std::initializer_list<QObject*>{&state, &selection, &requests, pages})
        sender->blockSignals(true);
    delete workspace;
    state.controller() = {}; // closes the project: what a controller still ends may take a while
    while (!controllers.children().isEmpty())
        delete controllers.children().last();
}

void GnssAdjustmentWindow::Impl::buildWorkspace()
{
    auto* views =
        MakeSplitter(new GnssNavigator(context), pages, {178, 922}, 1, "拖动调整左侧浏览树宽度");
    views->setObjectName("gnssNavigationSplitter");
    auto* all =
        MakeSplitter(views, pages->propertyArea(), {1100, 280}, 0, "拖动可调整或折叠属性区");
    all->setCollapsible(1, true);

    log->setObjectName("gnssLog");
    log->setMaximumBlockCount(LogLines);
    log->setMaximumHeight(125);
    log->hide();
    connect(&state, &GnssStateController::logged, log, [this](const QStringList& lines) {
        QTextCursor batch(log->document()); // so that thousands of lines are laid out together
        batch.beginEditBlock();
        for (const QString& line : lines.mid(std::max<qsizetype>(0, lines.size() - LogLines)))
            log->appendLog(line);
        batch.endEditBlock();
        log->verticalScrollBar()->setValue(log->verticalScrollBar()->maximum());
    });

    workspace->setObjectName("gnssWorkspace");
    workspace->setLayout(Padded(Column({Grow(all), log}), 8, 8));
    workspace->layout()->setContentsMargins(10, 8, 10, 8);
    window.setCentralWidget(workspace);
    window.setStatusBar(statusBar);
}

void GnssAdjustmentWindow::Impl::bindOwnCommands()
{
    ribbon.bind("gnssShowLog",
                [this] { log->setVisible(ribbon.action("gnssShowLog")->isChecked()); });
    ribbon.bind("gnssHelp", [this] { ShowHelpDialog(&window); });
    ribbon.bind("gnssCheckUpdate", [this] { CheckForUpdates(&window); });
    ribbon.bind("gnssAboutJq", [this] { ShowAboutDialog(&window); });
}

void GnssAdjustmentWindow::Impl::applyTheme()
{
    ApplyRibbonLightPalette(&window);
    AddSuiteThemeGroup(&window, ribbon.viewPage(), ApplyMenuIcons);
    window.findChild<QAction*>("suiteLightThemeAction")->setObjectName("gnssLightThemeAction");
    window.findChild<QAction*>("suiteDarkThemeAction")->setObjectName("gnssDarkThemeAction");
}

GnssAdjustmentWindow::GnssAdjustmentWindow(QWidget* parent)
    : RibbonWindow(parent), m(std::make_unique<Impl>(*this))
{
    setWindowIcon(GnssIcon("app"));
    PlaceOnScreen(*this, {1380, 900}, {1050, 640});
    m->buildWorkspace();
    m->bindOwnCommands();
    connect(&m->state, &GnssStateController::refreshed, this, [this] {
        setWindowTitle(ToQString(m->state.project().name) + "[*] — GNSS数据处理");
        setWindowModified(m->state.isModified());
    });
    connect(&m->state, &GnssStateController::settlingEdits, this, &TakeOpenEdits);
    connect(m->pages, &GnssPageHost::pageShown, this, [this](GnssPageId page) {
        m->statusBar->setNetworkTitleVisible(page == GnssPageId::Network);
    });

    JoinBaselines(m->context);
    JoinEditors(m->context);
    JoinResults(m->context);
    JoinSettings(m->context);

    m->applyTheme();
    m->pages->showPage(GnssPageId::Network);
    m->state.refresh();
}

GnssAdjustmentWindow::~GnssAdjustmentWindow() = default;

bool GnssAdjustmentWindow::OpenProjectFile(const QString& path)
{
    return m->files.openProject(path);
}

GnssContext& GnssAdjustmentWindow::context() const
{
    return m->context;
}

void GnssAdjustmentWindow::closeEvent(QCloseEvent* event)
{
    event->setAccepted(m->files.prepareToClose());
}

} // namespace DuVazuVa
