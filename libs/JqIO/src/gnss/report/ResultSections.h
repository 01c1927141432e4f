#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"
#include "gnss/report/CheckIndex.h"

// The report's part on the result of one adjustment mode, as HTML.
namespace JqIO::Gnss {

/// What the sections of one part read. It only refers to the project and the results.
struct ReportedResult {
    const JqDomain::Gnss::Project& project;
    const JqDomain::Gnss::AdjustmentResult& result;
    const JqDomain::Gnss::AdjustmentResult& freeResult; // of the batch; may be `result`
    CheckIndex checks{result.qualityChecks};

    bool IsFree() const { return result.mode == JqDomain::Gnss::AdjustmentMode::Free; }
    bool IsPlanar() const { return result.mode == JqDomain::Gnss::AdjustmentMode::TwoDimensional; }

    /// Anchors carry the mode, since a report holds several parts: "mode2-vectors".
    std::string Anchor(const char* name) const
    {
        return "mode" + std::to_string(int(result.mode)) + '-' + name;
    }

    static std::string Heading(const std::string& title) { return ReportHeading(4, title); }
    std::string Heading(const char* anchor, const std::string& title) const
    {
        return ReportSectionHeading(Anchor(anchor), title, 4);
    }
};

/// Counts and statistical tests; for a two-dimensional result also the conversion parameters.
std::string SummarySections(const ReportedResult& part);
/// Adjusted vectors, their precision, residuals and checks.
std::string BaselineSections(const ReportedResult& part);
/// Coordinates in three forms, their precision, and the weakest baseline and point.
std::string PointSections(const ReportedResult& part);
/// The control points' weights and screening, and the differences to them and to the free network.
std::string ControlSections(const ReportedResult& part);

} // namespace JqIO::Gnss
