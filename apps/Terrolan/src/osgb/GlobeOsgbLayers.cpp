#include "osgb/GlobeOsgbLayers.h"

#include "Errors.h"
#include "forms/BehindProgress.h"
#include "geo/GeoTransform.h"
#include "globe/GlobeController.h"
#include "globe/GlobeNavigation.h"
#include "osgb/OsgbDatasetIndexService.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"
#include "view/SceneState.h"

#include <QFileInfo>
#include <QMainWindow>
#include <osg/CullFace>

namespace Terrolan {

using IndexService = DeVozService::OsgbDatasetIndexService;

namespace {

/// With neither a declared system nor a T47 set, the index holds metres in place of degrees.
osg::ref_ptr<Globe::GeoTransform> MakeInsertPoint(const JqDomain::CoordinatePoint& point)
{
    const osg::ref_ptr place = new Globe::GeoTransform;
    Require(std::abs(point.x) <= 360 &&
                place->setPosition({std::remainder(point.x, 360), point.y, point.z}),
            "无法根据索引中的经纬高插入点建立倾斜摄影定位节点。\n"
            "模型已转到地方坐标系时，请加载转换前的原始模型；"
            "其他模型请先在“坐标设置转换”中将适用的 T47 参数应用于本项目，再从目录加载。");
    return place;
}

osg::ref_ptr<osg::Group> JoinTiles(const ReadModel& read)
{
    const osg::ref_ptr tiles =
        new osg::MatrixTransform(osg::Matrixd(read.model->index.insert.matrix.data()));
    for (const auto& tile : read.tiles) {
        if (!tile)
            continue;
        tile->getOrCreateStateSet()->setAttributeAndModes(new osg::CullFace(osg::CullFace::BACK));
        tiles->addChild(tile);
    }
    Require(tiles->getNumChildren() > 0, "未能读取任何 OSGB 根节点，请检查索引和数据目录。");
    return tiles;
}

/// They may be on a disk that isn't connected now, the index on another than the model.
bool AreFilesAbsent(const QString& indexPath)
{
    if (!QFileInfo::exists(indexPath))
        return true;
    const auto read = IndexService::loadIndex(indexPath);
    return read.success && !QFileInfo::exists(ToQString(read.index.datasetRoot));
}

} // namespace

GlobeOsgbLayers::GlobeOsgbLayers(WorkbenchContext& context, GlobeController& globe)
    : m_context(context), m_globe(globe)
{
    context.layers.addFamily({
        .owns =
            [](const LayerId& id) {
                return id.kind == LayerKind::Osgb && id.view == ViewKind::Globe;
            },
        .show = std::bind_front(&GlobeOsgbLayers::setObliqueDatasetVisible, this),
        .remove = std::bind_front(&GlobeOsgbLayers::removeObliqueDataset, this),
        .zoom = std::bind_front(&GlobeOsgbLayers::zoomToObliqueDataset, this),
        .restore = {{RestoreStep::Models,
                     std::bind_front(&GlobeOsgbLayers::restoreObliqueDatasets, this)}},
    });
    context.shutdown.addStep(ShutdownStep::ClearLayers, [this] { clearObliqueDatasets(); });
    context.shutdown.addJob(ShutdownJob::ModelRestore, m_restore);
}

GlobeOsgbLayers::Attached GlobeOsgbLayers::attachObliqueDatasetToScene(const ReadModel& read)
{
    const IndexedModel& model = *read.model;
    if (!m_globe.initializeEarthScene())
        return {false, "场景尚未初始化，无法挂接 OSGB 数据。"};
    const LayerId id = model.layerIn(ViewKind::Globe);
    const Attached attached = placeOnGlobe(read);
    if (attached.success)
        m_context.layers.addLayer(id, model.displayName());
    else
        m_context.layers.dropLayerItem(id);
    return attached;
}

GlobeOsgbLayers::Attached GlobeOsgbLayers::placeOnGlobe(const ReadModel& read)
{
    const IndexedModel& model = *read.model;
    osg::Group& root = m_globe.window().modelRoot();
    root.removeChild(findDataset(model.layerIn(ViewKind::Globe)));
    return Guarded<Attached>([&] {
        const auto place = MakeInsertPoint(model.index.insert.translation);
        const auto tiles = JoinTiles(read);
        place->addChild(tiles);
        const osg::ref_ptr dataset = new osg::Group;
        dataset->setName(model.indexPath.toStdString());
        dataset->addChild(place);
        root.addChild(dataset);
        return Attached{true,
                        QString("已加载 OSGB：%1，%2 个根节点。")
                            .arg(model.displayName(), QString::number(tiles->getNumChildren()))
                            .toStdString()};
    });
}

osg::Node* GlobeOsgbLayers::findDataset(const LayerId& id) const
{
    const std::string name = id.source.toStdString();
    osg::Group& root = m_globe.window().modelRoot();
    for (unsigned i = 0; i < root.getNumChildren(); ++i)
        if (root.getChild(i)->getName() == name)
            return root.getChild(i);
    return nullptr;
}

bool GlobeOsgbLayers::setObliqueDatasetVisible(const LayerId& id, bool visible)
{
    if (osg::Node* dataset = findDataset(id)) {
        SetNodeVisible(*dataset, visible);
        return true;
    }
    // A saved layer is listed before the globe is built; its box is heeded when it is restored.
    if (!visible || !m_globe.isInitialized())
        return true;
    std::string error;
    const bool isBack = // its disk
        JqShared::Attempt(&error, [&] { startRestore({savedDataset(id)}); });
    if (!isBack)
        m_context.messages.report(ToQString(error));
    return isBack;
}

bool GlobeOsgbLayers::removeObliqueDataset(const LayerId& id)
{
    if (!m_globe.window().modelRoot().removeChild(findDataset(id)))
        return false;
    const auto entries = m_context.layers.entries(ViewKind::Globe);
    const auto entry = std::ranges::find(entries, id, &LayerTreeEntry::id);
    m_context.messages.appendLog(
        QString("已删除 OSGB：%1")
            .arg(entry != entries.end() ? entry->name : LayerDisplayName(id.source)));
    return true;
}

bool GlobeOsgbLayers::zoomToObliqueDataset(const LayerId& id, const QString& label)
{
    if (!m_globe.initializeEarthScene())
        return false;
    const osg::Node* dataset = findDataset(id);
    if (!dataset && m_restore.isRunning()) {
        m_zoomOnceRestored = [this, id, label] { zoomToObliqueDataset(id, label); };
        return true;
    }
    QString error = "OSGB 缩放失败：未找到已挂载的数据节点。";
    const bool zoomed = dataset && ZoomToNodeBound(&m_globe.window(), dataset, label, &error);
    m_context.messages.appendLog(zoomed ? QString("已缩放至图层位置：%1").arg(label) : error);
    return zoomed;
}

IndexedModel GlobeOsgbLayers::savedDataset(const LayerId& id) const
{
    Require(QFileInfo::exists(id.source),
            QString("OSGB 索引不存在，已跳过恢复：%1").arg(ShownPath(id.source)));
    const auto read = IndexService::loadIndex(id.source);
    Require(read.success, "OSGB 索引读取失败，已跳过恢复：" + read.message);
    const QString folder = ToQString(read.index.datasetRoot);
    Require(QFileInfo::exists(folder),
            QString("OSGB 数据目录不存在，已跳过恢复：%1").arg(ShownPath(folder)));
    return {IndexService::findGlobePlaces(read.index).index, id.source};
}

void GlobeOsgbLayers::startRestore(std::vector<IndexedModel> models)
{
    if (models.empty())
        return;
    RoVuzizUi::ShowJobProgress(m_restore, "恢复倾斜模型", "正在读取模型...", m_context.window);
    m_restore.start(
        [models = std::move(models)](const JqShared::JobControl& control) {
            std::vector<ReadModel> read;
            for (const IndexedModel& model : models) {
                read.push_back(ReadObliqueModel([&](const auto&) { return model; },
                                                control.progress, control.canceled));
                read.back().model = model; // also of one that was cancelled
            }
            return read;
        },
        [this](const std::vector<ReadModel>& read) {
            for (const ReadModel& model : read)
                finishRestore(model);
            if (const auto zoom = std::exchange(m_zoomOnceRestored, {}))
                zoom();
        });
}

void GlobeOsgbLayers::finishRestore(const ReadModel& read)
{
    const LayerId id = read.model->layerIn(ViewKind::Globe);
    if (findDataset(id)) // the user has loaded it meanwhile
        return;
    if (read.canceled) {
        m_context.messages.report("倾斜模型加载已取消。");
        return m_context.layers.setLayerChecked(id, false); // checked again, it comes back
    }
    const Attached placed = read.success ? placeOnGlobe(read) : Attached{false, read.message};
    if (!placed.success) {
        m_context.messages.report(ToQString("OSGB 挂接失败，已跳过恢复：" + placed.message));
        return AreFilesAbsent(read.model->indexPath) ? m_context.layers.setLayerChecked(id, false)
                                                     : m_context.layers.dropLayerItem(id);
    }
    m_context.messages.appendLog(ToQString("已恢复 " + placed.message));
    const auto entries = m_context.layers.entries(ViewKind::Globe);
    const auto entry = std::ranges::find(entries, id, &LayerTreeEntry::id);
    SetNodeVisible(*findDataset(id), entry != entries.end() && entry->visible);
}

QList<LayerId> GlobeOsgbLayers::restoreObliqueDatasets(const QList<LayerTreeEntry>& saved)
{
    QList<LayerId> failed;
    std::vector<IndexedModel> found;
    for (const LayerTreeEntry& entry : saved) {
        std::string error;
        if (JqShared::Attempt(&error, [&] { found.push_back(savedDataset(entry.id)); }))
            continue;
        m_context.messages.report(ToQString(error));
        if (!AreFilesAbsent(entry.id.source))
            failed << entry.id;
    }
    startRestore(std::move(found));
    return failed;
}

void GlobeOsgbLayers::clearObliqueDatasets()
{
    if (!m_globe.isInitialized())
        return;
    osg::Group& root = m_globe.window().modelRoot();
    root.removeChildren(0, root.getNumChildren());
    m_context.messages.appendLog("已清理 OSGB 挂载节点，避免关闭时场景残留。");
}

} // namespace Terrolan
