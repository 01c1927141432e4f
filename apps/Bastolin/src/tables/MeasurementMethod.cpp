#include "tables/MeasurementMethod.h"

#include "gnss/AntennaHeights.h"
#include "text/Utf8.h"

#include <QStringList>

namespace DuVazuVa {
namespace {

using JqService::Gnss::AntennaHeightMethod;

constexpr int PhaseCenter = int(AntennaHeightMethod::PhaseCenter);

QString MethodName(int method)
{
    return method < 0 ? "未识别量至" : AntennaHeightMethodText(AntennaHeightMethod(method));
}

} // namespace

int MeasurementMethodIndex(const QString& text)
{
    const auto method = JqService::Gnss::FindMeasuringMethod(ToUtf8StdString(text));
    return method ? int(*method) : -1;
}

MeasuredToSummary DescribeMeasurementMethod(const JqDomain::Gnss::ObservationFile& file)
{
    if (file.occupations.empty()) {
        const QString stored = ToQString(file.measurementMethod);
        const bool implied = stored.isEmpty() && !IsHcnFile(file);
        const int method = implied ? PhaseCenter : MeasurementMethodIndex(stored);
        return {method, MethodName(method), stored, method < 0};
    }

    const int first = MeasurementMethodIndex(ToQString(file.occupations.front().measurementMethod));
    bool mixed = false;
    QStringList lines;
    QStringList unknown;
    for (const auto& point : file.occupations) {
        const QString station = ToQString(point.station);
        const QString stored = ToQString(point.measurementMethod);
        const int method = MeasurementMethodIndex(stored);
        mixed = mixed || method != first;
        if (method < 0)
            unknown << station;
        lines << station + "：" + MethodName(method) + "（" + stored + "）";
    }

    const QString detail = lines.join('\n');
    if (!unknown.isEmpty()) {
        const QString lead =
            "以下记录点量至未识别：%1。请核对这些点的原始记录；文件头量至不能代替逐点量至。\n";
        return {-1, MethodName(-1), lead.arg(unknown.join("、")) + detail, true};
    }
    if (mixed)
        return {-1, "多个值",
                "各记录点量至不同，保留各点原始方式；主动选择量至才会统一修改。\n" + detail};
    return {first, MethodName(first), detail};
}

} // namespace DuVazuVa
