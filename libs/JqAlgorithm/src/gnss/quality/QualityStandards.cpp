#include "gnss/quality/QualityStandards.h"

#include "Errors.h"
#include "FindRecord.h"
#include "text/NumberText.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using Kind = QualityStandardKind;

namespace {

std::string FormatFixed3(double value)
{
    return JqShared::FormatFixedNumber(value, 3);
}

std::string OneIn(double denominator)
{
    return "1/" + std::to_string(static_cast<long long>(denominator));
}

QualityLimitRow SynchronousLoopRow(Kind kind, const QualityGrade& grade)
{
    if (kind == Kind::Railway)
        return {"同步环检核", "不适用（本规范未规定）"};
    if (kind == Kind::Urban)
        return {"同步环分量/全长相对闭合差", FormatFixed3(grade.syncLoopComponentPpm) + " / " +
                                                 FormatFixed3(grade.syncLoopTotalPpm) + " ppm"};
    return {"同步环分量/全长限差", kind == Kind::Gnss ? "√3σ/5；3σ/5" : "√nσ/5；√(3n)σ/5"};
}

} // namespace

const std::vector<QualityStandard>& QualityStandardTable()
{
    // clang-format off
    static const std::vector<QualityStandard> table = {
        //                    side   a   b  constraint weakest  point H, V  baseline H, V  edges  sync ppm
        {Kind::Gnss, "GBT18314_2024", "GB/T 18314—2024　全球导航卫星系统（GNSS）测量规范", "D", {
            {"B", "B级",        50,  3,  1,     -1,     -1,     5, 10,      5, 10,         6,   -1, -1},
            {"C", "C级",        15,  5,  3,     -1,     -1,    10, 15,     10, 20,         6,   -1, -1},
            {"D", "D级",         5, 10, 10,     -1,     -1,    15, 30,     20, 40,         8,   -1, -1},
            {"E", "E级",         2, 10, 20,     -1,     -1,    15, 30,     20, 40,        10,   -1, -1}}},
        {Kind::Engineering, "GB50026_2020", "GB 50026—2020　工程测量标准", "四等", {
            {"二等", "二等",     9, 10,  2, 250000, 120000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"三等", "三等",   4.5, 10,  5, 150000,  70000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"四等", "四等",     2, 10, 10, 100000,  40000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"一级", "一级",     1, 10, 20,  40000,  20000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"二级", "二级",   0.5, 10, 40,  20000,  10000,    -1, -1,     -1, -1,         0,   -1, -1}}},
        {Kind::Urban, "CJJT73_2019", "CJJ/T 73—2019　卫星定位城市测量技术标准", "四等", {
            {"二等", "二等",     9,  5,  2,     -1, 120000,    -1, -1,     -1, -1,         6,    2,  3},
            {"三等", "三等",     5,  5,  2,     -1,  80000,    -1, -1,     -1, -1,         8,    3,  5},
            {"四等", "四等",     2, 10,  5,     -1,  45000,    -1, -1,     -1, -1,        10,    6, 10},
            {"一级", "一级",     1, 10,  5,     -1,  20000,    -1, -1,     -1, -1,        10,    9, 15},
            {"二级", "二级",     1, 10,  5,     -1,  10000,    -1, -1,     -1, -1,        10,    9, 15}}},
        {Kind::Railway, "TB10101_2018", "TB 10101—2018　铁路工程测量规范", "四等", {
            {"一等", "一等",    -1,  5,  1, 500000, 250000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"二等", "二等",    -1,  5,  2, 250000, 180000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"三等", "三等",    -1,  5,  3, 180000, 100000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"四等", "四等",    -1,  6,  4, 100000,  70000,    -1, -1,     -1, -1,         0,   -1, -1},
            {"五等", "五等",    -1, 10,  5,  70000,  40000,    -1, -1,     -1, -1,         0,   -1, -1}}},
    };
    // clang-format on
    return table;
}

