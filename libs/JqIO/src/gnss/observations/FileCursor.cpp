#include "gnss/observations/FileCursor.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace JqIO::Gnss {

FileCursor::FileCursor(const std::string& path, std::string unreadable)
    : m_file(QString::fromStdString(path)), m_unreadable(std::move(unreadable)),
      m_buffer(BufferSize), m_unread(m_buffer.data(), 0)
{
    if (!m_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        ThrowUnreadable();
    m_size = m_file.size();
}

std::string_view FileCursor::ReadLine()
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF"; // which editors put before a text
    if (m_loaded == 0) {
        if (Peek(byteOrderMark.size()) == byteOrderMark)
            Skip(byteOrderMark.size());
        if (m_unread.find('\n') == m_unread.npos && m_unread.find('\r') != m_unread.npos)
            m_lineEnd = '\r';
    }
    for (;;) {
        std::size_t lineEnd = m_unread.find(m_lineEnd);
        if (lineEnd == m_unread.npos) {
            Refill();
            lineEnd = m_unread.find(m_lineEnd);
        }
        const bool whole = lineEnd != m_unread.npos;
        const std::string_view line = whole ? m_unread.substr(0, lineEnd + 1) : m_unread;
        Skip(line.size());
        if (!std::exchange(m_insideLongLine, !whole) || line.empty())
            return line;
    }
}

int FileCursor::Percent() const
{
    const qint64 position = m_loaded - qint64(m_unread.size());
    return int(std::min<qint64>(position * 100 / std::max<qint64>(m_size, 1), 100));
}

void FileCursor::Refill()
{
    std::size_t filled = m_unread.size();
    std::memmove(m_buffer.data(), m_unread.data(), filled);
    while (filled < BufferSize) {
        const qint64 count = m_file.read(m_buffer.data() + filled, qint64(BufferSize - filled));
        if (count < 0)
            ThrowUnreadable();
        if (count == 0)
            break;
        filled += std::size_t(count);
        m_loaded += count;
    }
    m_unread = {m_buffer.data(), filled};
}

void FileCursor::ThrowUnreadable() const
{
    const bool withReason = m_unreadable.ends_with("：");
    throw std::runtime_error(m_unreadable + (withReason ? m_file.errorString().toStdString() : ""));
}

} // namespace JqIO::Gnss
