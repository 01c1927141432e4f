#include "gnss/imports/TgoTextImport.h"

#include "gnss/NetworkTextFields.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QDate>
#include <QRegularExpression>

#include <set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqShared::Trimmed;

namespace {

/// The fields of a station or vector line, trimmed and numbered from 0.
class Record {
public:
    explicit Record(std::string_view text) : m_fields(SplitBytes(text, ':')) {}

    std::size_t Size() const { return m_fields.size(); }

    /// Empty beyond the end.
    std::string_view operator[](std::size_t index) const
    {
        return index < Size() ? Trimmed(m_fields[index]) : std::string_view();
    }

    /// Empty too where the file has "?" for an unknown value.
    std::string_view Known(std::size_t index) const
    {
        return (*this)[index] == "?" ? std::string_view() : (*this)[index];
    }

private:
    std::vector<std::string_view> m_fields;
};

double ParseTgoAngle(std::string_view field, bool isLatitude)
{
    // The degree sign comes in GBK, UTF-8 or Latin-1; each byte is one character here.
    static const QRegularExpression form(
        R"(^([+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+))\s*(?:\xA1\xE3|\xC2?\xB0)?\s*([NSEW])?$)");
    const auto match = form.match(QString::fromLatin1(QByteArrayView(field)));
    Require(match.hasMatch(), "TGO 近似经纬度必须为十进制度及正确半球标识");
    const double degrees =
        ParseFiniteDouble(match.captured(1), isLatitude ? "近似纬度" : "近似经度");
    const QString letter = match.captured(2);
    Require(letter.isEmpty() ||
                (degrees >= 0 && QString(isLatitude ? "NS" : "EW").contains(letter)),
            "TGO 近似经纬度半球或正负号无效");
    Require(std::abs(degrees) <= (isLatitude ? 90 : 180),
            isLatitude ? "TGO 近似纬度超出范围" : "TGO 近似经度超出范围");
    return letter == u"S" || letter == u"W" ? -degrees : degrees;
}

/// "05 03 2024" and "08 30 00.500" give "2024-03-05T08:30:00.5".
std::string ParseTgoTime(std::string_view dateField, std::string_view timeField)
{
    static const QRegularExpression form(
        R"(^(\d\d) (\d\d) (\d{4}):(\d\d) (\d\d) (\d\d)(?:\.(\d{1,9}))?$)");
    const auto match = form.match(ToQString(dateField) + ':' + ToQString(timeField));
    const auto number = [&match](int group) { return match.capturedView(group).toInt(); };
    const QDate date(number(3), number(2), number(1));
    const QTime time(number(4), number(5), number(6));
    Require(match.hasMatch() && date.isValid() && time.isValid(), "TGO 观测起止时间格式无效");

    std::string text =
        (date.toString(Qt::ISODate) + 'T' + time.toString(Qt::ISODate)).toStdString();
    std::string fraction = match.captured(7).toStdString();
    fraction.erase(fraction.find_last_not_of('0') + 1);
    return fraction.empty() ? text : text + '.' + fraction;
}

void ReadRatioAndRms(const Record& record, Baseline& baseline)
{
    baseline.hasRatio = !record.Known(16).empty();
    if (baseline.hasRatio)
        baseline.ratio = ParseNumberField(record[16], "Ratio");
    baseline.hasRms = !record.Known(17).empty();
    if (baseline.hasRms)
        baseline.rms = ParseNumberField(record[17], "RMS");
    Require(baseline.ratio >= 0 && baseline.rms >= 0, "Ratio 和 RMS 不得为负数");
}

void ReadPeriod(const Record& record, Baseline& baseline)
{
    int given = 0;
    for (std::size_t field = 19; field <= 22; ++field)
        given += !record[field].empty();
    if (record.Size() < 23 || given == 0)
        return;
    Require(given == 4, "TGO 观测起止时间字段不完整");
    baseline.observationStart = ParseTgoTime(record[19], record[20]);
    baseline.observationEnd = ParseTgoTime(record[21], record[22]);
    Require(baseline.observationEnd > baseline.observationStart,
            "TGO 观测结束时间必须晚于开始时间");
}

class TgoReader {
public:
    explicit TgoReader(const BaselineText& file) : m_file(file) {}

