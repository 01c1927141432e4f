#include "osgb/OsgbLayerController.h"

#include "Errors.h"
#include "coordinates/ParameterFileController.h"
#include "forms/BehindProgress.h"
#include "forms/Choosers.h"
#include "forms/KeptValues.h"
#include "osgb/OsgbDatasetIndexService.h"
#include "osgb/OsgbDeclaredPlace.h"
#include "osgb/ReadModel.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QMainWindow>
#include <QMessageBox>
#include <QPushButton>

namespace Terrolan {

using namespace RoVuzizUi;
using IndexService = DeVozService::OsgbDatasetIndexService;

namespace {

IndexedModel ModelOf(const JqDomain::ObliqueIndexResult& built)
{
    Require(built.success, built.message);
    return {built.index, IndexService::defaultIndexPath(ToQString(built.index.datasetRoot))};
}

/// For a view that shows the model at its own coordinates.
IndexedModel FindModelIn(const QString& folder, const JqShared::CancelCallback& canceled)
{
    return ModelOf(IndexService::buildIndexFromDirectory(folder, {}, canceled));
}

void Save(const IndexedModel& model)
{
    const auto written = IndexService::saveIndex(model.index, model.indexPath);
    Require(written.success, written.message);
}

QString PlaceLine(const QString& source, const JqDomain::ObliqueIndexData& index)
{
    const auto& place = index.insert.translation;
    return QString("%1：经度 %2°，纬度 %3°")
        .arg(source, QString::number(place.x, 'f', 4), QString::number(place.y, 'f', 4));
}

bool LiesElsewhere(const JqDomain::ObliqueIndexData& index, const JobData& job)
{
    const auto& [east, north, height] = index.insert.translation;
    const JobData present = JobData::OfFile(
        ToQString(index.datasetRoot), {.degrees = JqDomain::MapExtent{east, east, north, north}});
    return present.isElsewhere(job);
}

/// An index that exists may hold the place of a saved globe layer, which this one lacks.
void SaveUnlessPresent(const IndexedModel& model)
{
    if (!QFileInfo::exists(model.indexPath))
        Save(model);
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
    context.shutdown.addJob(ShutdownJob::ModelLoad, m_load);
}

void OsgbLayerController::chooseGlobeFolder()
{
    const QString folder = ChooseFolder(&m_context.window, {"选择 OSGB 总目录"});
    if (folder.isEmpty())
        return;
    const auto build = [folder](const JqShared::CancelCallback& canceled) {
        return ModelOf(
            IndexService::buildIndexFromDirectory(folder, DefaultT47ParameterFilePath(), canceled));
    };
    loadOntoGlobe(build, "目录加载失败", "已完成倾斜摄影目录加载", JobOfDefaultParameters());
}

void OsgbLayerController::chooseGlobeMetadata()
{
    const QString path = ChooseOpenFile(
        &m_context.window, {"选择 metadata.xml", "XML 文件 (metadata.xml *.xml);;所有文件 (*.*)"});
    if (path.isEmpty())
        return;
    const auto build = [path](const JqShared::CancelCallback& canceled) {
        return ModelOf(IndexService::buildIndexFromMetadataFile(path, DefaultT47ParameterFilePath(),
                                                                canceled));
    };
    loadOntoGlobe(build, "XML 文件加载失败", "已完成 metadata.xml 加载", JobOfDefaultParameters());
}

void OsgbLayerController::chooseGlobeIndex()
{
    const QString path = ChooseOpenFile(
        &m_context.window, {"选择 OSGB 索引文件", "索引文件 (*.json);;所有文件 (*.*)"});
    if (path.isEmpty())
        return;
    const auto read = [path](const auto&) {
        return IndexedModel(ModelOf(IndexService::loadIndex(path)).index, path);
    };
    loadOntoGlobe(read, "索引加载失败", "已完成倾斜摄影索引加载");
}

void OsgbLayerController::loadOntoGlobe(const FindModel& findModel, const QString& failureTitle,
                                        const QString& status,
                                        const std::optional<JobData>& setsJob)
{
    startLoad(failureTitle, findModel, [this, status, setsJob](ReadModel& read) {
        IndexedModel& model = *read.model;
        const auto stored = IndexService::loadIndex(model.indexPath).index;
        const bool isFromIndex = model.index == stored;
        if (!choosePlace(model))
            return;
        // The layer comes back from its index file. One on a read-only disk still serves.
        std::string error;
        const bool isKept =
            model.index == stored || JqShared::Attempt(&error, [&] { Save(model); });
        Require(isKept || isFromIndex, error);
        if (!setsJob || DeVozIO::FindDeclaredOsgbPlace(model.index))
            return showOnGlobe(read, status);
        const QString set = "转换参数 " + NameOfDefaultParameters();
        showOnGlobe(read, status + "（" + set + "）");
        if (LiesElsewhere(model.index, *setsJob))
            m_context.messages.report(TakenOverSentence(set + "（" + setsJob->name + "）"));
    });
}

void OsgbLayerController::startLoad(const QString& failureTitle, const FindModel& findModel,
                                    const std::function<void(ReadModel&)>& show)
{
    ShowJobProgress(m_load, "加载倾斜模型", "正在查找模型文件...", m_context.window);
    m_load.start(
        [findModel](const JqShared::JobControl& control) {
            return ReadObliqueModel(findModel, control.progress, control.canceled);
        },
        [this, failureTitle, show](ReadModel read) {
            if (read.canceled)
                return m_context.messages.report("倾斜模型加载已取消。");
            std::string error;
            const bool isShown = JqShared::Attempt(&error, [&] {
                Require(read.success, read.message);
                show(read);
            });
            if (!isShown)
                QMessageBox::warning(&m_context.window, failureTitle, ToQString(error));
        });
}

void OsgbLayerController::showOnGlobe(const ReadModel& read, const QString& status)
{
    const auto attached = m_globeLayers.attachObliqueDatasetToScene(read);
    Require(attached.success, attached.message);
    m_context.messages.appendLog(ToQString(attached.message));
    m_context.views.bringToFront(ViewKind::Globe);
    m_context.layers.zoomToLayer(read.model->layerIn(ViewKind::Globe), read.model->displayName());
    m_context.messages.showStatus(WithNote(status, NoteOfLostTiles(read)));
}

bool OsgbLayerController::choosePlace(IndexedModel& model)
{
    auto& index = model.index;
    const auto places = IndexService::findGlobePlaces(index);
    index = places.index;
    if (!places.declared)
        return true;
    QMessageBox question(QMessageBox::Question, "模型位置不一致",
                         "metadata.xml 写明的位置与 T47 参数算出的位置不一致：\n" +
                             PlaceLine(ToQString(index.srs), *places.declared) + '\n' +
                             PlaceLine("T47 参数", index) + "\n请选择模型的位置。",
                         QMessageBox::Cancel, &m_context.window);
    const auto* const asDeclared = question.addButton("按 metadata.xml", QMessageBox::AcceptRole);
    const auto* const bySet = question.addButton("按 T47 参数", QMessageBox::AcceptRole);
    question.exec();
    if (question.clickedButton() == asDeclared)
        index = *places.declared;
    return question.clickedButton() == asDeclared || question.clickedButton() == bySet;
}

void OsgbLayerController::choosePlanarFolder()
{
    const QString folder =
        ChooseFolder(&m_context.window, {.title = "选择 OSGB 总目录（平面原坐标加载）",
                                         .key = "TerrolanPlanarOsgbDir"});
    if (folder.isEmpty())
        return;
    startLoad("平面加载失败", std::bind_front(FindModelIn, folder), [this](const ReadModel& read) {
        (void)JqShared::Attempt(nullptr, [&] { SaveUnlessPresent(*read.model); });
        m_mapLayers.loadPlanarOsgb(read);
        m_context.planes.compare(read.model->layerIn(ViewKind::Planar));
    });
}

void OsgbLayerController::chooseProjectedFolder()
{
    const QString folder =
        ChooseFolder(&m_context.window, {.title = "选择 OSGB 总目录（投影三维原坐标加载）",
                                         .key = "TerrolanProjectedOsgbDir"});
    if (folder.isEmpty())
        return;
    startLoad("投影三维 OSGB 加载失败", std::bind_front(FindModelIn, folder),
              [this](const ReadModel& read) {
                  SaveUnlessPresent(*read.model);
                  m_mapLayers.loadProjectedOsgb(read);
                  m_context.planes.compare(read.model->layerIn(ViewKind::Projected));
              });
}

} // namespace Terrolan
