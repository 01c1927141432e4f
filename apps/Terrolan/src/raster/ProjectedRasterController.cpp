#include "raster/ProjectedRasterController.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "layers/LayerPaths.h"
#include "layers/LayerTreeWidget.h"
#include "levelstore/RasterLevelStore.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedImageLayers.h"
#include "raster/BandSamples.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

using enum RasterRole;

namespace {

// The planar view's commands start in the same folders.
const QString DomFolderKey = "TerrolanPlanarDomFile";
const QString DsmFolderKey = "TerrolanPlanarDsmFile";
constexpr int DsmSeamNodes = 12;

LayerId ProjectedIdOf(RasterRole role, const QString& path)
{
    return {ViewKind::Projected, role == Dsm ? LayerKind::Dsm : LayerKind::Dom, path};
}

RasterRole RoleOf(const LayerId& id)
{
    return id.kind == LayerKind::Dsm ? Dsm : Dom;
}

QString HolesOf(const QString& dsm)
{
    return ToQString(DeVozIO::NoteOfHoles(dsm.toStdString()));
}

std::string NameOf(const LayerId& id)
{
    return id.source.toStdString();
}

} // namespace

struct ProjectedRasterController::PyramidResult {
    bool success = false;
    bool canceled = false;
    std::string message;
};

struct ProjectedRasterController::FirstScreenTexts {
    QString waiting;
    QString failed;
    QString failedLog; ///< %1 is the path
};

ProjectedRasterController::ProjectedRasterController(WorkbenchContext& context)
    : m_context(context), m_messages(context.messages),
      m_view(context.views.view<Projected3DWidget>())
{
    context.commands.bind(Command::ProjectedDsm, [this] { chooseProjectedDsmFile(); });
    context.commands.bind(Command::ProjectedDom, [this] { chooseProjectedDomFile(); });

    LayerFamily family;
    family.owns = [](const LayerId& id) {
        return id.view == ViewKind::Projected &&
               (id.kind == LayerKind::Dom || id.kind == LayerKind::Dsm);
    };
    family.show = [this](const LayerId& id, bool visible) {
        return m_view.images().setLayerVisible(NameOf(id), visible, RoleOf(id));
    };
    family.remove = std::bind_front(&ProjectedRasterController::removeProjectedRasterLayer, this);
    family.zoom = std::bind_front(&ProjectedRasterController::zoomToProjectedImageLayer, this);
    family.system = [this](const LayerId& id) {
        const ImageLayerEntry* layer = m_view.images().find(NameOf(id));
        return layer ? layer->projectionWkt : "";
    };
    family.reordered = [this](ViewKind view) {
        if (view == ViewKind::Projected)
            applyLayerOrder();
    };
    context.layers.addFamily(std::move(family));

    connect(&m_view.images(), &ProjectedImageLayers::problemFound, this,
            [this](const QString& text) { m_messages.report(text); });
    context.shutdown.addJob(ShutdownJob::DomPyramid, m_pyramidJob);
}

void ProjectedRasterController::chooseProjectedDsmFile()
{
    const QString path = RoVuzizUi::ChooseOpenFile(
        &m_context.window, {"选择 DSM 高程文件（投影三维）",
                            "DSM 文件 (*.jdem *.tif *.tiff);;平面 DSM 无损 JDEM (*.jdem);;"
                            "GeoTIFF 文件 (*.tif *.tiff);;所有文件 (*.*)",
                            DsmFolderKey});
    if (path.isEmpty())
        return;
    if (!loadProjectedDsm(path))
        return warn("DSM 加载失败");
    const QString loaded = QString("已加载投影三维 DSM：%1").arg(ShownPath(path));
    m_messages.appendLog(loaded);
    m_messages.showStatus(loaded);
    m_context.planes.compare(ProjectedIdOf(Dsm, CleanLayerPath(path)));
}

