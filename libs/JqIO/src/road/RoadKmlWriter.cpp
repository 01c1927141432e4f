#include "road/RoadKmlWriter.h"

#include "text/NumberText.h"
#include "vector/KmlRecords.h"

#include <QString>

namespace JqIO {
namespace {

using namespace JqDomain;
using JqShared::FormatFixedNumber;

bool IsMultipleOf(double number, double step)
{
    return std::abs(std::remainder(number, step)) <= 1e-10;
}

std::string Folder(const char* name, const std::string& lines)
{
    return "  <Folder><name>" + (name + ("</name>\n" + lines)) + "  </Folder>\n";
}

class KmlPieces {
public:
    explicit KmlPieces(const RoadKmlContent& content)
        : m_content(content),
          m_mode(content.parts.absoluteAltitude ? "<altitudeMode>absolute</altitudeMode>"
                                                : "<altitudeMode>clampToGround</altitudeMode>")
    {
    }

    std::string CentreLine() const
    {
        std::string text =
            "  <Document>\n    <name>中线</name>\n    <visibility>1</visibility>\n    <Placemark>\n      <LineString>\n        " +
            m_mode + "\n        <coordinates>\n";
        for (const RoadStation& point : m_content.stationPoints)
            text += "          " + Triple(point) + '\n';
        return text +
               "        </coordinates>\n      </LineString>\n    </Placemark>\n  </Document>\n";
    }

    /// `nameOf` gets the displayed number and gives nothing for a station that is left out.
    template <class NameOf>
    std::string Marks(const NameOf& nameOf) const
    {
        std::string text;
        for (const RoadStation& point : m_content.stationPoints)
            if (const std::string name = nameOf(point.displayed.number); !name.empty())
                text += "    <Placemark><name>" + name + "</name><Point>" + m_mode +
                        "<coordinates>" + Triple(point) + "</coordinates></Point></Placemark>\n";
        return text;
    }

    std::string MarkerLines() const
    {
        std::string text;
        for (const auto& [from, to] : m_content.markerLinePairs)
            text += "    <Placemark><LineString>" + m_mode + "<coordinates>" + Triple(from) + ' ' +
                    Triple(to) + "</coordinates></LineString></Placemark>\n";
        return text;
    }

    std::string AllStations() const
    {
        std::string text;
        for (const RoadStation& point : m_content.stationPoints)
            text += "  <Placemark>\n    <name>" + point.stationText +
                    "</name>\n    <Point>\n      " + m_mode + "\n      <coordinates>" +
                    Triple(point) + "</coordinates>\n    </Point>\n  </Placemark>\n";
        return text;
    }

private:
    std::string Triple(const RoadStation& point) const
    {
        return FormatFixedNumber(point.y, 15) + ',' + FormatFixedNumber(point.x, 15) + ',' +
               (m_content.parts.absoluteAltitude ? FormatFixedNumber(point.designHeight, 4) : "0");
    }

    const RoadKmlContent& m_content;
    std::string m_mode;
};

std::string KilometreName(double number)
{
    return IsMultipleOf(number, 1000) ? 'K' + FormatFixedNumber(number / 1000, 0) : "";
}

std::string StationName(double number, const RoadKmlParts& parts)
{
    const bool whole = IsMultipleOf(number, 1);
    if (IsMultipleOf(number, 1000) || !(whole ? parts.hundredStations : parts.featureStations))
        return {};
    const double metres = std::fmod(number, 1000);
    return whole ? QString::asprintf("+%03d", int(metres)).toStdString()
                 : FormatFixedNumber(metres, 3);
}

} // namespace

std::string WriteRoadKml(const RoadKmlContent& content)
{
    const RoadKmlParts& parts = content.parts;
    const KmlPieces pieces(content);
    std::string text =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<kml xmlns=\"http://www.opengis.net/kml/2.2\">\n<Document>\n";
    if (parts.absoluteAltitude)
        text += std::string("  ") + KmlHeightsAboveSea + '\n';
    if (parts.centreLine && !content.stationPoints.empty())
        text += pieces.CentreLine();
    if (parts.kilometreStations)
        text += Folder("公里桩", pieces.Marks(KilometreName));
    if (parts.featureStations || parts.hundredStations)
        text +=
            Folder("桩号", pieces.Marks([&](double number) { return StationName(number, parts); }));
    if (parts.markerLines && !content.markerLinePairs.empty())
        text += Folder("标注线", pieces.MarkerLines());
    if (!parts.kilometreStations && !parts.featureStations && !parts.hundredStations)
        text += pieces.AllStations();
    return text + "</Document>\n</kml>\n";
}

} // namespace JqIO
