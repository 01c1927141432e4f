#pragma once

#include "terrain/TerrainPackageRecords.h"

#include <QString>

namespace Terrolan {

struct TerrainConversionPlan {
    JqDomain::TifToJqtConversionRequest request; // without its paths
    QString description;                         // for the log
};

/// How a source is converted for one of the three uses. For the globe, more than 3000 km² get two
/// levels less and the lightweight encodings.
TerrainConversionPlan PlanTerrainConversion(const std::string& profile,
                                            const JqDomain::TifSourceInspectionResult& source,
                                            bool nonStandardProjection);

/// What the user should know about an inspected source, a line each.
QString DescribeTerrainSource(const JqDomain::TifSourceInspectionResult& source);

} // namespace Terrolan
