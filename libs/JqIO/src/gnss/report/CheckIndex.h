#pragma once

#include "gnss/report/ReportTable.h"
#include "gnss/report/ReportText.h"

#include <algorithm>
#include <map>

namespace JqIO::Gnss {

/// The checks of one result by kind and name; of two alike the first holds. The set must outlive
/// it.
class CheckIndex {
public:
    using Kind = JqDomain::Gnss::QualityCheckKind;

    explicit CheckIndex(const JqDomain::Gnss::QualityCheckSet& checks)
    {
        for (const auto& item : checks.items)
            if (item.kind == Kind::PointPrecision || item.kind == Kind::BaselinePrecision)
                m_items.try_emplace({item.kind, item.name}, &item);
    }

    /// Of a point's or a baseline's precision. "Not checked" when there is no such check.
    const JqDomain::Gnss::QualityEvaluation& Assessment(Kind kind, std::string_view name) const
    {
        const auto found = m_items.find({kind, name});
        return FirstGradeAssessment(found == m_items.end() ? nullptr : found->second);
    }

    template <class Record>
    Assessments AssessmentsOf(Kind kind, const std::vector<Record>& records,
                              std::string Record::*name) const
    {
        Assessments rows;
        for (const Record& record : records)
            rows.push_back(&Assessment(kind, record.*name));
        return rows;
    }

private:
    std::map<std::pair<Kind, std::string_view>, const JqDomain::Gnss::QualityCheckItem*> m_items;
};

/// The checks of some kinds in their stored order, each with its evaluation.
struct CheckRows {
    CheckRows(const JqDomain::Gnss::QualityCheckSet& checks,
              std::initializer_list<CheckIndex::Kind> kinds)
    {
        for (const auto& item : checks.items) {
            if (std::ranges::find(kinds, item.kind) != kinds.end()) {
                items.push_back(&item);
                assessments.push_back(&FirstGradeAssessment(&item));
            }
        }
    }

    std::vector<const JqDomain::Gnss::QualityCheckItem*> items;
    Assessments assessments;
};

} // namespace JqIO::Gnss
