#pragma once

#include "StaticAPI.h"

#include <algorithm>
#include <concepts>
#include <memory>
#include <ranges>
#include <span>
#include <vector>

namespace mostrane {

/// One receiver's epochs, from an array of the caller's or from a feed.
class EpochSource {
public:
    template <std::ranges::contiguous_range Range>
    requires std::same_as<std::ranges::range_value_t<Range>, EpochObs_t>
    EpochSource(const Range& epochs) : m_epochs(std::data(epochs)), m_count(int(std::size(epochs)))
    {
    }
    EpochSource(const EpochFeed_t& feed)
        : m_feed(feed), m_count(feed.times && feed.read ? std::max(feed.epochCount, 0) : 0),
          m_buffer(std::make_unique<EpochObs_t>())
    {
    }

    int count() const { return m_count; }
    const TimeStamp& TimeOf(int index) const
    {
        return m_epochs ? m_epochs[index].time : m_feed.times[index];
    }

    /// Valid until the next call.
    const EpochObs_t& Read(int index) const
    {
        if (m_epochs)
            return m_epochs[index];
        *m_buffer = {.time = m_feed.times[index]};
        m_feed.read(m_feed.context, index, *m_buffer);
        return *m_buffer;
    }

private:
    const EpochObs_t* m_epochs = nullptr;
    EpochFeed_t m_feed{};
    int m_count;
    std::unique_ptr<EpochObs_t> m_buffer;
};

} // namespace mostrane
