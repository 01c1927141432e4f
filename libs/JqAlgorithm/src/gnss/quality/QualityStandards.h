#pragma once

#include "gnss/NetworkInput.h"
#include "gnss/QualityStandardRecords.h"

#include <array>
#include <string_view>

// The survey standards and their limits. The tables never change: any thread may read them.
namespace JqAlgorithm::Gnss {

const std::vector<JqDomain::Gnss::QualityStandard>& QualityStandardTable();

/// The standards that a user can choose. The railway standard is only honoured in old projects.
const std::vector<JqDomain::Gnss::QualityStandardChoice>& QualityStandardCatalogue();

/// Null when the code is not exactly one of the table.
const JqDomain::Gnss::QualityStandard* FindQualityStandard(std::string_view code);
const JqDomain::Gnss::QualityGrade*
FindQualityGrade(const JqDomain::Gnss::QualityStandard& standard, std::string_view code);

/// The standard's designation and its clause; `clauses` has one for each kind of standard.
std::string CiteClause(JqDomain::Gnss::QualityStandardKind kind,
                       const std::array<std::string_view, 4>& clauses);

std::vector<JqDomain::Gnss::QualityLimitRow>
DescribeGradeLimits(const JqDomain::Gnss::QualityStandard& standard,
                    const JqDomain::Gnss::QualityGrade& grade);

/// One grade of one standard.
struct QualityRules {
    const JqDomain::Gnss::QualityStandard& standard;
    const JqDomain::Gnss::QualityGrade& grade;

    /// The standard error that the grade allows a baseline of this length.
    double BaselineSigmaMm(double length) const;

    bool IsGnssStandard() const;

    /// That grade has rules of its own, which need more than baseline results.
    bool IsGnssGradeB() const;
};

/// Throws when the project names no grade of the table.
QualityRules ChosenQualityRules(const NetworkInput& input);

} // namespace JqAlgorithm::Gnss
