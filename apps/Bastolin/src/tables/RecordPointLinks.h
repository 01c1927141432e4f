#pragma once

#include "gnss/Project.h"

#include <map>

namespace DuVazuVa {

/// A record point of a kinematic file, counted from 1; 0 is a file that has none.
struct RecordPointLink {
    std::string fileId;
    int recordIndex = 0;
};

/// By point name. A name that occurs twice can't be edited as a record point, and is left out.
std::map<std::string, RecordPointLink> RecordPointLinks(const JqDomain::Gnss::Project& project);

} // namespace DuVazuVa