const std::vector<QualityStandardChoice>& QualityStandardCatalogue()
{
    static const auto catalogue = [] {
        std::vector<QualityStandardChoice> choices;
        for (const QualityStandard& standard : QualityStandardTable()) {
            if (standard.kind == Kind::Railway)
                continue;
            choices.push_back({standard.code, standard.name, standard.defaultGrade, {}});
            for (const QualityGrade& grade : standard.grades)
                choices.back().grades.push_back(
                    {grade.code, grade.name, DescribeGradeLimits(standard, grade)});
        }
        return choices;
    }();
    return catalogue;
}

const QualityStandard* FindQualityStandard(std::string_view code)
{
    return JqShared::FindRecord(QualityStandardTable(), &QualityStandard::code, code);
}

const QualityGrade* FindQualityGrade(const QualityStandard& standard, std::string_view code)
{
    return JqShared::FindRecord(standard.grades, &QualityGrade::code, code);
}

std::string CiteClause(Kind kind, const std::array<std::string_view, 4>& clauses)
{
    constexpr const char* designations[] = {"GB/T 18314—2024", "GB 50026—2020", "CJJ/T 73—2019",
                                            "TB 10101—2018"};
    const auto index = static_cast<std::size_t>(kind);
    if (index >= clauses.size())
        return {};
    return std::string(designations[index]).append(" ").append(clauses[index]);
}

std::vector<QualityLimitRow> DescribeGradeLimits(const QualityStandard& standard,
                                                 const QualityGrade& grade)
{
    const QualityRules rules{standard, grade};
    std::vector<QualityLimitRow> rows = {
        {"平均边长 (km)",
         grade.averageSideKm > 0 ? FormatFixed3(grade.averageSideKm) : "规范未规定"},
        {"固定误差 a (mm)", FormatFixed3(grade.fixedErrorMm)},
        {"比例误差 b (mm/km)", FormatFixed3(grade.proportionalErrorPpm)},
    };
    if (grade.constraintSideRelative > 0)
        rows.push_back({"约束点边长相对中误差", OneIn(grade.constraintSideRelative)});
    if (grade.weakestSideRelative > 0)
        rows.push_back({"最弱边边长相对中误差", OneIn(grade.weakestSideRelative)});
    if (grade.pointHorizontalMm > 0) {
        rows.push_back({"点位水平分量 (mm)", FormatFixed3(grade.pointHorizontalMm)});
        rows.push_back({"点位垂直分量 (mm)", FormatFixed3(grade.pointVerticalMm)});
    }
    if (grade.baselineHorizontalMm > 0) {
        rows.push_back({"基线水平分量 (mm)", FormatFixed3(grade.baselineHorizontalMm)});
        rows.push_back({"基线垂直分量 (mm)", FormatFixed3(grade.baselineVerticalMm)});
    }
    rows.push_back({"复测基线限差", "2√2σ"});
    rows.push_back(SynchronousLoopRow(standard.kind, grade));
    rows.push_back(
        {"异步环分量/全长限差", rules.IsGnssStandard() ? "3√nσ / 3√(3n)σ" : "2√nσ / 2√(3n)σ"});
    if (grade.maxAsyncLoopEdges > 0)
        rows.push_back({"异步环最大边数", std::to_string(grade.maxAsyncLoopEdges)});
    rows.push_back({"无约束平差基线改正数", rules.IsGnssGradeB() ? "不适用" : "3σ"});
    return rows;
}

double QualityRules::BaselineSigmaMm(double length) const
{
    return std::hypot(grade.fixedErrorMm, length * grade.proportionalErrorPpm / 1000);
}

bool QualityRules::IsGnssStandard() const
{
    return standard.kind == Kind::Gnss;
}

bool QualityRules::IsGnssGradeB() const
{
    return IsGnssStandard() && grade.code == "B";
}

QualityRules ChosenQualityRules(const NetworkInput& input)
{
    const QualityStandard* standard = FindQualityStandard(input.qualityStandard);
    Require(standard, "质量规范无效");
    const QualityGrade* grade = FindQualityGrade(*standard, input.qualityGrade);
    Require(grade, "质量等级与所选规范不匹配");
    return {*standard, *grade};
}

} // namespace JqAlgorithm::Gnss
