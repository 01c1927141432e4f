#pragma once

#include "jobs/BackgroundJob.h"
#include "layers/LayerId.h"
#include "shell/Messages.h"

#include <QObject>

#include <map>
#include <vector>

namespace Terrolan {

class OsgPlanarImageLayer;
class OsgPlanarWidget;
struct WorkbenchContext;

/// The orthophotos and surface models of the planar view: their two commands, and their layers in
/// the order of the tree.
class PlanarRasterController : public QObject {
    Q_OBJECT

public:
    explicit PlanarRasterController(WorkbenchContext& context);

    /// `kind` is `Dom` or `Dsm`; the file's folder is remembered under the key. The picture follows
    /// from the background. A file that was loaded before is replaced. On failure the log says why.
    bool loadPlanarImageLayer(const QString& path, LayerKind kind, const QString& settingsKey,
                              QString* reason = nullptr);

    /// Null when there is no such layer.
    OsgPlanarImageLayer* layer(const LayerId& id) const;

private:
    struct FileCommand;

    void choosePlanarRasterFile(const FileCommand& command);
    void registerLayer(const LayerId& id, OsgPlanarImageLayer& added);
    void buildNextPyramid();
    void usePyramid(const LayerId& id);
    void checkFirstScreen(LoadDialog dialog, const LayerId& id);
    bool setLayerVisible(const LayerId& id, bool visible);
    bool removePlanarRasterLayer(const LayerId& id);
    bool zoomToLayer(const LayerId& id, const QString& label);
    void refreshPlanarDsmOrder();

    WorkbenchContext& m_context;
    OsgPlanarWidget& m_view;
    std::map<LayerId, OsgPlanarImageLayer*> m_layers; // the scene owns them
    QList<LayerId> m_withoutPyramid;                  // that are yet to get one
    JqShared::BackgroundJob m_pyramidJob;
};

} // namespace Terrolan
