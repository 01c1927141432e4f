#pragma once

#include <QFile>

#include <bit>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

namespace JqIO::Gnss {

/// Reads a file of any size from front to back through one buffer, by lines or by bytes, and
/// copies nothing. A returned view lasts until the next Peek, AtEnd or ReadLine. A read error
/// throws, so it is never taken for the end of the file. For one thread.
class FileCursor {
public:
    /// The most that Peek can show, and the longest line.
    static constexpr std::size_t BufferSize = 256 * 1024;

    /// The path is UTF-8. `unreadable` is the user's message when opening or reading fails; if it
    /// ends in "：", the system's reason is added.
    FileCursor(const std::string& path, std::string unreadable);

    /// The next bytes, without passing over them; fewer than asked only at the end of the file.
    std::string_view Peek(std::size_t count)
    {
        if (m_unread.size() < count)
            Refill();
        return m_unread.substr(0, count);
    }

    /// Passes over bytes that Peek has shown.
    void Skip(std::size_t count) { m_unread.remove_prefix(count); }

    bool AtEnd() { return Peek(1).empty(); }

    /// The next line with its line end, which in a file from an old Mac is a carriage return;
    /// empty at the end of the file. Of a line longer than the buffer only the beginning is given.
    std::string_view ReadLine();

    /// How much of the file lies behind, 0 to 100.
    int Percent() const;

private:
    void Refill();
    [[noreturn]] void ThrowUnreadable() const;

    QFile m_file;
    std::string m_unreadable;
    std::vector<char> m_buffer;
    std::string_view m_unread;
    qint64 m_size = 0;
    qint64 m_loaded = 0;
    bool m_insideLongLine = false;
    char m_lineEnd = '\n';
};

/// The little-endian number at an offset which the caller has checked.
template <class Number>
Number LittleEndianAt(std::string_view bytes, std::size_t offset)
{
    static_assert(std::endian::native == std::endian::little);
    Number number;
    std::memcpy(&number, bytes.data() + offset, sizeof number);
    return number;
}

} // namespace JqIO::Gnss
