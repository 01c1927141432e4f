#include "tables/RecordPointLinks.h"

namespace DuVazuVa {

std::map<std::string, RecordPointLink> RecordPointLinks(const JqDomain::Gnss::Project& project)
{
    std::map<std::string, RecordPointLink> links;
    std::vector<std::string> repeated;
    const auto add = [&](const std::string& name, const std::string& fileId, int recordIndex) {
        if (!links.try_emplace(name, RecordPointLink{fileId, recordIndex}).second)
            repeated.push_back(name);
    };
    for (const auto& file : project.files) {
        if (file.mode != JqDomain::Gnss::ObservationMode::Kinematic)
            continue;
        if (file.occupations.empty())
            add(file.station, file.id, 0);
        for (int index = 0; const auto& point : file.occupations)
            add(point.station, file.id, ++index);
    }
    for (const std::string& name : repeated)
        links.erase(name);
    return links;
}

} // namespace DuVazuVa
