#include "exchange/ControlPointKml.h"

#include "exchange/PointTableParsers.h"
#include "files/AtomicFile.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QXmlStreamWriter>

namespace JqIO {
namespace {

using JqDomain::KmlControlPoint;
using Fields = std::initializer_list<std::pair<const char*, QString>>;

constexpr double MetreInDegrees = 1.0 / 111320;

QString OnGround(double longitude, double latitude)
{
    return FixedText(longitude, 9) + ',' + FixedText(latitude, 9) + ",0";
}

void WriteElement(QXmlStreamWriter& xml, const char* name, Fields fields)
{
    xml.writeStartElement(name);
    for (const auto& [field, text] : fields)
        xml.writeTextElement(field, text);
    xml.writeEndElement();
}

/// How the map viewers that field crews use draw the label.
void WriteMarkerData(QXmlStreamWriter& xml)
{
    xml.writeStartElement("ExtendedData");
    for (const auto& [name, value] : Fields{{"MarkerIconAlign", "1"},
                                            {"MarkerTextAlign", "2"},
                                            {"MarkerTextOption", "16386"},
                                            {"MarkerFontSize", "20"},
                                            {"MarkerFontWeight", "20"},
                                            {"MarkerOutLineColor", "255"},
                                            {"MarkerFontOutlineWeight", "86"}}) {
        xml.writeStartElement("Data");
        xml.writeAttribute("name", name);
        xml.writeTextElement("value", value);
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

void WriteLabel(QXmlStreamWriter& xml, const KmlControlPoint& point)
{
    xml.writeStartElement("Placemark");
    xml.writeTextElement("name", ToQString(point.name));
    WriteElement(xml, "LookAt",
                 {{"longitude", FixedText(point.longitude, 9)},
                  {"latitude", FixedText(point.latitude, 9)},
                  {"altitude", FixedText(point.height, 3)},
                  {"range", "100"},
                  {"tilt", "45"},
                  {"heading", "0"}});
    xml.writeTextElement("visibility", "1");
    xml.writeStartElement("Style");
    WriteElement(xml, "IconStyle", {{"scale", "0"}});
    WriteElement(xml, "LabelStyle", {{"color", "ffffffff"}, {"scale", "1"}});
    xml.writeEndElement();
    WriteMarkerData(xml);
    xml.writeStartElement("description");
    xml.writeCDATA(QString("纬度: %1°<br>经度: %2°<br>高程: %3m")
                       .arg(FixedText(point.latitude, 8), FixedText(point.longitude, 8),
                            FixedText(point.height, 3)));
    xml.writeEndElement();
    WriteElement(xml, "Point",
                 {{"altitudeMode", "clampToGround"},
                  {"coordinates", OnGround(point.longitude, point.latitude)}});
    xml.writeEndElement();
}

void WriteOutline(QXmlStreamWriter& xml, const KmlControlPoint& point)
{
    const auto corner = [&](int east, int north) {
        return OnGround(point.longitude + east * MetreInDegrees,
                        point.latitude + north * MetreInDegrees);
    };
    const QString nw = corner(-1, 1), ne = corner(1, 1), se = corner(1, -1), sw = corner(-1, -1);
    xml.writeStartElement("Placemark");
    xml.writeTextElement("visibility", "1");
    xml.writeStartElement("Style");
    WriteElement(xml, "LineStyle", {{"color", "ff0000ff"}, {"width", "3"}});
    xml.writeEndElement();
    xml.writeStartElement("MultiGeometry");
    for (const auto& [from, to] :
         {std::pair{nw, ne}, {ne, se}, {se, sw}, {sw, nw}, {nw, se}, {ne, sw}})
        WriteElement(xml, "LineString",
                     {{"altitudeMode", "clampToGround"}, {"coordinates", from + ' ' + to}});
    xml.writeEndElement();
    xml.writeEndElement();
}

} // namespace

std::vector<KmlControlPoint> ReadKmlControlPoints(const QString& path, QString& message,
                                                  QString& doubt)
{
    const auto file = LocalTableFileRepository::ReadPoints(path.toStdString(),
                                                           JqDomain::CoordinateKind::Geodetic);
    if (!file.success) {
        message = ToQString(file.message);
        return {};
    }
    const auto [points, ignoredRows] = ParseKmlControlPoints(file.cells);
    message = QString(points.empty() ? "未读取到任何有效控制点数据（有效 %1 行，忽略 %2 行）"
                                     : "读取 %1 个控制点（有效 %1 行，忽略 %2 行）")
                  .arg(points.size())
                  .arg(ignoredRows) +
              ToQString(JqDomain::TableNotes{file.notes.columns}.Lines());
    doubt = ToQString(file.notes.doubt);
    return points;
}

bool WriteControlPointKml(const std::vector<KmlControlPoint>& points, const QString& path,
                          QString& message)
{
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement("kml");
    xml.writeAttribute("xmlns", "http://www.opengis.net/kml/2.2");
    xml.writeStartElement("Document");
    xml.writeTextElement("name", "控制点");
    xml.writeTextElement("open", "1");
    for (const KmlControlPoint& point : points) {
        WriteLabel(xml, point);
        WriteOutline(xml, point);
    }
    xml.writeEndDocument();

    if (SaveFile(path, bytes.replace("\n", "\r\n")) == SaveOutcome::Saved)
        return true;
    message = "无法写入文件：" + path;
    return false;
}

} // namespace JqIO