void ProjectedRasterController::chooseProjectedDomFile()
{
    const QString path = RoVuzizUi::ChooseOpenFile(
        &m_context.window, {"选择 DOM 影像金字塔（投影三维）",
                            "DOM 文件 (*.jdom *.tif *.tiff);;JDOM 金字塔 (*.jdom);;"
                            "GeoTIFF 文件 (*.tif *.tiff);;所有文件 (*.*)",
                            DomFolderKey});
    if (!path.isEmpty() && !loadProjectedDom(path))
        warn("DOM 加载失败");
}

/// With the reason for the last refusal.
void ProjectedRasterController::warn(const QString& title)
{
    if (!m_context.shutdown.isShuttingDown())
        QMessageBox::warning(&m_context.window, title, m_refusal);
}

/// Always false.
bool ProjectedRasterController::refuse(const QString& reason)
{
    m_refusal = reason;
    m_messages.appendLog(reason);
    return false;
}

bool ProjectedRasterController::isLoadable(const QString& path, const QString& missingText)
{
    m_refusal = QString("所选文件未能加载到投影三维视图：%1").arg(ShownPath(path));
    if (m_messages.refuseLegacyPackage(path, &m_refusal) || path.isEmpty())
        return false;
    return QFileInfo::exists(path) || refuse(missingText.arg(ShownPath(path)));
}

bool ProjectedRasterController::isListed(RasterRole role, const QString& path) const
{
    return m_context.layers.tree(ViewKind::Projected).hasLayer(ProjectedIdOf(role, path));
}

bool ProjectedRasterController::addToView(RasterRole role, const QString& path)
{
    if (std::string reason; !m_view.images().addImageLayer(path.toStdString(), role, &reason))
        return refuse(ToQString(reason));
    if (isListed(role, path))
        m_view.images().removeImageLayer(path.toStdString(), role);
    return true;
}

void ProjectedRasterController::list(RasterRole role, const QString& path)
{
    const LayerId id = ProjectedIdOf(role, path);
    JqShared::RememberLastDirectory(path, role == Dsm ? DsmFolderKey : DomFolderKey);
    m_context.layers.addLayer(id, LayerDisplayName(path));
    m_context.layers.zoomToLayer(id, LayerDisplayName(path));
}

bool ProjectedRasterController::loadProjectedDsm(const QString& chosenPath)
{
    const QString path = CleanLayerPath(chosenPath);
    if (!isLoadable(path, "投影三维 DSM 加载失败：文件不存在 %1"))
        return false;
    const LoadDialog dialog = m_messages.createTiffLoadProgress("加载投影三维 DSM", path);
    m_messages.setLoadProgress(dialog, 12, "正在读取 DSM 元数据...");
    m_messages.appendLog(QString("正在加载投影三维 DSM：%1").arg(ShownPath(path)));
    m_messages.setLoadProgress(dialog, 28, "正在建立 DSM 内存粗层...");
    if (!addToView(Dsm, path)) {
        m_messages.abandonLoadProgress(dialog, "投影三维 DSM 加载失败");
        m_messages.appendLog(
            QString("投影三维 DSM 加载失败：无法创建高程曲面 %1").arg(ShownPath(path)));
        return false;
    }
    list(Dsm, path);
    m_messages.setLoadProgress(dialog, 75, "DSM 元数据已挂接，正在后台生成首屏曲面...");
    awaitFirstScreen(
        path, dialog,
        {"正在后台读取 TIFF 并生成 DSM 首屏曲面，完成前将保留此进度...",
         "投影三维 DSM 首屏曲面生成失败", "投影三维 DSM 首屏曲面生成失败：%1"},
        [=, this] {
            const QString note = HolesOf(path);
            m_messages.completeLoadProgress(dialog,
                                            WithNote("投影三维 DSM 首屏曲面加载完成", note));
            if (!note.isEmpty())
                m_messages.appendLog(QString("%1（%2）").arg(note, ShownPath(path)));
            m_messages.appendLog(QString("投影三维 DSM 加载完成：%1").arg(ShownPath(path)));
        });
    return true;
}

