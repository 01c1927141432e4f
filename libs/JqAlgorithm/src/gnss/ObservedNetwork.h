#pragma once

#include "gnss/Project.h"
#include "jobs/Progress.h"

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

namespace JqAlgorithm::Gnss {

/// The imported baselines, and behind them the tasks' current ones. Points into the project.
using BaselineList = std::vector<const JqDomain::Gnss::Baseline*>;
BaselineList NetworkBaselines(const JqDomain::Gnss::Project& project);

/// The enabled ones of some baselines and their end points, numbered in byte order of the names.
struct ObservedNetwork {
    explicit ObservedNetwork(const BaselineList& all, const JqShared::CancelCallback& cancel = {});

    /// The point's number, or -1 when no enabled baseline touches it.
    int Find(std::string_view name) const;

    BaselineList baselines;               // in project order
    std::vector<std::array<int, 2>> ends; // from and to of each baseline
    std::vector<std::string> points;
};

/// The control is meant to hold the network, not merely to check it.
inline bool IsConstraint(const JqDomain::Gnss::ControlPoint& control)
{
    using JqDomain::Gnss::ControlPointUse;
    return control.use == ControlPointUse::Weighted || control.use == ControlPointUse::Fixed;
}

inline bool IsAutomaticallyWeighted(const JqDomain::Gnss::ControlPoint& control)
{
    return control.use == JqDomain::Gnss::ControlPointUse::Weighted && control.automaticWeight;
}

/// Looks records up by one of their texts; of equal texts the first wins. Points into the list.
template <class Record>
class NameIndex {
public:
    NameIndex(std::type_identity_t<std::span<const Record>> records, std::string Record::*name)
    {
        m_records.reserve(records.size());
        for (const Record& record : records)
            m_records.emplace(record.*name, &record);
    }

    /// Null when there is none.
    const Record* Find(std::string_view name) const
    {
        const auto found = m_records.find(name);
        return found == m_records.end() ? nullptr : found->second;
    }

    const Record& At(std::string_view name) const { return *m_records.at(name); }

private:
    std::unordered_map<std::string_view, const Record*> m_records;
};

} // namespace JqAlgorithm::Gnss
