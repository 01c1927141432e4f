#pragma once

#include <cstdint>
#include <ranges>
#include <span>
#include <string>

namespace JqShared {

/// A file read and written at 64-bit offsets, without buffer or position, so that several threads
/// may use it at once. For packages, which are never mapped into memory: a lost network drive
/// would then crash the program. Reading or writing less than was asked is a failure.
class RandomAccessFile {
public:
    RandomAccessFile() = default;
    ~RandomAccessFile();
    RandomAccessFile(const RandomAccessFile&) = delete;
    RandomAccessFile& operator=(const RandomAccessFile&) = delete;

    /// Only a regular file opens.
    [[nodiscard]] bool OpenRead(const std::string& path);

    /// For reading and writing; fails when the path is taken.
    [[nodiscard]] bool CreateNew(const std::string& path);

    bool IsOpen() const { return m_handle >= 0; }
    std::uint64_t Size() const;

    [[nodiscard]] bool Read(std::uint64_t offset, void* data, std::size_t size) const;
    [[nodiscard]] bool Write(std::uint64_t offset, const void* data, std::size_t size) const;

    /// The same for all elements of a vector, string or span.
    [[nodiscard]] bool Read(std::uint64_t offset, std::ranges::contiguous_range auto&& items) const
    {
        return Read(offset, std::data(items), std::span(items).size_bytes());
    }
    [[nodiscard]] bool Write(std::uint64_t offset,
                             const std::ranges::contiguous_range auto& items) const
    {
        return Write(offset, std::data(items), std::span(items).size_bytes());
    }

    /// True when all that was written is on the disk.
    [[nodiscard]] bool FlushAndClose();
    void Close();

private:
    int m_handle = -1;
};

} // namespace JqShared