bool ProjectedRasterController::loadProjectedDom(const QString& chosenPath)
{
    const QString path = CleanLayerPath(chosenPath);
    if (!isLoadable(path, "投影三维 DOM 加载失败：文件不存在 %1"))
        return false;
    // A corrected one of the same name takes the old one's place.
    if (isListed(Dom, path) && m_view.images().isAsInFile(path.toStdString(), Dom)) {
        const LayerId id = ProjectedIdOf(Dom, path);
        m_context.layers.setLayerVisible(id, true);
        m_context.layers.zoomToLayer(id, LayerDisplayName(path));
        return true;
    }
    const LoadDialog dialog = m_messages.createTiffLoadProgress("加载投影三维 DOM", path);
    m_messages.setLoadProgress(dialog, 8, "正在检查 DOM 显示金字塔...");
    m_messages.appendLog(QString("正在加载投影三维 DOM：%1").arg(ShownPath(path)));
    // Before the pyramid, which may take minutes.
    if (const std::string reason = m_view.images().whyRefused(path.toStdString(), Dom);
        !reason.empty()) {
        m_messages.abandonLoadProgress(dialog, "投影三维 DOM 加载失败");
        return refuse(ToQString(reason));
    }
    if (IsStoreSourcePath(path.toStdString()) && !IsDisplayPyramidReady(path.toStdString()))
        return startDomPyramid(path, dialog);
    m_messages.setLoadProgress(dialog, 72, "DOM 显示金字塔已就绪，正在登记图层...");
    return attachProjectedDom(path, dialog);
}

bool ProjectedRasterController::startDomPyramid(const QString& path, LoadDialog dialog)
{
    if (m_pyramidJob.isRunning()) {
        m_messages.abandonLoadProgress(dialog, "已有 DOM 显示金字塔任务正在运行");
        return refuse("DOM 加载暂缓：已有显示金字塔任务正在运行。");
    }
    m_messages.setLoadProgress(dialog, 10, "正在生成 DOM 显示金字塔（首次加载）...");
    if (m_context.shutdown.isShuttingDown())
        return false;
    if (dialog) {
        // Not `setLoadProgress`: it processes events, so reports would pile up inside each other.
        connect(&m_pyramidJob, &JqShared::BackgroundJob::progressChanged, dialog.data(),
                [dialog](int percent) {
                    dialog->setLabelText(
                        QString("正在生成 DOM 显示金字塔（首次加载）... %1%").arg(percent));
                    dialog->setValue(10 + std::clamp(percent, 0, 100) * 60 / 100);
                });
        // Closing the dialog counts as its button.
        dialog->setCancelButtonText("取消");
        connect(dialog, &QProgressDialog::canceled, &m_pyramidJob,
                &JqShared::BackgroundJob::cancel);
    }
    m_pyramidJob.start(
        [file = path.toStdString()](const JqShared::JobControl& control) {
            PyramidResult result;
            result.success = BuildDisplayPyramid(
                file, [&](int percent) { control.progress(percent, {}); }, control.canceled,
                &result.message);
            result.canceled = !result.success && control.canceled();
            return result;
        },
        [=, this](const PyramidResult& result) { finishDomPyramid(path, dialog, result); });
    return true;
}

void ProjectedRasterController::finishDomPyramid(const QString& path, LoadDialog dialog,
                                                 const PyramidResult& result)
{
    if (dialog) {
        m_pyramidJob.disconnect(dialog.data());
        dialog->disconnect(&m_pyramidJob);
        dialog->setCancelButton(nullptr);
    }
    const QString reason = ToQString(result.message);
    if (result.canceled) {
        m_messages.abandonLoadProgress(dialog, {});
        m_messages.report(QString("%1：%2").arg(reason, ShownPath(path)));
    } else if (!result.success) {
        m_messages.abandonLoadProgress(dialog, "DOM 显示金字塔生成失败");
        refuse(QString("DOM 显示金字塔生成失败：%1；原因=%2").arg(ShownPath(path), reason));
        warn("DOM 加载失败");
    } else {
        m_messages.appendLog(
            QString("DOM 显示金字塔已缓存，正在生成首屏纹理：%1").arg(ShownPath(path)));
        m_messages.setLoadProgress(dialog, 72, "显示金字塔已就绪，正在登记 DOM 图层...");
        if (!attachProjectedDom(path, dialog))
            warn("DOM 加载失败");
    }
}

