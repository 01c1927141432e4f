#pragma once

#include "coordinates/T47Records.h"

namespace JqIO {

class IT47ControlPointRepository {
public:
    virtual ~IT47ControlPointRepository() = default;
    virtual std::vector<JqDomain::T47ControlPoint> Load(const std::string& path) const = 0;
};

/// Control points from a table file: name, three source values, three target values and perhaps
/// "0" or "false" for a point that is switched off. Rows that don't read so, headers among them,
/// are left out. An empty path gives the default list, which is empty; a file that can't be read
/// throws the table reader's sentence.
class MemoryT47ControlPointRepository final : public IT47ControlPointRepository {
public:
    std::vector<JqDomain::T47ControlPoint> Load(const std::string& path) const override;
};

} // namespace JqIO