    void ReadLine(std::string_view line, std::uint32_t number)
    {
        const auto afterKey = [line] { return line.substr(line.find('=') + 1); };
        if (line.starts_with('[') && line.ends_with(']'))
            m_section = line.substr(1, line.size() - 2);
        else if (m_section == "General" && line.find('=') != line.npos)
            m_general[Trimmed(line.substr(0, line.find('=')))] = Trimmed(afterKey());
        else if (m_section == "Stations" && line.starts_with("Station="))
            ReadStation(Record(afterKey()), number);
        else if (m_section == "GPS" && line.starts_with("Vector="))
            ReadVector(Record(afterKey()), number);
    }

    Project Finish()
    {
        Require(!m_project.importedBaselines.empty(), "文件没有天宝 GPS Vector 记录");
        Require(m_project.approximateStations.empty() || HasSupportedUnits(),
                "TGO 近似站点只支持 Degrees、Meters，以及 MarkToMark 或中海达导出的空 GPSVectors");
        m_project.frame =
            NormalizeFrameName(ToQString(m_file.Decoded(m_general["ProjCoordinateSystem"])));
        return std::move(m_project);
    }

private:
    bool Says(std::string_view key, std::string_view value) const
    {
        const auto found = m_general.find(key);
        return found != m_general.end() && found->second == value;
    }

    bool IsHiTarget() const { return Says("Source", "Hi-Target Business Center"); }

    bool HasSupportedUnits() const
    {
        return Says("AngularUnits", "Degrees") && Says("CoordinateUnits", "Meters") &&
               Says("ElevationHeightUnits", "Meters") &&
               (Says("GPSVectors", "MarkToMark") || (IsHiTarget() && Says("GPSVectors", "")));
    }

    void ReadStation(const Record& record, std::uint32_t number)
    {
        Require(record.Size() >= 6 && record[0] == "2",
                "目前只支持 TGO Station=2 的经纬度和大地高记录");
        const std::string name = m_file.Decoded(record.Known(2));
        Require(!name.empty() && m_stationNames.insert(name).second, "TGO 近似站点号为空或重复");
        if (record.Known(3).empty() || record.Known(4).empty() || record.Known(5).empty())
            return;
        const Triple geodetic{ParseTgoAngle(record[3], true), ParseTgoAngle(record[4], false),
                              ParseNumberField(record[5], "近似大地高")};
        m_project.approximateStations.push_back(
            {name, geodetic, m_file.AbsolutePath() + ':' + std::to_string(number)});
    }

    void ReadVector(const Record& record, std::uint32_t number)
    {
        Require(record.Size() >= 13, "天宝 Vector 记录字段不足");
        Baseline& baseline = m_project.importedBaselines.emplace_back();
        baseline.from = m_file.Decoded(record[2]);
        baseline.to = m_file.Decoded(record[3]);
        Require(!baseline.from.empty() && !baseline.to.empty() && baseline.from != baseline.to,
                "天宝基线起终点号无效");
        baseline.id = MakeUniqueBaselineId(m_idCounts, baseline.from, baseline.to);

        std::size_t field = 4;
        const auto next = [&](const char* name) { return ParseNumberField(record[field++], name); };
        baseline.delta = {next("dX"), next("dY"), next("dZ")};
        baseline.covariance = {next("Cxx"), next("Cxy"), next("Cxz"),
                               next("Cyy"), next("Cyz"), next("Czz")};
        ReadRatioAndRms(record, baseline);
        ReadPeriod(record, baseline);
        baseline.observationMode = m_file.Decoded(record.Known(24));
        baseline.solutionStatus = m_file.Decoded(record.Known(IsHiTarget() ? 25 : 26));
        baseline.frequencyMode = m_file.Decoded(record.Known(IsHiTarget() ? 28 : 27));
        baseline.source = m_file.AbsolutePath();
        baseline.sourceLine = number;
    }

    const BaselineText& m_file;
    Project m_project;
    std::string_view m_section;
    std::map<std::string_view, std::string_view> m_general;
    std::set<std::string> m_stationNames;
    std::map<std::string, int> m_idCounts;
};

} // namespace

bool IsTgoFile(const BaselineText& file)
{
    const std::string_view bytes = file.Bytes();
    return bytes.find("[GPS]") != bytes.npos && bytes.find("Vector=") != bytes.npos;
}

Project ImportTgoText(const BaselineText& file)
{
    TgoReader reader(file);
    std::uint32_t number = 0;
    for (const std::string_view piece : SplitBytes(file.Bytes(), '\n'))
        AtLine(++number, [&] { reader.ReadLine(Trimmed(piece), number); });
    Project project;
    AtLine(number, [&] { project = reader.Finish(); });
    return project;
}

} // namespace JqIO::Gnss
