#include "rinex/RinexHeaderText.h"

#include "files/TextFile.h"

#include <cmath>
#include <optional>

namespace JqIO {
namespace {

constexpr qint64 Mebibyte = 1 << 20;
constexpr const char* PositionLabel = "APPROX POSITION XYZ";

/// With its line end, which in a file from an old Mac is a carriage return. Longer lines come in
/// pieces.
QByteArray ReadLine(QFile& file)
{
    constexpr qint64 Longest = 1 << 16;
    QByteArray line = file.readLine(Longest);
    const qsizetype end = line.endsWith('\n') ? 0 : line.indexOf('\r') + 1;
    if (end > 0 && end < line.size()) {
        file.seek(file.pos() - (line.size() - end));
        line.truncate(end);
    }
    return line;
}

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
        const bool hasLineEnd = line.endsWith('\n') || line.endsWith('\r');
        line = position + line.right(line.endsWith("\r\n") ? 2 : hasLineEnd);
        found = true;
    }
    return found;
}

/// A mebibyte, and what its last line lacks.
QByteArray ReadWholeLines(QFile& file)
{
    QByteArray piece = file.read(Mebibyte);
    return piece.endsWith('\n') ? piece : piece + ReadLine(file);
}

/// With their line ends.
QByteArrayList SplitLines(const QByteArray& text)
{
    QByteArrayList lines;
    const char lineEnd = text.contains('\n') ? '\n' : '\r';
    for (qsizetype start = 0; start < text.size(); start += lines.last().size()) {
        const qsizetype end = text.indexOf(lineEnd, start);
        lines << text.mid(start, end < 0 ? -1 : end + 1 - start);
    }
    return lines;
}

/// A file's lines but for those with its position.
class ObservationLines {
public:
    explicit ObservationLines(const QString& path) : m_file(path)
    {
        m_file.open(QIODevice::ReadOnly);
    }

    bool IsOpen() const { return m_file.isOpen(); }
    bool AtEnd() const { return m_lines.isEmpty() && m_file.atEnd(); }

    /// Empty at the end of the file, or when it can't be read.
    QByteArray Next()
    {
        for (;;) {
            if (m_lines.isEmpty())
                m_lines = SplitLines(ReadWholeLines(m_file));
            if (m_lines.isEmpty())
                return {};
            if (QByteArray line = m_lines.takeFirst(); !IsPositionLine(line))
                return line;
        }
    }

private:
    QFile m_file;
    QByteArrayList m_lines;
};

} // namespace

QByteArrayList ReadHeaderLines(QFile& file)
{
    QByteArrayList lines;
    while (file.pos() < Mebibyte) {
        const QByteArray line = ReadLine(file);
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
        ReadLine(file); // cut
    }
    QByteArray epoch;
    for (const QByteArray& line : file.read(Mebibyte).replace('\r', '\n').split('\n'))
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
    ObservationLines a(first), b(second);
    if (!a.IsOpen() || !b.IsOpen())
        return false;
    for (;;) {
        const QByteArray line = a.Next();
        if (line != b.Next())
            return false;
        if (line.isEmpty())
            return a.AtEnd() && b.AtEnd();
    }
}

bool IsCorrectedCopy(const QString& path)
{
    return path.contains(QString("/%1/").arg(CorrectedCopiesFolder));
}

} // namespace JqIO
