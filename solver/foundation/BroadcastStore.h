#pragma once

#include "foundation/Epoch.h"
#include "foundation/StaticSolveLock.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace mostrane {

/// The broadcast records of one system, per satellite in the order of insertion. Any thread may
/// use it; records are handed out as copies.
template <class Record>
class BroadcastStore {
public:
    static constexpr double MaxAge = 14400;

    BroadcastStore(int satelliteCount, std::size_t recordsPerSatellite)
        : m_satellites(satelliteCount), m_limit(recordsPerSatellite)
    {
    }

    /// Replaces the record of the same reference time; a full sequence drops its first record.
    /// A satellite number out of range is ignored.
    void Add(const Record& record)
    {
        if (!Knows(record.satellite))
            return;
        const std::scoped_lock lock(m_lock);
        auto& [records, choice] = m_satellites[record.satellite - 1];
        choice = {};
        const auto same = std::ranges::find(records, record.referenceTime, &Record::referenceTime);
        if (same != records.end()) {
            *same = record;
            return;
        }
        if (records.size() == m_limit)
            records.erase(records.begin());
        records.push_back(record);
    }

    /// The usable record nearest to the time, within MaxAge; of two the one inserted first.
    std::optional<Record> Select(int satellite, const Epoch& time)
    {
        if (!Knows(satellite))
            return {};
        const std::scoped_lock lock(m_lock);
        auto& [records, choice] = m_satellites[satellite - 1];
        if (Distance(time, choice.time) >= choice.reach)
            choice = Choose(records, time);
        if (choice.index < 0 || Distance(time, records[choice.index].referenceTime) > MaxAge)
            return {};
        return records[choice.index];
    }

    std::optional<Record> First(int satellite)
    {
        const std::scoped_lock lock(m_lock);
        if (!Knows(satellite) || m_satellites[satellite - 1].records.empty())
            return {};
        return m_satellites[satellite - 1].records.front();
    }

private:
    /// The outcome of the last search, which holds less than `reach` seconds around its time.
    struct Choice {
        Epoch time;
        double reach = 0;
        int index = -1;
    };
    struct Sequence {
        std::vector<Record> records;
        Choice choice;
    };

    static double Distance(const Epoch& a, const Epoch& b)
    {
        return std::abs(Epoch::DiffSeconds(a, b));
    }

    static Choice Choose(const std::vector<Record>& records, const Epoch& time)
    {
        int index = -1;
        double nearest = HUGE_VAL, runnerUp = HUGE_VAL;
        for (int i = 0; i < int(records.size()); ++i) {
            if (!records[i].IsUsable())
                continue;
            const double age = Distance(time, records[i].referenceTime);
            runnerUp = std::min(runnerUp, std::max(age, nearest));
            if (age < nearest) {
                nearest = age;
                index = i;
            }
        }
        // The microsecond keeps rounding from carrying a choice onto a tie.
        return {time, index < 0 ? HUGE_VAL : (runnerUp - nearest) / 2 - 1e-6, index};
    }

    bool Knows(int satellite) const
    {
        return satellite >= 1 && satellite <= int(m_satellites.size());
    }

    std::vector<Sequence> m_satellites;
    std::size_t m_limit;
    StaticSolveLock m_lock;
};

} // namespace mostrane
