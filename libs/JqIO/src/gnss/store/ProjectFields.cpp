#include "gnss/store/ProjectFields.h"

#include "Errors.h"
#include "text/Utf8.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace JqIO::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

constexpr std::array<const char*, 4> UseCodes = {"weighted", "fixed", "check", "excluded"};

[[noreturn]] void RefuseField(const char* complaint, const char* name)
{
    ThrowRuntimeError(std::string(complaint) + name);
}

} // namespace

double ReadFiniteNumber(const QJsonValue& value, const char* name)
{
    if (!value.isDouble() || !std::isfinite(value.toDouble()))
        RefuseField("工程字段必须为有限数值：", name);
    return value.toDouble();
}

double ReadNumberField(const QJsonObject& object, const char* name)
{
    return ReadFiniteNumber(object[QLatin1String(name)], name);
}

bool ReadBoolField(const QJsonObject& object, const char* name)
{
    const QJsonValue value = object[QLatin1String(name)];
    if (!value.isBool())
        RefuseField("工程字段必须为布尔值：", name);
    return value.toBool();
}

std::string ReadStringField(const QJsonObject& object, const char* name)
{
    const QJsonValue value = object[QLatin1String(name)];
    if (!value.isString())
        RefuseField("工程字段必须为字符串：", name);
    return value.toString().toStdString();
}

QJsonObject RequireObject(const QJsonValue& value)
{
    Require(value.isObject(), "工程记录必须为对象");
    return value.toObject();
}

QJsonArray ReadArray(const QJsonValue& value, int length, const char* name)
{
    QJsonArray array = value.toArray();
    if (!value.isArray() || (length >= 0 && array.size() != length))
        RefuseField("工程数组长度或类型错误：", name);
    return array;
}

bool IsWholeNumberWithin(double number, double minimum, double maximum)
{
    return number >= minimum && number <= maximum && number == std::floor(number);
}

int ReadSegmentInteger(const QJsonValue& value, int minimum)
{
    const double number = ReadFiniteNumber(value, "分段整数参数");
    Require(IsWholeNumberWithin(number, minimum, SegmentCountLimit), "分段整数参数无效");
    return int(number);
}

Triple TripleFromJson(const QJsonValue& value)
{
    const QJsonArray array = ReadArray(value, 3, "坐标");
    return {ReadFiniteNumber(array[0], "X"), ReadFiniteNumber(array[1], "Y"),
            ReadFiniteNumber(array[2], "Z")};
}

EllipsoidParameters EllipsoidFromJson(const QJsonValue& value)
{
    const QJsonObject object = RequireObject(value);
    return {ReadStringField(object, "name"), ReadNumberField(object, "semiMajorAxis"),
            ReadNumberField(object, "inverseFlattening")};
}

PlaneFitParameters FourParameterBlockFromJson(const QJsonValue& value)
{
    const QJsonArray array = ReadArray(value, 11, "四参数和高程拟合");
    int position = 0;
    const auto next = [&](const char* name) { return ReadFiniteNumber(array[position++], name); };
    const auto nextType = [&] {
        const double type = next("高程拟合类型");
        Require(IsWholeNumberWithin(type, 0, 3), "高程拟合类型无效");
        return int(type);
    };
    return {next("CX"), next("CY"), next("Ra"), next("Km"), nextType(), next("a"),
            next("b"),  next("c"),  next("d"),  next("e"),  next("f")};
}

T47SevenParameters SevenParameterBlockFromJson(const QJsonValue& value)
{
    const QJsonArray array = ReadArray(value, 7, "地心七参数");
    int position = 0;
    const auto next = [&](const char* name) { return ReadFiniteNumber(array[position++], name); };
    return {next("CX"), next("CY"), next("CZ"), next("RX"), next("RY"), next("RZ"), next("Km")};
}

bool IsZoneWidth(double width)
{
    return width == 0 || width == 3 || width == 6;
}

void CheckGeneralMembers(const Project& project)
{
    Require(project.configuredNetworkReferenceFactor > 0, "设置网参考因子必须为正数");
    Require(project.baselineCheckFixedError >= 0 && project.baselineCheckProportionalErrorPpm >= 0,
            "基线检核固定误差和比例误差不能为负数");
}

void CheckProjection(const GaussProjectionSettings& settings)
{
    Require(IsZoneWidth(settings.zoneWidth), "无效的投影分带");
    for (const PlaneFitParameters& block : {settings.forward, settings.inverse})
        Require(IsWholeNumberWithin(block.Type, 0, 3), "高程拟合类型无效");
}

void CheckSegments(double fixedCount, double maximumDifference)
{
    Require(IsWholeNumberWithin(fixedCount, 0, 2) && maximumDifference >= 0, "分段复核数据无效");
}

void CheckBaseline(const Baseline& baseline)
{
    Require(baseline.sourceLine <= std::uint32_t(std::numeric_limits<std::int32_t>::max()),
            "sourceLine 必须为非负整数");
    if (baseline.hasSegmentConsistency)
        CheckSegments(baseline.segmentFixedCount, baseline.segmentMaximumDifferenceMeters);
}

void CheckOriginalFields(std::span<const std::string> fields)
{
    constexpr std::size_t height = 6;
    for (const std::string& field : fields.first(std::min(fields.size(), height)))
        Require(!ToQString(field).trimmed().isEmpty(), "原始控制点字段必须为非空文本");
}

const char* ControlPointUseCode(ControlPointUse use)
{
    return UseCodes.at(std::size_t(use));
}

ControlPointUse ParseControlPointUse(const QString& code)
{
    for (std::size_t use = 0; use < UseCodes.size(); ++use) {
        if (code == QLatin1String(UseCodes[use]))
            return ControlPointUse(use);
    }
    ThrowRuntimeError("控制点 mode 必须为 weighted、fixed、check 或 excluded");
}

} // namespace JqIO::Gnss
