#include "levelling/Gt3Text.h"

#include "files/TextFile.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"
#include "text/TextFields.h"

#include <QString>

#include <algorithm>
#include <optional>
#include <utility>

namespace JqIO {
namespace {

using JqDomain::TriangleHeightObservation;

/// Returns what stands before the separator and leaves what follows it; all of the text when
/// there is none. Nothing is copied.
QStringView TakeUntil(QStringView& text, QStringView separator)
{
    const qsizetype position = text.indexOf(separator);
    if (position < 0)
        return std::exchange(text, {});
    return std::exchange(text, text.sliced(position + separator.size())).first(position);
}

std::string Utf8(QStringView text)
{
    return text.toString().toStdString();
}

std::optional<double> ReadableNumber(QStringView text)
{
    return JqShared::FieldAs<double>(JqShared::Trimmed(Utf8(text)));
}

double Number(QStringView text)
{
    return ReadableNumber(text).value_or(0);
}

double Rounded(double number, int decimals)
{
    return JqShared::ParseNumberOrZero(JqShared::FormatFixedNumber(number, decimals));
}

/// The instrument sends one stream in blocks, each between a start character and a check sum
/// with an end character. Records run on from one block into the next, and so may a character.
QString JoinBlocks(const QByteArray& bytes)
{
    constexpr qsizetype Trailer = 5;
    const bool hasByteOrderMark = !bytes.isEmpty() && uchar(bytes.front()) >= 0x80;
    QByteArray stream;
    QByteArray text = hasByteOrderMark ? DecodeText(bytes).toUtf8() : bytes;
    for (const QByteArray& line : text.replace('\r', '\n').split('\n')) {
        if (line.size() > Trailer)
            stream += line.chopped(Trailer).sliced(1);
        else if (line.size() > 3)
            stream += line.sliced(1);
    }
    return DecodeText(stream);
}

/// The marker as it stands in the record: after "*", or from some instruments after "`".
std::optional<QString> FindMarker(QStringView record, char16_t kind)
{
    for (const QChar lead : {u'*', u'`'})
        if (const QString marker = lead + QString(QChar(kind)); record.contains(marker))
            return marker;
    return std::nullopt;
}

/// "0883000+1234567d"; fine records have one digit more. False for anything else.
bool TakeAngles(QStringView& data, double fineness, TriangleHeightObservation& shot)
{
    const auto zenith = ReadableNumber(TakeUntil(data, u"+"));
    const auto horizontal = ReadableNumber(TakeUntil(data, u"d"));
    if (!zenith || !horizontal)
        return false;
    shot.zenithAngle = Rounded(*zenith / (10000 * fineness), 4);
    shot.horizontalAngle = Rounded(*horizontal / (10000 * fineness), 4);
    return true;
}

/// "+00123456m" and the angles.
bool ReadMeasurement(QStringView data, double fineness, TriangleHeightObservation& shot)
{
    shot.slopeDistance = Rounded(Number(TakeUntil(data, u"m")) / (1000 * fineness), 3);
    return TakeAngles(data, fineness, shot);
}

bool HasShotMark(QStringView record)
{
    return record.contains(u'<') || record.contains(u'?') || record.contains(u'(');
}

std::optional<TriangleHeightObservation> ParseShot(QStringView record)
{
    const bool isAngleOnly = record.contains(u'<');
    const bool isFine = !record.contains(u'?');

    TriangleHeightObservation shot;
    shot.pointName = Utf8(TakeUntil(record, u"_").mid(1));
    QStringView code;
    if (isAngleOnly) {
        TakeUntil(record, u"<");
        if (!TakeAngles(record, 1, shot))
            return std::nullopt;
        shot.slopeDistance = JqDomain::NoSlopeDistance;
        TakeUntil(record, u"_*");
        code = TakeUntil(record, u"_");
    } else {
        if (!ReadMeasurement(TakeUntil(record, u"_").mid(2), isFine ? 10 : 1, shot))
            return std::nullopt;
        code = TakeUntil(record, u"_").mid(1);
    }
    shot.code = Utf8(code.sliced(code.indexOf(u'`') + 1));
    shot.targetHeight = Number(record);
    return shot;
}

bool IsOrientationCode(const std::string& code)
{
    return code == "100" || code == "107" || code == "110" || code == "120";
}

/// A station takes up to three records: its name, its target, and the shot that orients it.
class RecordReader {
public:
    RecordReader(std::vector<TriangleHeightObservation>& observations,
                 std::vector<std::string>& warnings)
        : m_observations(observations), m_warnings(warnings)
    {
    }

