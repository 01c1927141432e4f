#pragma once

#include "files/AtomicFile.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <initializer_list>
#include <string>
#include <string_view>

namespace DeVozIO {

/// An ASCII DXF file in the making. A group is a line with its code and one with its value; lines
/// end in CR LF on every system.
class DxfText {
public:
    struct Group {
        int code;
        std::string_view value;
    };

    void Add(std::initializer_list<Group> groups)
    {
        for (const Group& group : groups)
            m_text.append(std::to_string(group.code))
                .append("\r\n")
                .append(group.value)
                .append("\r\n");
    }

    void AddReal(int code, double value) { Add({{code, JqShared::FormatFixedNumber(value, 6)}}); }

    /// On failure an earlier file stays whole.
    [[nodiscard]] bool Save(const std::string& path) const
    {
        return JqIO::SaveFile(ToQString(path), m_text) == JqIO::SaveOutcome::Saved;
    }

private:
    std::string m_text;
};

} // namespace DeVozIO
