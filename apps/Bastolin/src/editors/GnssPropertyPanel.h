#pragma once

#include "editors/AntennaLibraryCache.h"
#include "editors/ControlPointEditor.h"

#include <QPointer>

namespace DuVazuVa {

/// Fills the property area with the editors of what is current. Every rebuild makes them anew from
/// the project; only which groups are open, the column width and the scroll position are kept. A
/// screening that starts or ends never rebuilds.
class GnssPropertyPanel : public QObject {
    Q_OBJECT
public:
    explicit GnssPropertyPanel(GnssContext& context);

    /// In place of the library beside the program.
    void useAntennaLibrary(const QString& path) { m_antennas = AntennaLibraryCache(path); }

private:
    void rebuild();
    void onPageShown();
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
    QString m_subject; // of that tree
    QHash<QString, bool> m_expandedGroups;
    AntennaLibraryCache m_antennas;
    std::vector<JqDomain::Gnss::BaselineGeometryRow> m_geometry;
    std::uint64_t m_geometryVersion = 0;
};

} // namespace DuVazuVa
