#pragma once

#include "app/SystemResources.h"

#include <algorithm>
#include <new>
#include <vector>

namespace DeVozIO {

/// Keeps a list of points within half the memory that is available. Linux ends a program that
/// takes too much instead of refusing it, and a small file can unpack to any number of points.
template <class Point>
class ResultMemory {
public:
    /// Throws std::bad_alloc unless so many points fit.
    void RequireRoom(std::uint64_t count)
    {
        if (count > Small && count > Limit())
            throw std::bad_alloc();
    }

    /// Lets the list take `more` points without growing, or throws std::bad_alloc.
    void MakeRoom(std::vector<Point>& points, std::uint64_t more)
    {
        const std::uint64_t needed = points.size() + more;
        if (needed <= points.capacity())
            return;
        RequireRoom(needed);
        std::uint64_t capacity = std::max<std::uint64_t>(needed, 2 * points.size());
        // Growing holds the points twice, so the last step comes early.
        if (capacity > Small && capacity > Limit() / 2)
            capacity = std::max(needed, Limit());
        points.reserve(capacity);
    }

private:
    static constexpr std::uint64_t Small = (32 << 20) / sizeof(Point); // not worth asking for

    std::uint64_t Limit()
    {
        if (m_limit == 0) {
            const auto bytes = JqShared::QuerySystemResourceSnapshot().availablePhysicalBytes;
            m_limit = bytes > 0 ? bytes / 2 / sizeof(Point) : UINT64_MAX;
        }
        return m_limit;
    }

    std::uint64_t m_limit = 0;
};

} // namespace DeVozIO
