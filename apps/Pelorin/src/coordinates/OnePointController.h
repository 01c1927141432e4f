#pragma once

#include "coordinates/CoordinatePage.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/ProjectionPointDelegate.h"

class QComboBox;

namespace Pelorin {

/// The mode "一点一方向": the user names a base and a direction point among the control points, and
/// the tie that they give becomes the current set, anew after every edit.
class OnePointController : public QObject, private RoVuzizUi::CalculationMode {
public:
    explicit OnePointController(RoVuzizUi::CoordinatePage& page);

    void setPointRoleMode(bool on);

private:
    void calculate() override { computeOnePointOneDirection(); }
    void convertTable() override { convertOnePointOneDirection(); }

    void computeOnePointOneDirection();
    void convertOnePointOneDirection();
    void addRoleBoxes(int firstRow);
    QComboBox* roleBox(int row) const;
    void onRoleChosen(const QComboBox* chosen);
    std::optional<JqDomain::TextRow> cellsWithRole(TieRole role) const;
    std::optional<JqAlgorithm::BaseAndDirection> readSide(RoVuzizUi::ParameterPanel::Side side,
                                                          const JqDomain::TextRow& base,
                                                          const JqDomain::TextRow& direction);
    /// Onto the panel's plane with this zone number, unless the side is plane.
    bool moveToPlane(RoVuzizUi::ParameterPanel::Side side, int zone,
                     JqAlgorithm::BaseAndDirection& line) const;
    JqDomain::T47ParameterSet parametersOf(int zone,
                                           const JqDomain::PlaneFitParameters& tie = {}) const;
    void install(const JqDomain::T47ParameterSet& set);
    /// Until the panel's set is the tie of the points as they stand.
    void withholdParameters();

    RoVuzizUi::CoordinatePage& m_page;
    RoVuzizUi::ParameterPanel& m_panel;
    RoVuzizUi::LogPane& m_log;
    RoVuzizUi::PointTable& m_table;
    bool m_on = false;
    bool m_hasTie = false;           // the mode has given the panel a tie
    bool m_sourceIsSiteGrid = false; // its small numbers are metres, not degrees
};

} // namespace Pelorin
