#include "text/NameList.h"

#include <algorithm>

namespace JqShared {

std::string ListNames(const std::vector<std::string>& names, const std::string& counter)
{
    constexpr std::size_t Most = 10;
    std::string list;
    for (std::size_t i = 0; i < std::min(Most, names.size()); ++i)
        list += (i > 0 ? "、" : "") + names[i];
    return names.size() > Most ? list + "等 " + std::to_string(names.size()) + " " + counter : list;
}

} // namespace JqShared
