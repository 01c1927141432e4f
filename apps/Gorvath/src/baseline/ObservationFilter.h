#pragma once

#include "gnss/BaselineTaskRecords.h"
#include "rinex/Signals.h"

#include <map>

namespace Gorvath {

/// What the user chose to solve with, satellite by satellite.
class ObservationFilter {
public:
    /// Refers to the list.
    explicit ObservationFilter(const std::vector<JqDomain::Gnss::ObservationSelection>& selections);

    /// GPS-scale seconds.
    bool Uses(Satellite satellite, double time) const;

private:
    std::map<Satellite, const JqDomain::Gnss::ObservationSelection*> m_selections;
};

} // namespace Gorvath
