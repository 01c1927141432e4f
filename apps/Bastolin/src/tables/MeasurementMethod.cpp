#include "tables/MeasurementMethod.h"

#include "text/Utf8.h"

#include <QStringList>

namespace DuVazuVa {
namespace {

constexpr int PhaseCenter = 2;

QString methodName(int method)
{
    static const QStringList names{"底部高（杆高）", "斜高", "相位中心高"};
    return names.value(method, "未识别量至");
}

} // namespace

int MeasurementMethodIndex(const QString& text)
{
    if (text.contains("底部高") || text.contains("杆高"))
        return 0;
    if (text.contains("斜高"))
        return 1;
    return text.contains("相位中心") ? PhaseCenter : -1;
}

MeasuredToSummary DescribeMeasurementMethod(const JqDomain::Gnss::ObservationFile& file)
{
    if (file.occupations.empty()) {
        const QString stored = ToQString(file.measurementMethod);
        const bool implied = stored.isEmpty() && !file.version.starts_with("HCN ");
        const int method = implied ? PhaseCenter : MeasurementMethodIndex(stored);
        return {method, methodName(method), stored, method < 0};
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
        lines << station + "：" + methodName(method) + "（" + stored + "）";
    }

    const QString detail = lines.join('\n');
    if (!unknown.isEmpty()) {
        const QString lead =
            "以下记录点量至未识别：%1。请核对这些点的原始记录；文件头量至不能代替逐点量至。\n";
        return {-1, methodName(-1), lead.arg(unknown.join("、")) + detail, true};
    }
    if (mixed)
        return {-1, "多个值",
                "各记录点量至不同，保留各点原始方式；主动选择量至才会统一修改。\n" + detail};
    return {first, methodName(first), detail};
}

} // namespace DuVazuVa
