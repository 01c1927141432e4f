#include "gnss/quality/QualityChecks.h"

#include "gnss/Matrix3.h"
#include "text/NumberText.h"

#include <string_view>
#include <unordered_map>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using Status = QualityStatus;

namespace {

void Count(QualityCategoryCount& count, Status status)
{
    ++count.total;
    ++(IsPassed(status) ? count.passed : IsExceeded(status) ? count.failed : count.notChecked);
}

/// What outweighs what when several checks concern one baseline.
int Severity(Status status)
{
    return IsExceeded(status) ? 3 : status == Status::NotChecked ? 2 : IsPassed(status) ? 1 : 0;
}

std::vector<QualityCategoryCount> CountCategories(const std::vector<QualityCheckItem>& items)
{
    QualityCategoryCount baselines{QualityCategory::BaselineResults};
    QualityCategoryCount repeats{QualityCategory::RepeatedBaselines};
    QualityCategoryCount synchronous{QualityCategory::SynchronousLoops};
    QualityCategoryCount asynchronous{QualityCategory::AsynchronousLoops};
    std::unordered_map<std::string_view, Status> worstOfBaseline;
    for (const QualityCheckItem& item : items) {
        const Status status = StatusOf(item);
        switch (item.kind) {
        case QualityCheckKind::RepeatedBaseline:
            Count(repeats, status);
            break;
        case QualityCheckKind::SynchronousLoop:
            Count(synchronous, status);
            break;
        case QualityCheckKind::AsynchronousLoop:
            Count(asynchronous, status);
            break;
        case QualityCheckKind::BaselinePrecision:
        case QualityCheckKind::FreeCorrection:
        case QualityCheckKind::ConstraintDifference: {
            Status& worst = worstOfBaseline.try_emplace(item.name, status).first->second;
            if (Severity(status) > Severity(worst))
                worst = status;
            break;
        }
        case QualityCheckKind::UndeterminedLoop:
        case QualityCheckKind::PointPrecision:
            break;
        }
    }
    for (const auto& entry : worstOfBaseline)
        Count(baselines, entry.second);
    return {baselines, repeats, synchronous, asynchronous};
}

/// Long loops may be the only ones that would show a wrongly centred antenna. They have no verdict,
/// so the surveyor gets to see how they close.
std::string OnlyChecksText(const std::vector<QualityCheckItem>& items)
{
    const auto used = [](const QualityCheckItem* loop) {
        return loop->totalMm / VerdictOf(*loop).totalLimitMm;
    };
    int count = 0;
    const QualityCheckItem* worst = nullptr;
    for (const QualityCheckItem& item : items) {
        if (!IsOnlyCheck(item))
            continue;
        ++count;
        if (!worst || used(&item) > used(worst))
            worst = &item;
    }
    if (!worst)
        return {};
    const auto millimetres = [](double value) {
        return JqShared::FormatFixedNumber(value, 1) + " mm";
    };
    return "；其中 " + std::to_string(count) +
           " 个异步环边数超过规范，但部分基线只有它们能检核，请核对闭合差：全长最大 " +
           millimetres(worst->totalMm) + "，限差 " + millimetres(VerdictOf(*worst).totalLimitMm);
}

QualityCheckSummary Summarize(const std::vector<QualityCheckItem>& items, const QualityGrade& grade)
{
    QualityCheckSummary row;
    row.gradeCode = grade.code;
    for (const QualityCheckItem& item : items) {
        for (const QualityEvaluation& evaluation : item.evaluations) {
            row.passed += evaluation.status == Status::Passed;
            row.exceeded += evaluation.status == Status::Exceeded;
            row.passedProvisional += evaluation.status == Status::PassedProvisional;
            row.exceededProvisional += evaluation.status == Status::ExceededProvisional;
            row.notChecked += evaluation.status == Status::NotChecked;
            row.notApplicable += evaluation.status == Status::NotApplicable;
        }
    }
    if (row.exceeded > 0) {
        row.status = Status::Exceeded;
        row.text = "已检核项目存在超限";
    } else if (row.exceededProvisional > 0) {
        row.status = Status::ExceededProvisional;
        row.text = "已完成限差比较的项目存在超限";
    } else {
        row.text = row.passed + row.passedProvisional > 0 ? "已检核项目未见超限" : "暂无已检核项目";
    }
    if (row.notChecked > 0)
        row.text += "；未检核 " + std::to_string(row.notChecked) + " 项" + OnlyChecksText(items);
    return row;
}

} // namespace

bool AppendCheckItem(QualityCheckSet& set, QualityCheckItem item)
{
    if (set.items.size() >= MaxCheckItems) {
        set.complete = false;
        return false;
    }
    set.items.push_back(std::move(item));
    return true;
}

QualityEvaluation NewEvaluation(const QualityGrade& grade)
{
    QualityEvaluation evaluation;
    evaluation.gradeCode = grade.code;
    return evaluation;
}

void SetComponents(QualityCheckItem& item, const Triple& metres)
{
    item.component1Mm = 1000 * metres[0];
    item.component2Mm = 1000 * metres[1];
    item.component3Mm = 1000 * metres[2];
    item.totalMm = 1000 * Length(metres);
}

bool ComponentsWithin(const QualityCheckItem& item, double limitMm)
{
    return std::abs(item.component1Mm) <= limitMm && std::abs(item.component2Mm) <= limitMm &&
           std::abs(item.component3Mm) <= limitMm;
}

bool IsOnlyCheck(const QualityCheckItem& loop)
{
    const QualityEvaluation& verdict = VerdictOf(loop);
    return verdict.status == Status::NotChecked && verdict.maxEdges > 0 &&
           loop.sidesToCheck > verdict.maxEdges;
}

Status Verdict(bool withinLimit)
{
    return withinLimit ? Status::Passed : Status::Exceeded;
}

Status ProvisionalVerdict(bool withinLimit)
{
    return withinLimit ? Status::PassedProvisional : Status::ExceededProvisional;
}

void SummarizeChecks(QualityCheckSet& set, const QualityGrade& grade)
{
    const std::string capNote = "质量检核达到搜索或结果数量上限，报告只保留部分逐项结果。";
    set.categoryCounts = CountCategories(set.items);
    set.summaryRows = {Summarize(set.items, grade)};
    set.summary = grade.name + "网：" + set.summaryRows.front().text + "。";
    std::erase(set.notes, capNote);
    std::erase(set.notes, UnlistedLoopsNote);
    if (!set.allLoopsListed)
        set.notes.emplace_back(UnlistedLoopsNote);
    if (!set.complete) {
        set.notes.push_back(capNote);
        set.summary = grade.name + "网：检核未完成（达到搜索或结果数量上限）。";
    }
}

} // namespace JqAlgorithm::Gnss