bool ProjectedRasterController::attachProjectedDom(const QString& path, LoadDialog dialog)
{
    if (!addToView(Dom, path)) {
        m_messages.abandonLoadProgress(dialog, "投影三维 DOM 加载失败");
        m_messages.appendLog(
            QString("投影三维 DOM 加载失败：无法贴合到当前 DSM 曲面 %1").arg(ShownPath(path)));
        return false;
    }
    list(Dom, path);
    m_messages.setLoadProgress(dialog, 75, "DOM 首屏纹理已准备，正在贴合 DSM...");
    awaitFirstScreen(
        path, dialog,
        {"正在生成 DOM 首屏纹理，完成前将保留此进度...", "投影三维 DOM 首屏纹理生成失败",
         "投影三维 DOM 首屏纹理生成失败：%1"},
        [=, this] {
            m_messages.completeLoadProgress(dialog, "投影三维 DOM 首屏纹理加载完成");
            m_messages.appendLog(QString("投影三维 DOM 首屏纹理加载完成：%1").arg(ShownPath(path)));
            m_messages.showStatus(QString("投影三维 DOM 已显示：%1").arg(ShownPath(path)));
        });
    return true;
}

/// Without a dialog there is nothing to keep open, and the load counts as done at once.
void ProjectedRasterController::awaitFirstScreen(const QString& path, LoadDialog dialog,
                                                 const FirstScreenTexts& texts,
                                                 std::function<void()> shown)
{
    if (m_context.shutdown.isShuttingDown())
        return;
    if (!dialog)
        return shown();
    m_messages.watchFirstScreen(dialog, texts.waiting, [=, this, name = path.toStdString()] {
        // A view behind another tab draws no frames, and so wouldn't ask by itself.
        const bool building = m_view.requestSurfaceRefinement();
        if (m_view.images().layerHasSurface(name)) {
            shown();
        } else if (m_view.images().find(name) && m_view.images().isSurfaceBuildEmpty(name)) {
            m_messages.abandonLoadProgress(dialog, texts.failed);
            m_messages.appendLog(texts.failedLog.arg(ShownPath(path)));
        } else if (!building) {
            // Removed, hidden or out of sight by now.
            m_messages.abandonLoadProgress(dialog, {});
            m_messages.report(QString("图层当前不在投影三维视图中显示：%1").arg(ShownPath(path)));
        }
    });
}

void ProjectedRasterController::applyLayerOrder()
{
    std::vector<std::string> doms, dsms;
    int shownDsms = 0;
    for (const LayerTreeEntry& entry : m_context.layers.entries(ViewKind::Projected)) {
        if (entry.id.kind == LayerKind::Dom) {
            doms.push_back(NameOf(entry.id));
        } else if (entry.id.kind == LayerKind::Dsm) {
            dsms.push_back(NameOf(entry.id));
            shownDsms += entry.visible;
        }
    }
    m_view.images().applyLayerOrder(Dom, doms);
    m_view.images().applyLayerOrder(Dsm, dsms);
    m_view.images().setDsmFeatherWidth(shownDsms > 1 ? DsmSeamNodes : 0);
}

bool ProjectedRasterController::zoomToProjectedImageLayer(const LayerId& id, const QString& label)
{
    if (!m_view.zoomToImageLayer(NameOf(id))) {
        m_messages.appendLog("投影三维影像缩放失败：未找到已加载图层范围。");
        return false;
    }
    m_context.views.bringToFront(ViewKind::Projected);
    m_context.views.reportCameraMoved(ViewKind::Projected);
    m_messages.appendLog(QString("已缩放至图层位置：%1").arg(label));
    return true;
}

bool ProjectedRasterController::removeProjectedRasterLayer(const LayerId& id)
{
    m_view.images().removeImageLayer(NameOf(id), RoleOf(id));
    m_messages.appendLog(QString("已删除投影三维影像图层：%1").arg(ShownPath(id.source)));
    return true;
}

} // namespace Terrolan
