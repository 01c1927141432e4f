#include "osgb/OsgbLayerController.h"

#include "Errors.h"
#include "coordinates/ParameterFileController.h"
#include "forms/Choosers.h"
#include "forms/WaitCursor.h"
#include "osgb/IndexedModel.h"
#include "osgb/OsgbDatasetIndexService.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

using namespace RoVuzizUi;
using IndexService = DeVozService::OsgbDatasetIndexService;

namespace {

constexpr char NoTileRead[] = "OSGB 文件读取失败，详见日志。";

IndexedModel ModelOf(const JqDomain::ObliqueIndexResult& built)
{
    Require(built.success, built.message);
    return {built.index, IndexService::defaultIndexPath(ToQString(built.index.datasetRoot))};
}

IndexedModel Saved(const IndexedModel& model)
{
    const auto written = IndexService::saveIndex(model.index, model.indexPath);
    Require(written.success, written.message);
    return model;
}

/// An index that exists may hold the place of a saved globe layer, which this one lacks.
void SaveUnlessPresent(const IndexedModel& model)
{
    if (!QFileInfo::exists(model.indexPath))
        Saved(model);
}

} // namespace

OsgbLayerController::OsgbLayerController(WorkbenchContext& context, GlobeController& globe)
    : m_context(context), m_globeLayers(context, globe), m_mapLayers(context)
{
    context.commands.bind(Command::GlobeOsgbFolder, [this] { chooseGlobeFolder(); });
    context.commands.bind(Command::GlobeOsgbMetadata, [this] { chooseGlobeMetadata(); });
    context.commands.bind(Command::GlobeOsgbIndex, [this] { chooseGlobeIndex(); });
    context.commands.bind(Command::PlanarOsgb, [this] { choosePlanarFolder(); });
    context.commands.bind(Command::ProjectedOsgb, [this] { chooseProjectedFolder(); });
}

void OsgbLayerController::chooseGlobeFolder()
{
    const QString folder = ChooseFolder(&m_context.window, {"选择 OSGB 总目录"});
    if (folder.isEmpty())
        return;
    const auto build = [&] {
        return Saved(
            ModelOf(IndexService::buildIndexFromDirectory(folder, DefaultT47ParameterFilePath())));
    };
    loadOntoGlobe(build, "目录加载失败", "已完成倾斜摄影目录加载");
}

void OsgbLayerController::chooseGlobeMetadata()
{
    const QString path = ChooseOpenFile(
        &m_context.window, {"选择 metadata.xml", "XML 文件 (metadata.xml *.xml);;所有文件 (*.*)"});
    if (path.isEmpty())
        return;
    const auto build = [&] {
        return Saved(
            ModelOf(IndexService::buildIndexFromMetadataFile(path, DefaultT47ParameterFilePath())));
    };
    loadOntoGlobe(build, "XML 文件加载失败", "已完成 metadata.xml 加载");
}

void OsgbLayerController::chooseGlobeIndex()
{
    const QString path = ChooseOpenFile(
        &m_context.window, {"选择 OSGB 索引文件", "索引文件 (*.json);;所有文件 (*.*)"});
    if (path.isEmpty())
        return;
    const auto read = [&] {
        return IndexedModel(ModelOf(IndexService::loadIndex(path)).index, path);
    };
    loadOntoGlobe(read, "索引加载失败", "已完成倾斜摄影索引加载");
}

void OsgbLayerController::loadOntoGlobe(const std::function<IndexedModel()>& makeModel,
                                        const QString& failureTitle, const QString& status)
{
    runLoad(failureTitle, [&] {
        const IndexedModel model = makeModel();
        const auto attached = m_globeLayers.attachObliqueDatasetToScene(model);
        Require(attached.success, attached.message);
        m_context.messages.appendLog(ToQString(attached.message));
        m_context.views.bringToFront(ViewKind::Globe);
        m_context.layers.zoomToLayer(MakeGlobeOsgbLayerId(model.indexPath), model.displayName());
        m_context.messages.showStatus(status);
    });
}

void OsgbLayerController::choosePlanarFolder()
{
    const QString folder =
        ChooseFolder(&m_context.window, {.title = "选择 OSGB 总目录（平面原坐标加载）",
                                         .key = "TerrolanPlanarOsgbDir"});
    if (folder.isEmpty())
        return;
    runLoad("平面加载失败", [&] {
        const IndexedModel model = ModelOf(IndexService::buildIndexFromDirectory(folder, {}));
        (void)JqShared::Attempt(nullptr, [&] { SaveUnlessPresent(model); });
        Require(m_mapLayers.loadPlanarOsgb(model), NoTileRead);
    });
}

void OsgbLayerController::chooseProjectedFolder()
{
    const QString folder =
        ChooseFolder(&m_context.window, {.title = "选择 OSGB 总目录（投影三维原坐标加载）",
                                         .key = "TerrolanProjectedOsgbDir"});
    if (folder.isEmpty())
        return;
    runLoad("投影三维 OSGB 加载失败", [&] {
        const IndexedModel model = ModelOf(IndexService::buildIndexFromDirectory(folder, {}));
        SaveUnlessPresent(model);
        Require(m_mapLayers.loadProjectedOsgb(model), NoTileRead);
    });
}

void OsgbLayerController::runLoad(const QString& failureTitle, const std::function<void()>& load)
{
    std::string error;
    const bool loaded = JqShared::Attempt(&error, [&] {
        const WaitCursor busy;
        load();
    });
    if (!loaded)
        QMessageBox::warning(&m_context.window, failureTitle, ToQString(error));
}

} // namespace Terrolan
