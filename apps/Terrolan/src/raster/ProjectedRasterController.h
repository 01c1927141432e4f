#pragma once

#include "jobs/BackgroundJob.h"
#include "layers/LayerId.h"
#include "projected/RasterRole.h"
#include "shell/Messages.h"

#include <QObject>

namespace Terrolan {

class Projected3DWidget;
struct WorkbenchContext;

/// The surface models (DSM) and orthophotos (DOM) of the projected view: their two commands, their
/// items in the layer tree, and the display pyramid that a large TIFF orthophoto gets once.
class ProjectedRasterController : public QObject {
public:
    explicit ProjectedRasterController(WorkbenchContext& context);

    /// Replaces an earlier load of the same file. The surface follows in the background.
    bool loadProjectedDsm(const QString& path);
    /// Also true when the file is loaded already, or when its pyramid has been started: that build
    /// then finishes the load, or says why not.
    bool loadProjectedDom(const QString& path);

private:
    struct FirstScreenTexts;
    struct PyramidResult;

    void chooseProjectedDsmFile();
    void chooseProjectedDomFile();
    void warn(const QString& title);
    bool isLoadable(const QString& path, const QString& missingText);
    bool isListed(RasterRole role, const QString& path) const;
    bool refuse(const QString& reason);
    bool addToView(RasterRole role, const QString& path);
    void list(RasterRole role, const QString& path);

    bool startDomPyramid(const QString& path, LoadDialog dialog);
    bool attachProjectedDom(const QString& path, LoadDialog dialog);
    void finishDomPyramid(const QString& path, LoadDialog dialog, const PyramidResult& result);
    void awaitFirstScreen(const QString& path, LoadDialog dialog, const FirstScreenTexts& texts,
                          std::function<void()> shown);

    void applyLayerOrder();
    bool zoomToProjectedImageLayer(const LayerId& id, const QString& label);
    bool removeProjectedRasterLayer(const LayerId& id);

    WorkbenchContext& m_context;
    Messages& m_messages;
    Projected3DWidget& m_view;
    QString m_refusal; // why the last load failed
    JqShared::BackgroundJob m_pyramidJob;
};

} // namespace Terrolan
