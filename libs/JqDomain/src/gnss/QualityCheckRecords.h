#pragma once

#include <string>
#include <vector>

namespace JqDomain::Gnss {

enum class QualityStatus {
    Passed = 0,
    Exceeded = 1,
    PassedProvisional = 2, // rests on incomplete evidence or on internal precision only
    ExceededProvisional = 3,
    NotChecked = 4,
    NotApplicable = 5,
};

constexpr bool IsPassed(QualityStatus status)
{
    return status == QualityStatus::Passed || status == QualityStatus::PassedProvisional;
}

constexpr bool IsExceeded(QualityStatus status)
{
    return status == QualityStatus::Exceeded || status == QualityStatus::ExceededProvisional;
}

/// The verdict word of tables and reports.
constexpr const char* QualityStatusText(QualityStatus status)
{
    if (IsPassed(status))
        return "通过";
    if (IsExceeded(status))
        return "超限";
    return status == QualityStatus::NotApplicable ? "不适用" : "未检核";
}

/// "D级" for a grade that is one letter; "四等" stays as it is.
inline std::string GradeLabel(const std::string& gradeCode)
{
    return gradeCode.size() == 1 ? gradeCode + "级" : gradeCode;
}

enum class QualityCheckKind {
    RepeatedBaseline = 0,
    SynchronousLoop = 1,
    AsynchronousLoop = 2,
    UndeterminedLoop = 3, // one of its baselines has no observation period
    PointPrecision = 4,
    BaselinePrecision = 5,
    FreeCorrection = 6,
    ConstraintDifference = 7, // constrained minus free-network correction
};

enum class QualityCategory {
    BaselineResults = 0,
    RepeatedBaselines = 1,
    SynchronousLoops = 2,
    AsynchronousLoops = 3,
};

/// The verdict of one item against one grade. A limit of -1 is not used.
struct QualityEvaluation {
    std::string gradeCode;
    QualityStatus status = QualityStatus::NotChecked;
    double componentLimitMm = -1;
    double totalLimitMm = -1;
    double horizontalLimitMm = -1;
    double verticalLimitMm = -1;
    double lengthErrorLimitMm = -1;
    int maxEdges = 0;
    std::string basis;
};

/// One checked thing. The components are X, Y and Z for ranges, closures and corrections, and
/// horizontal, vertical and 0 for precisions.
struct QualityCheckItem {
    QualityCheckKind kind = QualityCheckKind::RepeatedBaseline;
    std::string name;
    std::string clause;
    std::string message;
    std::vector<std::string> baselineIds;
    int count = 0;
    /// Of an asynchronous loop: each of its baselines lies in a loop of at most so many sides.
    int sidesNeeded = 0;
    /// The same with asynchronous loops and repeated baselines only. Synchronous ones close even
    /// when an antenna isn't centred.
    int sidesToCheck = 0;
    double component1Mm = 0;
    double component2Mm = 0;
    double component3Mm = 0;
    double totalMm = 0;
    double meanLengthM = 0;
    bool precisionAvailable = false;
    double lengthSigmaMm = 0;
    bool evidenceComplete = false;
    std::vector<QualityEvaluation> evaluations;
};

/// The item's first evaluation; an unchecked one when it has none.
inline const QualityEvaluation& VerdictOf(const QualityCheckItem& item)
{
    static const QualityEvaluation none;
    return item.evaluations.empty() ? none : item.evaluations.front();
}

inline QualityStatus StatusOf(const QualityCheckItem& item)
{
    return VerdictOf(item).status;
}

struct QualityCheckSummary {
    std::string gradeCode;
    QualityStatus status = QualityStatus::NotChecked;
    int passed = 0;
    int exceeded = 0;
    int passedProvisional = 0;
    int exceededProvisional = 0;
    int notChecked = 0;
    int notApplicable = 0;
    std::string text;
};

struct QualityCategoryCount {
    QualityCategory category = QualityCategory::BaselineResults;
    int total = 0;
    int passed = 0;
    int failed = 0;
    int notChecked = 0;
};

/// All checks of a network against one standard and grade.
struct QualityCheckSet {
    std::string standardName = "GB/T 18314—2024　全球导航卫星系统（GNSS）测量规范";
    std::string gradeCode = "D";
    int baselinesWithInterval = 0;
    int baselinesWithoutInterval = 0;
    int sessionCount = 0;
    bool complete = true;       // false once a result cap was reached
    bool allLoopsListed = true; // the independent ones are always checked
    int unlistedLoops = 0;      // independent ones, not exceeded, but too many to list
    std::vector<QualityCheckItem> items;
    std::vector<QualityCategoryCount> categoryCounts;
    std::vector<QualityCheckSummary> summaryRows;
    std::vector<std::string> notes;
    std::string summary;
};

/// The checks of repeated baselines and loops. Shared between threads, so never changed.
struct ObservationQuality {
    std::string signature; // of the baselines that were checked
    std::string standardCode;
    QualityCheckSet checks;
};

} // namespace JqDomain::Gnss
