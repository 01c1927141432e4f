#include "LasHeader.h"

#include "LasFileStructure.h"

namespace Las {

const VariableRecord* Header::FindRecord(std::string_view userId, std::uint16_t recordId) const
{
    const auto found = std::ranges::find_if(records, [&](const VariableRecord& record) {
        return record.userId == userId && record.recordId == recordId;
    });
    return found == records.end() ? nullptr : &*found;
}

Header ReadHeader(const std::string& utf8Path)
{
    InputFile file(utf8Path);
    return ParseHeader(file);
}

} // namespace Las
