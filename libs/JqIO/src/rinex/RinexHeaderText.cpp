#include "rinex/RinexHeaderText.h"

#include "files/TextFile.h"

#include <cmath>
#include <optional>

namespace JqIO {
namespace {

constexpr qint64 Mebibyte = 1 << 20;
constexpr const char* PositionLabel = "APPROX POSITION XYZ";

/// What stands before the label.
std::optional<QByteArray> ValueOf(const QByteArray& line, const char* label)
{
    const qsizetype at = line.indexOf(label);
    if (at < 0 || line.mid(60).trimmed() == "COMMENT")
        return {};
    return line.left(at).trimmed();
}

QByteArrayList Words(const QByteArray& text)
{
    return text.simplified().split(' ');
}

std::string FormatEpochTime(const QByteArray& text)
{
    const QByteArrayList parts = Words(text);
    bool isNumber = false;
    const double seconds = parts.value(5).toDouble(&isNumber);
    if (!isNumber || !(seconds >= 0 && seconds < 100))
        return DecodeText(text.simplified()).toStdString();
    const int milliseconds = std::lround(seconds * 1000);
    return QString::asprintf("%04d-%02d-%02d %02d:%02d:%02d.%03d", parts[0].toInt(),
                             parts[1].toInt(), parts[2].toInt(), parts[3].toInt(), parts[4].toInt(),
                             milliseconds / 1000, milliseconds % 1000)
        .toStdString();
}

bool ParsePosition(const QByteArrayList& parts, JqDomain::RinexObservationInfo& info)
{
    bool valid = true;
    for (int axis = 0; double* value : {&info.x, &info.y, &info.z}) {
        bool isNumber = false;
        *value = parts[axis++].toDouble(&isNumber);
        valid &= isNumber && std::isfinite(*value);
    }
    return valid;
}

bool IsPositionLine(const QByteArray& line)
{
    return ValueOf(line, PositionLabel).has_value();
}

/// Replaces every position line, keeping its line end; false when there is none.
bool RewritePosition(QByteArrayList& lines, const JqDomain::UCoordinatePoint& geocentric)
{
    const QByteArray position =
        QString::asprintf("%14.4f%14.4f%14.4f", geocentric.x, geocentric.y, geocentric.z)
            .toLatin1()
            .leftJustified(60) +
        PositionLabel;
    bool found = false;
    for (QByteArray& line : lines) {
        if (!IsPositionLine(line))
            continue;
        line = position + line.right(line.endsWith("\r\n") ? 2 : line.endsWith('\n') ? 1 : 0);
        found = true;
    }
    return found;
}

/// A mebibyte, and what its last line lacks.
QByteArray ReadWholeLines(QFile& file)
{
    QByteArray piece = file.read(Mebibyte);
    return piece.endsWith('\n') ? piece : piece + file.readLine();
}

/// With their line ends.
QByteArrayList SplitLines(const QByteArray& text)
{
    QByteArrayList lines;
    for (qsizetype start = 0; start < text.size(); start += lines.last().size()) {
        const qsizetype end = text.indexOf('\n', start);
        lines << text.mid(start, end < 0 ? -1 : end + 1 - start);
    }
    return lines;
}

/// Longer lines come in pieces. Their size is set aside for each line, so it is small.
QByteArray NextObservationLine(QFile& file)
{
    constexpr qint64 Longest = 4096;
    QByteArray line = file.readLine(Longest);
    while (IsPositionLine(line))
        line = file.readLine(Longest);
    return line;
}

} // namespace

QByteArrayList ReadHeaderLines(QFile& file)
{
    QByteArrayList lines;
    while (file.pos() < Mebibyte) {
        const QByteArray line = file.readLine(Mebibyte);
        if (line.isEmpty())
            break;
        lines << line;
        if (ValueOf(line, "END OF HEADER"))
            break;
    }
    return lines;
}

bool ParseHeaderLines(const QByteArrayList& lines, JqDomain::RinexObservationInfo& info)
{
    bool hasPosition = false;
    for (const QByteArray& line : lines) {
        if (const auto name = ValueOf(line, "MARKER NAME"))
            info.markerName = DecodeText(*name).toStdString();
        else if (const auto position = ValueOf(line, PositionLabel);
                 position && Words(*position).size() >= 3)
            hasPosition = ParsePosition(Words(*position), info);
        else if (const auto delta = ValueOf(line, "ANTENNA: DELTA H/E/N"))
            info.antennaHeight = Words(*delta).first().toDouble();
        else if (const auto first = ValueOf(line, "TIME OF FIRST OBS"))
            info.firstObservationTime = FormatEpochTime(*first);
        else if (const auto last = ValueOf(line, "TIME OF LAST OBS"))
            info.lastObservationTime = FormatEpochTime(*last);
    }
    return hasPosition;
}

std::string ReadLastEpochTime(QFile& file)
{
    if (const qint64 start = file.size() - Mebibyte; start > file.pos()) {
        if (!file.seek(start))
            return {};
        file.readLine(); // cut
    }
    QByteArray epoch;
    for (const QByteArray& line : file.read(Mebibyte).split('\n'))
        if (line.trimmed().startsWith('>'))
            epoch = line.trimmed().mid(1);
    return FormatEpochTime(epoch);
}

bool CopyWithApproximatePosition(QFile& source, QIODevice& target,
                                 const JqDomain::UCoordinatePoint& geocentric)
{
    QByteArrayList header = ReadHeaderLines(source);
    if (!RewritePosition(header, geocentric))
        return false;
    // Some receivers note a new position among the observations.
    for (QByteArray piece = header.join(); !piece.isEmpty(); piece = ReadWholeLines(source)) {
        if (piece.contains(PositionLabel)) {
            QByteArrayList lines = SplitLines(piece);
            RewritePosition(lines, geocentric);
            piece = lines.join();
        }
        if (target.write(piece) != piece.size())
            return false;
    }
    return source.error() == QFile::NoError;
}

bool HoldSameObservations(const QString& first, const QString& second)
{
    QFile a(first), b(second);
    if (!a.open(QIODevice::ReadOnly) || !b.open(QIODevice::ReadOnly))
        return false;
    for (;;) {
        const QByteArray line = NextObservationLine(a);
        if (line != NextObservationLine(b))
            return false;
        if (line.isEmpty())
            return a.atEnd() && b.atEnd();
    }
}

} // namespace JqIO
