#pragma once

#include "tables/TableContent.h"
#include "window/GnssStateController.h"

// What the control page says about the two screenings.
namespace DuVazuVa {

std::vector<TableRow> MakeSpatialResidualRows(const GnssStateController& state);
std::vector<TableRow> MakeSpatialParameterRows(const GnssStateController& state);
std::vector<TableRow> MakePlanarResidualRows(const GnssStateController& state);
std::vector<TableRow> MakePlanarParameterRows(const GnssStateController& state);

} // namespace DuVazuVa
