#pragma once

#include <QObject>

#include <functional>
#include <map>

class QAction;
class QComboBox;
class QDoubleSpinBox;

namespace QxRibbon {
class RibbonWindow;
}

namespace Terrolan {

class Messages;

/// The keys of the ribbon's commands, page by page.
enum class Command {
    CoordinateTransform, // stands on two pages
    FullScreen,
    Quit,

    LoadTerrain,
    LoadKml, // the main button, which picks one of the next three
    LoadKmlToGlobe,
    LoadKmlToPlanar,
    LoadKmlToProjected,
    MoreOnlineSources,

    ConvertTerrain,
    ConvertDom,

    LoadPointCloud, // the main button, which picks one of the next two
    LoadPointCloudToPlanar,
    LoadPointCloudToProjected,
    ConvertPointCloud,
    ChooseMergeDirectory, // also the main button
    ExecuteMerge,
    ClearMergeData,
    PointCloudProfile,
    FlightStripAdjustment,
    IncreasePointSize,
    DecreasePointSize,

    GlobeOsgbFolder,
    GlobeOsgbMetadata,
    GlobeOsgbIndex,
    PlanarDom,
    PlanarDsm,
    PlanarOsgb,
    ProjectedDom,
    ProjectedDsm,
    ProjectedOsgb,
    ExportOsgb,

    LayerTree,
    Log,
    DualView,

    DrawLine,
    DrawPolygon,
    FinishLine,
    ClosePolygon,
    ClearDrawing,
    PointSnap, // its check mark is the snapping switch
    BuildingSelect,
    BuildingExtract,
    BuildingCancel,
    BuildingExportDxf,

    About,
    Update,
};

/// The thresholds of the building extraction. Disabled until their controller enables them.
struct BuildingBoxes {
    QDoubleSpinBox* minimumHeight = nullptr;
    QDoubleSpinBox* minimumArea = nullptr;
    QDoubleSpinBox* simplifyTolerance = nullptr;
};

/// The whole ribbon. A command is disabled until a handler is bound to it.
class CommandTable : public QObject {
    Q_OBJECT

public:
    CommandTable(QxRibbon::RibbonWindow& window, Messages& messages);

    /// Enables the command. A controller whose command must wait disables it again.
    void bind(Command command, std::function<void()> handler);
    void setEnabled(Command command, bool enabled);
    QAction& action(Command command) const { return *m_actions.find(command)->second; }

    /// The items of the menu "天地图". The handler runs after the menu has closed.
    void bindOnlineLayers(std::function<void(const QString& key, bool on)> handler);
    QStringList onlineLayerKeys() const;
    /// Doesn't run the handler. A key without an item is ignored.
    void setOnlineLayerState(const QString& key, bool enabled, bool checked);

    /// The handler gets the point-cloud colour mode, 0 to 5, whenever another one is chosen.
    void bindColorMode(std::function<void(int mode)> handler);
    QComboBox& colorModeBox() const { return *m_colorMode; }
    const BuildingBoxes& buildingBoxes() const { return m_buildingBoxes; }

    /// From now on no handler runs.
    void stop() { m_stopped = true; }

private:
    friend class RibbonPages;

    void run(Command command);

    std::multimap<Command, QAction*> m_actions;
    std::map<Command, std::function<void()>> m_handlers;
    std::map<QString, QAction*> m_onlineLayerActions;
    QComboBox* m_colorMode = nullptr;
    BuildingBoxes m_buildingBoxes;
    bool m_stopped = false;
};

} // namespace Terrolan
