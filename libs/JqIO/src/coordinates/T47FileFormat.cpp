#include "coordinates/T47FileFormat.h"

#include "coordinates/HeightCoefficientCount.h"
#include "files/TextFile.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QHash>
#include <QRegularExpression>

namespace JqIO {

using namespace JqDomain;

namespace {

constexpr std::int32_t FormatVersion = 3;

class IniWriter {
public:
    void Comment(const QString& comment)
    {
        for (const auto& line : SplitLines(comment))
            m_text += "; " + line + '\n';
    }

    void Section(const QString& name) { m_text += "\n[" + name + "]\n"; }

    void Key(const char* name, double value)
    {
        Line(name, ToQString(JqShared::FormatShortestNumber(value)));
    }

    void Key(const char* name, std::int32_t value) { Line(name, QString::number(value)); }

    void Key(const char* name, const std::string& value)
    {
        const auto oneLine = SplitLines(ToQString(value)).join(' ');
        Line(name, '"' + QString(oneLine).replace('\\', "\\\\").replace('"', "\\\"") + '"');
    }

    const QString& Text() const { return m_text; }

private:
    void Line(const char* name, const QString& value)
    {
        m_text += QLatin1String(name) + '=' + value + '\n';
    }

    QString m_text;
};

/// Names match in any letter case. An absent key leaves its field alone; one that doesn't read
/// does too, and marks the file as damaged.
class IniReader {
public:
    explicit IniReader(const QString& text)
    {
        QString section;
        for (const auto& rawLine : SplitLines(text)) {
            const auto line = rawLine.trimmed();
            const auto equals = line.indexOf('=');
            if (line.isEmpty() || line.startsWith(';') || line.startsWith('#'))
                continue;
            if (line.startsWith('[') && line.endsWith(']')) {
                section = line.sliced(1, line.size() - 2).trimmed().toLower();
                m_sections[section];
            } else if (equals > 0) {
                m_sections[section][line.left(equals).trimmed().toLower()] =
                    line.sliced(equals + 1).trimmed();
            } else {
                m_damaged = true;
            }
        }
    }

    bool HasSection(const QString& name) const { return m_sections.contains(name.toLower()); }
    void Section(const QString& name) { m_keys = m_sections.value(name.toLower()); }
    bool HasKey(const QString& name) const { return m_keys.contains(name.toLower()); }
    bool IsDamaged() const { return m_damaged; }

    void Key(const QString& name, double& value)
    {
        if (HasKey(name) && !JqShared::TryParseWholeNumber(ToUtf8StdString(Value(name)), value))
            m_damaged = true;
    }

    void Key(const QString& name, std::int32_t& value)
    {
        bool isNumber = false;
        const int number = Value(name).toInt(&isNumber);
        if (isNumber)
            value = number;
        else if (HasKey(name))
            m_damaged = true;
    }

    void Key(const QString& name, bool& value)
    {
        std::int32_t number = value;
        Key(name, number);
        value = number != 0;
    }

    void Key(const QString& name, std::string& value) const
    {
        if (HasKey(name))
            value = ToUtf8StdString(Value(name));
    }

private:
    QString Value(const QString& name) const
    {
        const auto value = m_keys.value(name.toLower());
        if (value.size() < 2 || !value.startsWith('"') || !value.endsWith('"'))
            return value;
        static const QRegularExpression escape(R"(\\(["\\]))");
        return value.sliced(1, value.size() - 2).replace(escape, "\\1");
    }

    QHash<QString, QHash<QString, QString>> m_sections;
    QHash<QString, QString> m_keys;
    bool m_damaged = false;
};

// Each of these lists the keys of a section once, for the writer and for the reader.

void HeaderKeys(auto& ini, auto& version, auto& set, auto& origin)
{
    ini.Section("T47");
    ini.Key("Model", set.model);
    ini.Key("ModelName", set.modelIdentifier);
    ini.Key("CentralMeridian", set.centralMeridianText);
    ini.Key("ProjectionHeight", set.projectionHeight);
    ini.Key("MeridianSide", set.meridianSide);
    ini.Key("Computed", set.computed);
    ini.Key("Origin", origin);
    ini.Key("FormatVersion", version);
}

void PlaneKeys(auto& ini, const char* section, auto& group)
{
    ini.Section(section);
    ini.Key("CX", group.CX);
    ini.Key("CY", group.CY);
    ini.Key("Ra", group.Ra);
    ini.Key("Km", group.Km);
}

void HeightKeys(auto& ini, const char* section, auto& group)
{
    ini.Section(section);
    ini.Key("Type", group.Type);
    ini.Key("a", group.a);
    ini.Key("b", group.b);
    ini.Key("c", group.c);
    ini.Key("d", group.d);
    ini.Key("e", group.e);
    ini.Key("f", group.f);
}

void SevenKeys(auto& ini, auto& group)
{
    ini.Key("CX", group.CX);
    ini.Key("CY", group.CY);
    ini.Key("CZ", group.CZ);
    ini.Key("RX", group.RX);
    ini.Key("RY", group.RY);
    ini.Key("RZ", group.RZ);
    ini.Key("Km", group.Km);
}

void SevenParameterSections(auto& ini, auto& set)
{
    ini.Section("parameters7");
    ini.Key("Space", set.sevenParameterSpace);
    SevenKeys(ini, set.parameters7);
    ini.Section("parameters7f");
    SevenKeys(ini, set.parameters7f);
}

