#include "drone/FlightPhotoKmlDocument.h"

#include "text/Utf8.h"

#include <QXmlStreamWriter>

namespace JqIO {
namespace {

using namespace JqDomain;

/// An element that is open while the object lives.
class Element {
public:
    Element(QXmlStreamWriter& xml, const QString& name) : m_xml(xml)
    {
        xml.writeStartElement(name);
    }
    ~Element() { m_xml.writeEndElement(); }
    Q_DISABLE_COPY_MOVE(Element)

private:
    QXmlStreamWriter& m_xml;
};

QString CoordinatesOf(const DjiMrkExposure& exposure)
{
    const auto text = [](double value) { return QString::number(value, 'g', 15); };
    return text(exposure.longitude) + ',' + text(exposure.latitude) + ',' +
           text(exposure.ellipsoidHeight);
}

void WriteGeometry(QXmlStreamWriter& xml, const QString& kind, const QString& coordinates)
{
    const Element geometry(xml, kind);
    xml.writeTextElement("altitudeMode", "absolute");
    xml.writeTextElement("coordinates", coordinates);
}

void WriteRoute(QXmlStreamWriter& xml, const std::vector<DjiMrkExposure>& exposures)
{
    const Element document(xml, "Document");
    xml.writeTextElement("name", "航线");
    xml.writeTextElement("visibility", "1");
    const Element placemark(xml, "Placemark");
    xml.writeTextElement("visibility", "1");
    {
        const Element style(xml, "Style");
        const Element line(xml, "LineStyle");
        xml.writeTextElement("color", "ff7fff7f");
        xml.writeTextElement("width", "1");
    }
    QStringList points;
    for (const auto& exposure : exposures)
        points << CoordinatesOf(exposure);
    WriteGeometry(xml, "LineString", points.join('\n'));
}

void WritePhotoStyle(QXmlStreamWriter& xml)
{
    const auto writeWhite = [&] {
        xml.writeTextElement("color", "ffffffff");
        xml.writeTextElement("scale", "1");
    };
    const Element style(xml, "Style");
    {
        const Element iconStyle(xml, "IconStyle");
        writeWhite();
        const Element icon(xml, "Icon");
        xml.writeTextElement("href", ""); // no picture: the label alone marks the photo
    }
    const Element labelStyle(xml, "LabelStyle");
    writeWhite();
}

void WritePhotoPlacemark(QXmlStreamWriter& xml, const DjiMrkExposure& exposure)
{
    const Element placemark(xml, "Placemark");
    xml.writeTextElement("name", ToQString(exposure.serial));
    xml.writeTextElement("visibility", "1");
    WritePhotoStyle(xml);
    WriteGeometry(xml, "Point", CoordinatesOf(exposure));
}

void WriteFlightDocument(QXmlStreamWriter& xml, const DjiMrkReadResult& flight)
{
    const Element document(xml, "Document");
    xml.writeTextElement("name", ToQString(flight.flightName));
    WriteRoute(xml, flight.exposures);
    const Element photos(xml, "Document");
    xml.writeTextElement("name", "照片流水号");
    xml.writeTextElement("visibility", "0");
    for (const auto& exposure : flight.exposures)
        WritePhotoPlacemark(xml, exposure);
}

} // namespace

QString BuildFlightPhotoKmlDocument(std::span<const DjiMrkReadResult> flights)
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement("kml");
    xml.writeDefaultNamespace("http://www.opengis.net/kml/2.2");
    xml.writeStartElement("Document");
    for (const auto& flight : flights)
        WriteFlightDocument(xml, flight);
    xml.writeEndDocument(); // closes what is open
    return text;
}

} // namespace JqIO
