#include "tables/GnssTexts.h"

#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/NumberText.h"

#include <QRegularExpression>

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

bool EqualsIgnoringCase(const QString& text, const char* other)
{
    return text.compare(QLatin1String(other), Qt::CaseInsensitive) == 0;
}

} // namespace

QString FormatNumberText(double value, int decimals)
{
    return FixedText(value, decimals);
}

QString FormatCoefficient(double value)
{
    return ToQString(JqShared::FormatCoefficient(value));
}

QString FormatDms(double degrees, int degreeWidth)
{
    return ToQString(JqShared::FormatDms(degrees, degreeWidth));
}

QString FormatDuration(double seconds)
{
    if (!std::isfinite(seconds) || seconds < 0)
        return {};
    const long long whole = std::llround(seconds);
    return QString::asprintf("%02lld:%02lld:%02lld", whole / 3600, whole / 60 % 60, whole % 60);
}

QDateTime ParseUtcDateTime(const QString& text)
{
    static const QRegularExpression longFraction(R"((\.[0-9]{3})[0-9]+)");
    QString iso = text.trimmed().replace(' ', 'T');
    if (iso.contains('.'))
        iso.replace(longFraction, "\\1");
    if (iso.size() == qsizetype(sizeof "yyyy-MM-dd") - 1)
        iso += "T00:00:00";
    // Without a zone Qt would read local time, and refuse the hour that summer time skips.
    const QStringView time = QStringView(iso).mid(iso.indexOf('T') + 1);
    if (!time.endsWith('Z', Qt::CaseInsensitive) && !time.contains('+') && !time.contains('-'))
        iso += 'Z';
    return QDateTime::fromString(iso, Qt::ISODateWithMs);
}

QString FormatUtcDateTime(const QString& text)
{
    const QDateTime time = ParseUtcDateTime(text);
    return time.isValid() ? FormatUtcDateTime(time) : text;
}

QString FormatUtcDateTime(const QDateTime& time)
{
    // The ISO form is written several times faster than one with a pattern.
    return time.toUTC().toString(Qt::ISODate).chopped(1).replace('T', ' ');
}

QString AdjustmentModeName(AdjustmentMode mode)
{
    return AdjustmentModeText(mode);
}

QString ObservationModeText(const QString& storedMode)
{
    if (EqualsIgnoringCase(storedMode, "Static") ||
        EqualsIgnoringCase(storedMode, "Static or fast static"))
        return "静态";
    if (EqualsIgnoringCase(storedMode, "Kinematic") || EqualsIgnoringCase(storedMode, "PpkPoint") ||
        storedMode == u"记录点" || storedMode == u"动态 PPK")
        return "动态";
    return storedMode;
}

QString SolutionStatusText(const Baseline& baseline)
{
    if (IsTrajectorySolution(baseline) && baseline.solutionEpochs > 0 &&
        double(baseline.fixedEpochs) / baseline.solutionEpochs > 0.9)
        return "固定";
    const QString status = ToQString(baseline.solutionStatus);
    if (status == u"Mixed")
        return "固定/浮点混合";
    if (status == u"Single")
        return "单点";
    if (status == u"DGPS")
        return "码差分";
    if (EqualsIgnoringCase(status, "Fixed"))
        return baseline.frequencyMode.ends_with("固定") ? ToQString(baseline.frequencyMode)
                                                        : "固定";
    return EqualsIgnoringCase(status, "Float") ? "浮点" : status;
}

QStringList ToQStringList(const std::vector<std::string>& texts)
{
    QStringList list;
    list.reserve(qsizetype(texts.size()));
    for (const auto& text : texts)
        list << ToQString(text);
    return list;
}

std::vector<std::string> ToUtf8List(const QStringList& texts)
{
    std::vector<std::string> list;
    list.reserve(texts.size());
    for (const auto& text : texts)
        list.push_back(ToUtf8StdString(text));
    return list;
}

} // namespace DuVazuVa
