#pragma once

#include "coordinates/T47Records.h"

namespace JqIO {

/// Reads files on the disk, whatever its name says: control points from a table with a name, three
/// source values, three target values and perhaps "0" or "false" for a point that is switched off.
/// Rows that don't read so, headers among them, are left out. An empty path gives the default list,
/// which is empty; a file that can't be read throws the table reader's sentence.
class MemoryT47ControlPointRepository {
public:
    static std::vector<JqDomain::T47ControlPoint> Load(const std::string& path);
};

} // namespace JqIO
