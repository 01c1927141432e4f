#pragma once

#include "gnss/Project.h"
#include "tables/TableRecords.h"

#include <string>

// Baselines and control points from other programs; docs/formats/gnss-network-files.md has the
// formats. Each reader fills a fresh project with what the file carries and checks only its syntax.
// None throws, and a file with one bad line gives no records at all.
namespace JqIO::Gnss {

/// Heads the heights of exported points while nothing converts them to those of the site.
inline constexpr char EllipsoidalHeightColumn[] = "高程 H（大地高）";

/// Whether the seventh column of a point table is under that heading, so that its heights must not
/// be taken for known ones.
bool RepeatsEllipsoidalHeights(const JqDomain::TextRows& rows);

/// A baseline file, recognised by its content: CosaGPS, TGO text or the network CSV.
JqDomain::Gnss::ProjectReadResult ImportNetworkData(const std::string& path);

/// A workbook or text table of name, B, L, h and perhaps north, east, H; or the network CSV.
/// Geocentric coordinates are made on CGCS2000. Under `EllipsoidalHeightColumn` no H is known.
JqDomain::Gnss::ProjectReadResult ImportControlPointTable(const std::string& path);

} // namespace JqIO::Gnss
