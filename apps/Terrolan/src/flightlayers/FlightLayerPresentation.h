#pragma once

#include "flightlayers/FlightLayerRecords.h"

#include <QColor>

class QTableWidget;
class QTreeWidget;
class QTreeWidgetItem;

// The records of the layering analysis as trees, tables and texts.
namespace Terrolan {

/// What a line of the project tree stands for.
struct FlightTreeEntry {
    enum Kind { Project, Sortie, Trajectory, Strip };

    static FlightTreeEntry of(const QTreeWidgetItem* item);

    Kind kind = Project;
    int index = -1;
    QString name; // of a trajectory: its files
};

void FillProjectTree(QTreeWidget& tree, const JqDomain::TerraProjectDiscoveryResult& project);
void FillResultTree(QTreeWidget& tree, const JqDomain::FlightLayerAnalysisResult& result);
void FillPairTable(QTableWidget& table, const std::vector<JqDomain::FlightLayerOverlapPair>& pairs);

QColor StripQColor(int strip);
QString SortieSummaryText(const JqDomain::TerraSortie& sortie, const QString& packagePath);
QString ConclusionText(const JqDomain::FlightLayerAnalysisResult& result);
QString BudgetText(const JqDomain::FlightLayerAnalysisBudget& budget);
QString ProgressText(const JqDomain::FlightLayerAnalysisProgress& progress);

} // namespace Terrolan
