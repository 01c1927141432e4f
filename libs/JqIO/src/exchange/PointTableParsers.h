#pragma once

#include "exchange/ExchangeRecords.h"
#include "tables/LocalTableFileRepository.h"

// Point tables by position: name, latitude, longitude, height, and for pairs x, y, h. A row that
// doesn't read is counted and left out.
namespace JqIO {

template <class Point>
struct PointTable {
    std::vector<Point> points;
    int ignoredRows = 0;
};

/// Recognises the notation of each cell by itself.
JqDomain::BatchAngleTable ParseBatchAngleRows(const JqDomain::TextRows& rows);

/// Rows without a name, and a heading that begins with "name", are not even counted.
PointTable<JqDomain::KmlControlPoint> ParseKmlControlPoints(const JqDomain::TextRows& rows);

PointTable<JqDomain::ControlPointPair> ParseControlPointPairs(const JqDomain::TextRows& rows);

} // namespace JqIO
