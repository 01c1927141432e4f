#include "levelling/SegmentCalculation.h"

#include "levelling/SightReduction.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"
#include "text/TextFields.h"

#include <cmath>
#include <span>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using namespace JqShared;

double MisclosureLimit(double distance)
{
    return 0.06 * std::sqrt(std::max(0.0, distance / 1000));
}

/// Twice the distance meter's 10 mm + 10 ppm.
double DistanceDifferenceLimit(double distance)
{
    return 2 * (0.01 + distance * 1e-5);
}

constexpr double SightImbalanceShare = 0.05;

struct Header {
    std::string from;
    double fromHeight = 0; // of the instrument in a reciprocal pair, else of the target
    std::string to;
    double toHeight = 0;
    double stations = 0; // whole; a double, so that no number in a file overflows it

    std::string Route() const { return from + " 至 " + to; }
};

std::optional<Header> ParseHeader(std::string_view line)
{
    const auto fields = SplitFields(line);
    if (fields.size() < 6 || fields[0] != "HH")
        return std::nullopt;
    const double stations = std::round(FieldAs<double>(fields[5]).value_or(-1));
    if (stations < 0)
        return std::nullopt;
    return Header{std::string(fields[1]), ParseNumberOrZero(fields[2]), std::string(fields[3]),
                  ParseNumberOrZero(fields[4]), stations};
}

struct Sight : ReducedSight {
    double targetHeight = 0;
};

std::string Field(double number)
{
    return ',' + FormatFixedNumber(number, 4);
}

class SegmentWalk {
public:
    SegmentWalk(std::span<const std::string_view> lines, const TriangleHeightCorrection& correction,
                SegmentCalculationResult& result)
        : m_rest(lines), m_correction(correction), m_result(result)
    {
    }

    /// False at the end, and after an error that leaves the next header unknown.
    bool ComputeNext()
    {
        if (m_rest.empty())
            return false;
        const auto header = ParseHeader(TakeLine());
        if (!header)
            return Stop("存在非 HH 头记录，已停止计算");
        return header->stations == 0 ? ComputeReciprocal(*header) : ComputeStations(*header);
    }

private:
    bool ComputeReciprocal(const Header& header)
    {
        if (m_rest.size() < 2)
            return Stop("HH 模式 0 缺少往返观测行");
        const auto out = TakeSight();
        const auto back = TakeSight();
        if (!out || !back)
            return Stop("HH 模式 0 观测行格式不正确");

        const double forward = header.fromHeight + out->heightDifference - out->targetHeight;
        const double backward = header.toHeight + back->heightDifference - back->targetHeight;
        const double misclosure = forward + backward;
        const double distance = (out->horizontalDistance + back->horizontalDistance) / 2;
        const double difference = out->horizontalDistance - back->horizontalDistance;
        AddSegment(header, (forward - backward) / 2, distance, Field(misclosure),
                   Field(difference));
        if (std::abs(misclosure) > MisclosureLimit(distance))
            AddError("错误：" + header.Route() + " 高程往返差超限");
        if (std::abs(difference) > DistanceDifferenceLimit(distance))
            AddError("错误：" + header.Route() + " 距离往返差超限");
        return true;
    }

    bool ComputeStations(const Header& header)
    {
        if (double(m_rest.size()) < 2 * header.stations)
            return Stop("HH 模式多站观测行不足");
        const auto sights = std::size_t(2 * header.stations);
        double height = 0, backDistance = 0, foreDistance = 0;
        for (std::size_t i = 0; i < sights; ++i) {
            const auto sight = TakeSight();
            if (!sight) {
                AddError("HH 模式多站观测行格式不正确");
                break;
            }
            const double targetHeight = i == 0            ? header.fromHeight
                                        : i == sights - 1 ? header.toHeight
                                                          : sight->targetHeight;
            const bool isBack = i % 2 == 0;
            height += (isBack ? -1 : 1) * (sight->heightDifference - targetHeight);
            (isBack ? backDistance : foreDistance) += sight->horizontalDistance;
        }

        const double distance = backDistance + foreDistance;
        AddSegment(header, height, distance, ",0", ",0");
        if (std::abs(backDistance - foreDistance) > SightImbalanceShare * distance) {
            m_result.messages.push_back("警告：" + header.Route() + " 前后视距差超限");
            ++m_result.warningCount;
        }
        return true;
    }

    std::string_view TakeLine()
    {
        const std::string_view line = m_rest.front();
        m_rest = m_rest.subspan(1);
        return line;
    }

    std::optional<Sight> TakeSight()
    {
        const auto fields = SplitFields(TakeLine());
        if (fields.size() < 4)
            return std::nullopt;
        return Sight{ComputeTriangleHeight(ParseNumberOrZero(fields[1]),
                                           ParseNumberOrZero(fields[2]), m_correction),
                     ParseNumberOrZero(fields[3])};
    }

    void AddSegment(const Header& header, double height, double distance,
                    const std::string& misclosureField, const std::string& differenceField)
    {
        const std::string start = header.from + ',' + header.to + Field(height);
        m_result.detailText += start + misclosureField + Field(distance) + differenceField + '\n';
        m_result.summaryText += start + Field(distance / 1000) + '\n';
    }

    void AddError(const std::string& text)
    {
        m_result.messages.push_back(text);
        ++m_result.errorCount;
    }

    bool Stop(const std::string& error)
    {
        AddError(error);
        return false;
    }

    std::span<const std::string_view> m_rest;
    const TriangleHeightCorrection& m_correction;
    SegmentCalculationResult& m_result;
};

} // namespace

SegmentCalculationResult CalculateSegments(std::string_view dataText,
                                           const TriangleHeightCorrection& correction)
{
    const auto lines = SplitNonEmptyLines(dataText);
    SegmentCalculationResult result;
    SegmentWalk walk(lines, correction, result);
    while (walk.ComputeNext()) {
    }
    result.success = !result.detailText.empty() && result.errorCount == 0;
    result.message = std::string(result.success ? "三角高程计算完成" : "三角高程计算存在错误") +
                     ", errors=" + std::to_string(result.errorCount) +
                     ", warnings=" + std::to_string(result.warningCount);
    return result;
}

} // namespace JqAlgorithm
