#pragma once

#include "LasHeader.h"

#include <fstream>

// What Reader and Writer share about the bytes around the points. Not for use outside the kit.
namespace Las {

inline constexpr char LaszipUserId[] = "laszip encoded";
inline constexpr std::uint16_t LaszipRecordId = 22204;
inline constexpr std::size_t RecordHeaderSize = 54;

/// A file that is read by position; reading beyond its end is an Error.
class InputFile {
public:
    explicit InputFile(const std::string& path);

    const std::string& Path() const { return m_path; }
    std::uint64_t Size() const { return m_size; }
    /// Throws unless `count` items of `length` bytes each lie inside the file from `position` on.
    void RequireRange(std::uint64_t position, std::uint64_t count, std::uint64_t length = 1) const;
    void ReadInto(std::uint64_t position, std::uint8_t* target, std::size_t size);
    Bytes Read(std::uint64_t position, std::uint64_t size);
    [[noreturn]] void ThrowCutShort() const;

private:
    std::string m_path;
    std::ifstream m_stream;
    std::uint64_t m_size = 0;
};

Header ParseHeader(InputFile& file);

/// Records too long for their 16-bit length go behind the points, which only LAS 1.4 allows.
bool StandsBehindPoints(const VariableRecord& record);
/// The header and the records before the points. Its size does not depend on counts or bounds.
Bytes SerializeFront(const Header& header, std::uint64_t endOfPoints);
Bytes SerializeBack(const Header& header);

} // namespace Las