void CoordinateSystemKeys(auto& ini, auto& system)
{
    ini.Section("coordinateSystem");
    ini.Key("ZoneWidth", system.zoneWidth);
    ini.Key("FalseEasting", system.falseEasting);
    ini.Key("FalseNorthing", system.falseNorthing);
    ini.Key("AverageLatitude", system.averageLatitude);
    ini.Key("ScaleFactor", system.scaleFactor);
    ini.Key("IncludeZone", system.includeZone);
    ini.Key("NorthPositive", system.northPositive);
    ini.Key("EastPositive", system.eastPositive);
    ini.Key("HeightFittingConfigured", system.heightFittingConfigured);
}

void EllipsoidKeys(auto& ini, const char* section, auto& ellipsoid)
{
    ini.Section(section);
    ini.Key("Name", ellipsoid.name);
    ini.Key("SemiMajorAxis", ellipsoid.semiMajorAxis);
    ini.Key("InverseFlattening", ellipsoid.inverseFlattening);
}

void EllipsoidSections(auto& ini, auto& system)
{
    EllipsoidKeys(ini, "sourceEllipsoid", system.sourceEllipsoid);
    EllipsoidKeys(ini, "targetEllipsoid", system.targetEllipsoid);
}

bool CarriesSevenParameters(const T47ParameterSet& set)
{
    return set.model == ConversionModel::SevenParameter ||
           set.sevenParameterSpace != SevenParameterSpace::LegacyProjected ||
           set.parameters7 != T47SevenParameters{} || set.parameters7f != T47SevenParameters{};
}

void ReadPlaneGroups(IniReader& ini, T47ParameterSet& set)
{
    PlaneKeys(ini, "parameters4", set.forward);
    HeightKeys(ini, "parametersH", set.forward);
    // The reverse groups that a file does have replace these key by key.
    if (set.model == ConversionModel::FourParameter || set.model == ConversionModel::Combined)
        set.inverse = InvertFourParameters(set.forward);
    PlaneKeys(ini, "parameters4f", set.inverse);
    HeightKeys(ini, "parametersHf", set.inverse);
}

/// Programs used to begin with the header. They write "Computed" and every group, which people who
/// write a file by hand need not do.
bool IsCutOff(IniReader& ini, const T47ParameterSet& set)
{
    ini.Section("T47");
    if (!ini.HasKey("Computed"))
        return false;
    const bool combined = set.model == ConversionModel::Combined;
    ini.Section("parametersH");
    const int heights = HeightCoefficientCount(set.forward.Type);
    if ((combined || set.model == ConversionModel::FourParameter) && heights > 0 &&
        !ini.HasKey(QChar('a' + heights - 1)))
        return true;
    ini.Section("parameters7");
    return (combined || set.model == ConversionModel::SevenParameter) && !ini.HasKey("Km");
}

T47CoordinateSystemSettings ReadCoordinateSystem(IniReader& ini)
{
    T47CoordinateSystemSettings system;
    CoordinateSystemKeys(ini, system);
    system.hasHeightAnomaly = ini.HasKey("HeightAnomaly");
    ini.Key("HeightAnomaly", system.heightAnomaly);
    EllipsoidSections(ini, system);
    return system;
}

} // namespace

QString FormatT47File(const T47ParameterSet& set, const QString& summary, const std::string& origin)
{
    IniWriter ini;
    ini.Comment(
        "T47 坐标转换参数。长度单位 m；Ra、RX、RY、RZ 单位 rad；parameters4 的 Km 为尺度比例，parameters7 的 Km 为尺度差。");
    if (!summary.isEmpty())
        ini.Comment(summary);
    PlaneKeys(ini, "parameters4", set.forward);
    PlaneKeys(ini, "parameters4f", set.inverse);
    HeightKeys(ini, "parametersH", set.forward);
    HeightKeys(ini, "parametersHf", set.inverse);
    if (CarriesSevenParameters(set))
        SevenParameterSections(ini, set);
    if (const auto& system = set.coordinateSystem) {
        CoordinateSystemKeys(ini, *system);
        if (system->hasHeightAnomaly)
            ini.Key("HeightAnomaly", system->heightAnomaly);
        EllipsoidSections(ini, *system);
    }
    // The version ends the file: without it no program takes what is left of one that was cut off.
    HeaderKeys(ini, FormatVersion, set, origin);
    return ini.Text();
}

bool ParseT47File(const QString& text, T47ParameterSet& set, std::string& origin)
{
    set = {};
    IniReader ini(text);
    std::int32_t version = 0;
    HeaderKeys(ini, version, set, origin);
    if (!ini.HasKey("FormatVersion") || !ini.HasKey("Model"))
        return false;
    ReadPlaneGroups(ini, set);
    SevenParameterSections(ini, set);
    if (ini.HasSection("coordinateSystem"))
        set.coordinateSystem = ReadCoordinateSystem(ini);

    // Windows tell the models apart by the identifier, and programs name their sets differently.
    if (auto identifier = T47IdentifierOf(set.model); !identifier.empty())
        set.modelIdentifier = std::move(identifier);
    set.coefficients = T47Coefficients(set);
    const bool hasScales = set.forward.Km > 0 && set.inverse.Km > 0;
    return version <= FormatVersion && !ini.IsDamaged() && !IsCutOff(ini, set) && hasScales &&
           set.inverse.IsFinite() && set.IsUsable();
}

} // namespace JqIO
