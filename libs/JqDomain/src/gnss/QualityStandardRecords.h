#pragma once

#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// The survey standards that a network can be judged against.
enum class QualityStandardKind {
    Gnss = 0,        // GB/T 18314
    Engineering = 1, // GB 50026
    Urban = 2,       // CJJ/T 73
    Railway = 3,     // TB 10101
};

/// The limits of one grade. -1 means that the standard gives no such value.
struct QualityGrade {
    std::string code;
    std::string name;
    double averageSideKm = -1;
    double fixedErrorMm = 0;
    double proportionalErrorPpm = 0;
    double constraintSideRelative = -1; // N of 1/N
    double weakestSideRelative = -1;    // N of 1/N
    double pointHorizontalMm = -1;
    double pointVerticalMm = -1;
    double baselineHorizontalMm = -1;
    double baselineVerticalMm = -1;
    int maxAsyncLoopEdges = 0; // 0: any number
    double syncLoopComponentPpm = -1;
    double syncLoopTotalPpm = -1;
};

struct QualityStandard {
    QualityStandardKind kind = QualityStandardKind::Gnss;
    std::string code;
    std::string name;
    std::string defaultGrade;
    std::vector<QualityGrade> grades;
};

/// One limit of a grade, ready for display.
struct QualityLimitRow {
    std::string label;
    std::string value;
};

struct QualityGradeChoice {
    std::string code;
    std::string name;
    std::vector<QualityLimitRow> limits;
};

/// A standard as the settings dialog offers it.
struct QualityStandardChoice {
    std::string code;
    std::string name;
    std::string defaultGrade;
    std::vector<QualityGradeChoice> grades;
};

} // namespace JqDomain::Gnss
