#include "globe/GlobeController.h"

#include "app/ProgramFolders.h"
#include "globe/EarthScene.h"
#include "globe/GlobeNavigation.h"
#include "layers/GlobeLayerOrder.h"
#include "shell/StatusReadout.h"
#include "shell/WorkbenchContext.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

#include <ranges>

namespace Terrolan {

namespace {

/// Lets the tab paint before the globe is built.
constexpr int BuildDelayMs = 50;

QString FindEarthFile()
{
    const QString beside = JqShared::ProgramDirectory() + "/data/simple.earth";
    const QString inSuite = JqShared::SuiteRootFilePath("apps/Terrolan/data/simple.earth");
    return !QFileInfo::exists(beside) && QFileInfo::exists(inSuite) ? inSuite : beside;
}

} // namespace

GlobeController::GlobeController(WorkbenchContext& context)
    : m_context(context), m_window(context.views.view<osgQOpenGLWidget>()),
      m_scene(std::make_unique<EarthScene>())
{
    context.messages.appendLog(QString("当前场景：%1").arg(m_scene->sceneTitle()));
    wireReadout();
    connect(&context.views, &ViewArea::currentViewChanged, this, [this](ViewKind view) {
        if (view == ViewKind::Globe)
            onGlobeTabChosen();
    });
    context.layers.addFamily({.reordered = [this](ViewKind view) {
        if (view == ViewKind::Globe)
            refreshLayerTree();
    }});
    connect(&m_window, &ViewWindow::modelTilesArrived, this,
            [this] { m_scene->setModels(m_window.modelRoot()); });
    context.shutdown.addStep(ShutdownStep::ReleaseGlobeScene, [this] { m_scene->shutdown(); });
}

GlobeController::~GlobeController() = default;

void GlobeController::wireReadout()
{
    const auto cursor = std::make_shared<Globe::GeoPoint>();
    m_context.views.hooks(ViewKind::Globe).refreshReadout = [this, cursor] {
        m_context.messages.setReadout(FormatStatusReadout(cursor->longitude, cursor->latitude,
                                                          cursor->height, GlobeTileLevel(m_window),
                                                          m_window.framesPerSecond()));
    };
    m_window.setCursorCallback([this, cursor](const GlobeCursor& now) {
        *cursor = now.position;
        m_context.views.updateStatusReadout();
        UpdateGlobeMinimumDistance(m_window);
    });
}

bool GlobeController::isInitialized() const
{
    return m_scene->mapNode();
}

void GlobeController::onGlobeTabChosen()
{
    if (isInitialized() || std::exchange(m_initPending, true))
        return;
    m_context.messages.appendLog("正在初始化三维地球视图...");
    QTimer::singleShot(BuildDelayMs, this, [this] {
        if (m_context.views.currentView() == ViewKind::Globe)
            initializeEarthScene();
        else
            m_initPending = false;
    });
}

bool GlobeController::initializeEarthScene()
{
    if (isInitialized() || m_context.shutdown.isShuttingDown())
        return isInitialized();
    const QString earthFile = FindEarthFile();
    const auto onRefusal = [guard = QPointer(this)](const QString& host, int code) {
        QMetaObject::invokeMethod(qApp, [=] {
            if (guard)
                guard->reportRefusal(host, code);
        });
    };
    if (!m_scene->initialize(earthFile, onRefusal)) {
        m_context.messages.report(QString("地球场景初始化失败：%1").arg(earthFile));
        return false;
    }
    attachEarthScene();
    return true;
}

void GlobeController::attachEarthScene()
{
    osg::ref_ptr manipulator = new JqEarthManipulator;
    manipulator->setTerrain(&m_scene->mapNode()->terrain());
    m_window.setMapNode(m_scene->mapNode(), &m_scene->overlay());
    m_window.viewer()->setCameraManipulator(manipulator);
    m_context.layers.restoreSavedGlobeLayers();
}

/// Once for each server: the globe only stays blank.
void GlobeController::reportRefusal(const QString& host, int code)
{
    if (m_refusingHosts.contains(host))
        return;
    m_refusingHosts << host;
    m_context.messages.report(
        QString("地图服务器 %1 拒绝了请求（HTTP %2）。地球空白时，请检查 imagery_sources.json "
                "中的 token 和 referer，以及当日的配额")
            .arg(host)
            .arg(code));
}

void GlobeController::refreshLayerTree()
{
    const QList<LayerTreeEntry> entries = m_context.layers.entries(ViewKind::Globe);
    m_scene->applyLayerOrder(BuildGlobeLayerOrder(
        entries, [this](const QString& name) { return m_scene->hasLayer(name); }));
    orderModels(BuildGlobeModelOrder(entries));
    m_scene->setModels(m_window.modelRoot());
    UpdateGlobeMinimumDistance(m_window);
    m_window.update();
}

/// The model that is highest in the tree becomes the last child.
void GlobeController::orderModels(const QStringList& topFirst)
{
    osg::Group& root = m_window.modelRoot();
    for (const QString& path : topFirst | std::views::reverse) {
        for (unsigned i = root.getNumChildren(); i-- > 0;) {
            if (const osg::ref_ptr model = root.getChild(i);
                model->getName() == path.toStdString()) {
                root.removeChild(i);
                root.addChild(model);
                break;
            }
        }
    }
}

} // namespace Terrolan
