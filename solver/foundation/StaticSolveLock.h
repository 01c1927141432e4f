#pragma once

#include <mutex>

namespace mostrane {

/// Guards one piece of process-wide data. Never nested, never held across calls.
using StaticSolveLock = std::mutex;

/// A value that any thread may copy out or replace.
template <class T>
class Locked {
public:
    T Get() const
    {
        const std::scoped_lock lock(m_lock);
        return m_value;
    }
    void Set(const T& value)
    {
        const std::scoped_lock lock(m_lock);
        m_value = value;
    }

private:
    mutable StaticSolveLock m_lock;
    T m_value{};
};

} // namespace mostrane