    void Read(QStringView record)
    {
        if (const auto stationMarker = FindMarker(record, u'#')) {
            TakeUntil(record, *stationMarker);
            m_stationName = Utf8(TakeUntil(record, u"_"));
            m_instrumentHeight = Number(record);
            m_targetName.reset();
            m_isOpened = false;
        } else if (const auto targetMarker = FindMarker(record, u'-')) {
            const QStringView head = TakeUntil(record, *targetMarker);
            ReadStationTarget(head, record);
        } else if (HasShotMark(record)) {
            if (const auto shot = ParseShot(record))
                AddShot(*shot);
            else if (record.startsWith(u'+'))
                m_warnings.push_back("GT3 记录不完整，已忽略：" + Utf8(record));
        }
    }

private:
    void ReadStationTarget(QStringView head, QStringView tail)
    {
        m_targetName = Utf8(TakeUntil(tail, u"_"));
        m_isOpened = false;
        TriangleHeightObservation orientation{.code = "110", .targetHeight = Number(tail)};
        TakeUntil(head, u"_ ?+");
        if (ReadMeasurement(head, 1, orientation))
            AddStation(orientation);
    }

    void AddShot(const TriangleHeightObservation& shot)
    {
        if (!m_isOpened && m_targetName && IsOrientationCode(shot.code))
            return AddStation(shot);
        if (!m_isOpened) {
            AddStation({});
            m_warnings.push_back("测站 " + m_stationName +
                                 (m_targetName ? " 后视点 " + *m_targetName : "") +
                                 " 无定向检测数据，请核实");
        }
        m_observations.push_back(shot);
    }

    void AddStation(TriangleHeightObservation orientation)
    {
        orientation.isStation = true;
        orientation.pointName.clear();
        orientation.stationName = m_stationName;
        orientation.instrumentHeight = m_instrumentHeight;
        orientation.stationTargetName = m_targetName.value_or("");
        m_observations.push_back(std::move(orientation));
        m_isOpened = true;
    }

    std::vector<TriangleHeightObservation>& m_observations;
    std::vector<std::string>& m_warnings;
    std::string m_stationName;
    double m_instrumentHeight = 0;
    std::optional<std::string> m_targetName; // set-ups for heights alone may have no target record
    bool m_isOpened = true;                  // the station's own record is among the observations
};

} // namespace

std::vector<TriangleHeightObservation> ParseGt3Text(const QByteArray& bytes,
                                                    std::vector<std::string>& warnings)
{
    const QString stream = JoinBlocks(bytes);
    QStringView rest = QStringView(stream).mid(stream.startsWith(u'_') ? 1 : 0);

    // Every record ends with ",", a height and "_".
    std::vector<TriangleHeightObservation> observations;
    std::vector<std::string> doubts;
    RecordReader reader(observations, doubts);
    while (rest.contains(u',')) {
        QString record = TakeUntil(rest, u",").toString();
        record += TakeUntil(rest, u"_");
        reader.Read(record);
    }
    if (observations.empty()) // it is no GT3 file at all, and much would be listed
        return {};
    std::ranges::move(doubts, std::back_inserter(warnings));
    if (rest.startsWith(u'+') || HasShotMark(rest))
        warnings.push_back("GT3 文件的最后一条记录不完整，已忽略");
    return observations;
}

} // namespace JqIO
