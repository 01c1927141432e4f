#pragma once

#include "Errors.h"
#include "gnss/Project.h"

#include <string>
#include <string_view>
#include <vector>

// What the readers of other programs' baseline files share. Failures are thrown.
namespace JqIO::Gnss {

/// Such a file is cut up as bytes and only its names are decoded, because the bytes of a Chinese
/// character may look like white space, and a degree sign comes in any code page.
class BaselineText {
public:
    /// Drops a leading UTF-8 byte-order mark.
    explicit BaselineText(const std::string& path);

    std::string_view Bytes() const { return m_bytes; }
    bool IsUtf8() const { return m_isUtf8; }
    const std::string& AbsolutePath() const { return m_path; }

    /// A field, trimmed, as UTF-8. A file that isn't wholly UTF-8 is read as GB18030.
    std::string Decoded(std::string_view field) const;

private:
    std::string m_path;
    std::string m_bytes;
    bool m_isUtf8 = false;
};

/// Empty pieces are kept.
std::vector<std::string_view> SplitBytes(std::string_view text, char separator);

double ParseNumberField(std::string_view field, const char* name);

/// Runs `work`; an error of it gets the line's number in front.
void AtLine(std::size_t number, auto work)
{
    try {
        work();
    } catch (const std::runtime_error& error) {
        ThrowRuntimeError("第 " + std::to_string(number) + " 行：" + error.what());
    }
}

} // namespace JqIO::Gnss
