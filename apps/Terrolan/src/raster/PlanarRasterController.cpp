#include "raster/PlanarRasterController.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "layers/LayerPaths.h"
#include "levelstore/OverviewCache.h"
#include "planar/OsgPlanarWidget.h"
#include "raster/PlanarZoom.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

namespace {

/// In texels; softens the seams between surface models.
constexpr int OverlapFeatherWidth = 12;

LayerId PlanarIdOf(LayerKind kind, const QString& path)
{
    return {ViewKind::Planar, kind, CleanLayerPath(path)};
}

QString LabelOf(LayerKind kind)
{
    return kind == LayerKind::Dsm ? "DSM" : "DOM";
}

} // namespace

struct PlanarRasterController::FileCommand {
    QString title;
    QString filter;
    LayerKind kind;
    QString settingsKey;
};

PlanarRasterController::PlanarRasterController(WorkbenchContext& context)
    : m_context(context), m_view(context.views.view<OsgPlanarWidget>())
{
    context.commands.bind(Command::PlanarDom, [this] {
        choosePlanarRasterFile({"选择 JDOM/GeoTIFF 正射影像",
                                "影像文件 (*.jdom *.tif *.tiff);;JDOM 金字塔 (*.jdom);;"
                                "GeoTIFF 文件 (*.tif *.tiff);;所有文件 (*.*)",
                                LayerKind::Dom, "TerrolanPlanarDomFile"});
    });
    context.commands.bind(Command::PlanarDsm, [this] {
        choosePlanarRasterFile({"选择 DSM 高程文件",
                                "DSM 文件 (*.jdem *.tif *.tiff);;平面 DSM 无损 JDEM (*.jdem);;"
                                "GeoTIFF 文件 (*.tif *.tiff);;所有文件 (*.*)",
                                LayerKind::Dsm, "TerrolanPlanarDsmFile"});
    });
    context.shutdown.addJob(ShutdownJob::DomPyramid, m_pyramidJob);
    context.layers.addFamily({
        .owns =
            [](const LayerId& id) {
                return id.view == ViewKind::Planar &&
                       (id.kind == LayerKind::Dom || id.kind == LayerKind::Dsm);
            },
        .show = std::bind_front(&PlanarRasterController::setLayerVisible, this),
        .remove = std::bind_front(&PlanarRasterController::removePlanarRasterLayer, this),
        .zoom = std::bind_front(&PlanarRasterController::zoomToLayer, this),
        .system =
            [this](const LayerId& id) {
                const OsgPlanarImageLayer* found = layer(id);
                return found ? found->system() : "";
            },
        .reordered =
            [this](ViewKind view) {
                if (view == ViewKind::Planar)
                    refreshPlanarDsmOrder();
            },
    });
}

OsgPlanarImageLayer* PlanarRasterController::layer(const LayerId& id) const
{
    const auto found = m_layers.find(id);
    return found == m_layers.end() ? nullptr : found->second;
}

void PlanarRasterController::choosePlanarRasterFile(const FileCommand& command)
{
    const QString path = RoVuzizUi::ChooseOpenFile(
        &m_context.window, {command.title, command.filter, command.settingsKey});
    if (path.isEmpty())
        return;
    const QString label = LabelOf(command.kind);
    const QString shownPath = ShownPath(CleanLayerPath(path));
    if (QString reason; loadPlanarImageLayer(path, command.kind, command.settingsKey, &reason)) {
        const OsgPlanarImageLayer* added = layer(PlanarIdOf(command.kind, path));
        const QString loaded = QString("已加载 %1：%2").arg(label, shownPath);
        m_context.messages.appendLog(loaded);
        m_context.messages.showStatus(WithNote(loaded, added ? added->remark() : ""));
        m_context.planes.compare(PlanarIdOf(command.kind, path));
    } else {
        QMessageBox::warning(&m_context.window, QString("%1 加载失败").arg(label),
                             QString("所选文件未能加载：%1\n%2").arg(shownPath, reason).trimmed());
    }
}

bool PlanarRasterController::loadPlanarImageLayer(const QString& chosenPath, LayerKind kind,
                                                  const QString& settingsKey, QString* reason)
{
    Messages& messages = m_context.messages;
    const QString path = CleanLayerPath(chosenPath);
    if (messages.refuseLegacyPackage(chosenPath, reason) || path.isEmpty())
        return false;
    const QString shownPath = ShownPath(path);
    if (!QFileInfo::exists(path)) {
        messages.appendLog(QString("加载失败：文件不存在 %1").arg(shownPath));
        return false;
    }

    const LoadDialog dialog = messages.createTiffLoadProgress(
        kind == LayerKind::Dsm ? "加载平面 DSM" : "加载平面 DOM", path);
    messages.setLoadProgress(dialog, 15, "正在读取 TIFF 元数据...");
    messages.appendLog(QString("正在加载：%1").arg(shownPath));
    std::string error;
    OsgPlanarImageLayer* added = m_view.scene().addImageLayer(path.toStdString(), &error);
    if (!added) {
        messages.abandonLoadProgress(dialog, "TIFF 加载失败");
        messages.appendLog(QString("加载失败：无法读取影像 %1").arg(shownPath));
        messages.appendLog(ToQString(error));
        if (reason)
            *reason = ToQString(error);
        return false;
    }

    const LayerId id = PlanarIdOf(kind, path);
    const MapExtent extent = added->fullExtent();
    registerLayer(id, *added);
    messages.setLoadProgress(dialog, 55, "正在读取首屏数据并建立内存粗层...");
    ShowLoadedPlanarLayer(m_context, extent, LayerDisplayName(path));
    if (const QString remark = added->remark(); !remark.isEmpty())
        messages.appendLog(QString("%1（%2）").arg(remark, shownPath));
    messages.setLoadProgress(dialog, 72, "内存粗层与首屏数据已准备，正在挂接图层...");
    JqShared::RememberLastDirectory(path, settingsKey);
    m_context.layers.addLayer(id, LayerDisplayName(path));

    if (!IsDisplayPyramidReady(path.toStdString()))
        m_withoutPyramid << id;
    if (const OsgPlanarImageLayer* loaded = layer(id); loaded && loaded->hasTexture()) {
        messages.completeLoadProgress(dialog, WithNote("TIFF 内存分层加载完成", loaded->remark()));
        buildNextPyramid();
    } else {
        messages.watchFirstScreen(
            dialog, QString("正在后台读取 %1 首屏纹理，完成前将保留此进度...").arg(LabelOf(kind)),
            [this, dialog, id] { checkFirstScreen(dialog, id); });
    }
    return true;
}

