#pragma once

#include "editors/AntennaLibraryCache.h"
#include "editors/ControlPointEditor.h"

#include <QPointer>
#include <QTimer>

namespace DuVazuVa {

/// Fills the property area with the editors of what is current. Every rebuild makes them anew from
/// the project, and takes over what the user has typed, which groups are open, the column width,
/// the scroll position and the focus. Before another object takes the area, the user decides about
/// what he hasn't applied; what can't be stored brings him back to it. A screening that starts or
/// ends never rebuilds.
class GnssPropertyPanel : public QObject {
    Q_OBJECT
public:
    explicit GnssPropertyPanel(GnssContext& context);
    ~GnssPropertyPanel() override;

    /// In place of the library beside the program.
    void useAntennaLibrary(const QString& path) { m_antennas = AntennaLibraryCache(path); }

private:
    enum class Leaving { No, Yes };
    /// What was current when the area was filled.
    struct Shown {
        GnssPageId page{};
        QString key;
        bool isBaseline = false;
        QStringList observationIds;
        QString observationId;
    };

    void rebuild();
    void rebuildLater();
    void onRebuildDue();
    void returnToShown();
    bool showsStations() const;
    QString subjectName() const;
    QString subject() const;
    std::vector<PropertyEditor*> editors() const;
    std::vector<PropertyEdit> edits() const;
    /// False when the user goes on typing, which he can't while another object takes the area.
    bool settleEdits(Leaving leaving);
    bool storeEdits();
    void forgetEdits();
    void onPageShown();
    void followPage();
    void showScreening();
    QString title() const;
    void takeOverView(PropertyTree& tree);

    void addEditors(PropertyTree& tree, QBoxLayout& layout);
    void addObservationEditor(PropertyTree& tree);
    void addBaselineEditors(PropertyTree& tree);
    void addPointEditors(PropertyTree& tree, QBoxLayout& layout);
    void addPpkBaseOfStation(PropertyTree& tree);
    void addStationEditor(PropertyTree& tree);
    const JqDomain::Gnss::AdjustmentResult* resultOfPoints() const;

    GnssContext& m_context;
    GnssStateController& m_state;
    GnssSelectionController& m_selection;
    QPointer<PropertyTree> m_tree;
    QPointer<ControlPointEditor> m_controlEditor;
    QString m_subject;   // of that tree
    QString m_shownName; // and its name for the user
    Shown m_shown;
    GnssPageId m_page = GnssPageId::Network; // for which its editors are chosen
    QTimer m_rebuildTimer;
    bool m_settling = false;
    QHash<QString, bool> m_expandedGroups;
    AntennaLibraryCache m_antennas;
    std::vector<JqDomain::Gnss::BaselineGeometryRow> m_geometry;
    std::uint64_t m_geometryVersion = 0;
};

} // namespace DuVazuVa
