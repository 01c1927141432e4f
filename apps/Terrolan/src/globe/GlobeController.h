#pragma once

#include <QObject>

#include <memory>

namespace Terrolan {

class EarthScene;
class osgQOpenGLWidget;
struct WorkbenchContext;

/// Builds the globe when it is first needed, keeps its layers in the order of the tree, and writes
/// its position readout. Whoever puts something onto the globe calls `initializeEarthScene` first.
///
/// The headers of controllers leave out those of libs/Globe: its namespace would clash with
/// `ViewKind::Globe` wherever that is used without the enum's name.
class GlobeController : public QObject {
    Q_OBJECT

public:
    explicit GlobeController(WorkbenchContext& context);
    ~GlobeController() override;

    EarthScene& scene() const { return *m_scene; }
    osgQOpenGLWidget& window() const { return m_window; }

    /// The first success also brings the saved layers back. A failure is reported.
    bool initializeEarthScene();
    bool isInitialized() const;

private:
    void onGlobeTabChosen();
    void attachEarthScene();
    void reportRefusal(const QString& host, int code);
    void refreshLayerTree();
    void orderModels(const QStringList& topFirst);
    void wireReadout();

    WorkbenchContext& m_context;
    osgQOpenGLWidget& m_window;
    std::unique_ptr<EarthScene> m_scene;
    bool m_initPending = false;
    QStringList m_refusingHosts;
};

} // namespace Terrolan