void PlanarRasterController::registerLayer(const LayerId& id, OsgPlanarImageLayer& added)
{
    m_view.scene().removeImageLayer(std::exchange(m_layers[id], &added));
    // Every pan over a damaged spot fails anew; the user hears of it once.
    added.setReadFailedCallback(
        [&messages = m_context.messages, id, told = QString()](const QString& text) mutable {
            if (std::exchange(told, text) != text)
                messages.report(QString("%1（%2）").arg(text, ShownPath(id.source)));
        });
}

/// Large files without levels of their own get them in the user's cache, one after the other and
/// only once their first picture is there. The next start then shows them at once.
void PlanarRasterController::buildNextPyramid()
{
    if (m_pyramidJob.isRunning() || m_context.shutdown.isShuttingDown())
        return;
    const auto next = std::ranges::find_if(m_withoutPyramid, [this](const LayerId& id) {
        const OsgPlanarImageLayer* waiting = layer(id);
        return !waiting || waiting->hasTexture();
    });
    if (next == m_withoutPyramid.end())
        return;
    const LayerId id = *next;
    m_withoutPyramid.erase(next);
    if (!layer(id))
        return buildNextPyramid();
    m_pyramidJob.start(
        [path = id.source.toStdString()](const JqShared::JobControl& control) {
            return BuildDisplayPyramid(path, {}, control.canceled);
        },
        [this, id](bool built) {
            if (built)
                usePyramid(id);
            buildNextPyramid();
        });
}

void PlanarRasterController::usePyramid(const LayerId& id)
{
    OsgPlanarImageLayer* shown = layer(id);
    std::unique_ptr<PlanarRasterSource> source;
    // The file may have gone meanwhile; then the layer goes on with what it has open.
    if (shown &&
        JqShared::Attempt(nullptr, [&] { source = OpenGdalSource(id.source.toStdString()); })) {
        shown->replaceSource(std::move(source));
        m_view.refreshImageLayers();
    }
}

void PlanarRasterController::checkFirstScreen(LoadDialog dialog, const LayerId& id)
{
    Messages& messages = m_context.messages;
    const OsgPlanarImageLayer* loading = layer(id);
    if (!loading) {
        messages.abandonLoadProgress(dialog, "二维图层已移除");
    } else if (loading->hasTexture()) {
        messages.setLoadProgress(dialog, 95, "首屏纹理已生成，正在完成显示...");
        messages.completeLoadProgress(dialog, WithNote("TIFF 首屏纹理加载完成", loading->remark()));
        messages.appendLog(QString("影像已显示：%1").arg(ShownPath(id.source)));
        buildNextPyramid();
    } else if (loading->lastReadFailed() && !loading->hasReadRequest()) {
        messages.abandonLoadProgress(dialog, "影像加载失败");
        messages.appendLog(QString("影像加载失败：%1").arg(ShownPath(id.source)));
    } else if (!loading->isVisible()) {
        messages.abandonLoadProgress(dialog, "图层已隐藏，显示后继续加载");
    }
}

bool PlanarRasterController::setLayerVisible(const LayerId& id, bool visible)
{
    OsgPlanarImageLayer* found = layer(id);
    if (found)
        found->setVisible(visible);
    return found != nullptr;
}

bool PlanarRasterController::removePlanarRasterLayer(const LayerId& id)
{
    m_view.scene().removeImageLayer(layer(id));
    m_layers.erase(id);
    m_context.messages.appendLog(QString("已删除二维图层：%1").arg(ShownPath(id.source)));
    return true;
}

bool PlanarRasterController::zoomToLayer(const LayerId& id, const QString& label)
{
    const OsgPlanarImageLayer* found = layer(id);
    if (found)
        ZoomToPlanarLayer(m_context, found->fullExtent(), label);
    return found != nullptr;
}

void PlanarRasterController::refreshPlanarDsmOrder()
{
    const QList<LayerTreeEntry> entries = m_context.layers.entries(ViewKind::Planar);
    const auto shownSurfaces = std::ranges::count_if(entries, [](const LayerTreeEntry& entry) {
        return entry.visible && entry.id.kind == LayerKind::Dsm;
    });
    int elevationBin = TopElevationBin;
    int imageBin = TopImageBin;
    for (const LayerTreeEntry& entry : entries) {
        OsgPlanarImageLayer* raster = layer(entry.id);
        if (!raster)
            continue;
        const bool surface = entry.id.kind == LayerKind::Dsm;
        raster->setDrawOrder(surface ? elevationBin-- : imageBin--);
        if (surface)
            raster->setFeatherWidth(shownSurfaces >= 2 ? OverlapFeatherWidth : 0);
    }
    m_view.refreshImageLayers();
}

} // namespace Terrolan
