#pragma once

#include "coordinates/CoordinatePage.h"
#include "coordinates/ProjectionDeformPage.h"

namespace Pelorin {

/// Brings the deformation page's points in from a file, and out to a file or to the other pages.
class DeformationExchangeController {
public:
    DeformationExchangeController(RoVuzizUi::CoordinatePage& page,
                                  ProjectionDeformPage& deformation)
        : m_page(page), m_deformation(deformation), m_context(page.context())
    {
    }

    void importDeformationTable();
    void exportDeformationTable();
    /// As control points whose target is their projection on the page's plane.
    void transferDeformationToParameterCalculation();
    void transferDeformationToConversion();

private:
    JqDomain::TextRows exportedRows() const;
    JqDomain::TextRows pointRows() const;
    void handOverSettings(const JqDomain::TextRows& points);

    RoVuzizUi::CoordinatePage& m_page;
    ProjectionDeformPage& m_deformation;
    RoVuzizUi::CoordinateContext m_context;
};

} // namespace Pelorin
