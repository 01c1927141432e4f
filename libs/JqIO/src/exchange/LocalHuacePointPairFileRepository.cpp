#include "exchange/LocalHuacePointPairFileRepository.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/TextFile.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QXmlStreamWriter>

namespace JqIO {
namespace {

using namespace JqDomain;
using namespace JqShared;
using Attributes = std::initializer_list<std::pair<const char*, std::string>>;

void WriteLocValue(QXmlStreamWriter& xml, const char* name, const std::string& value)
{
    xml.writeEmptyElement("value");
    xml.writeAttribute("name", name);
    xml.writeAttribute("value", ToQString(value));
}

/// Closes all elements. A blank line follows the declaration, and no line break the last tag.
QString FinishDocument(QXmlStreamWriter& xml, const QString& body, const char* declaration)
{
    xml.writeEndDocument();
    return declaration + ("\n\n" + body.trimmed());
}

QString BuildCgoPointPairXml(const std::vector<ControlPointPair>& points)
{
    QString body;
    QXmlStreamWriter xml(&body);
    xml.setAutoFormatting(true);
    xml.writeStartElement("root");
    xml.writeStartElement("coordinates");
    for (const ControlPointPair& point : points) {
        xml.writeEmptyElement("info");
        for (const auto& [name, value] :
             Attributes{{"name", point.name},
                        {"gpsB", FormatAngle(point.latitude, AngleFormat::Packed, 0)},
                        {"gpsL", FormatAngle(point.longitude, AngleFormat::Packed, 0)},
                        {"gpsH", FormatFixedNumber(point.height, 4)},
                        {"projectX", FormatFixedNumber(point.north, 4)},
                        {"projectY", FormatFixedNumber(point.east, 4)},
                        {"projectH", FormatFixedNumber(point.localHeight, 4)},
                        {"type", "2"}})
            xml.writeAttribute(name, ToQString(value));
    }
    return FinishDocument(xml, body, R"(<?xml version="1.0" encoding="utf-8"?>)");
}

QString BuildRtkLocXml(const std::vector<ControlPointPair>& points)
{
    QString body;
    QXmlStreamWriter xml(&body);
    xml.setAutoFormatting(true);
    xml.writeStartElement("carlson_xml");
    xml.writeAttribute("version", "1.0");
    xml.writeStartElement("table");
    xml.writeStartElement("crecord");
    xml.writeAttribute("id", "Localization Points");
    for (int number = 1; const ControlPointPair& point : points) {
        xml.writeStartElement("record");
        xml.writeAttribute("id", QString("Point %1").arg(number++));
        // Here X is east.
        for (const auto& [name, value] :
             Attributes{{"Lat", FormatFixedNumber(point.latitude, 14)},
                        {"Lon", FormatFixedNumber(point.longitude, 14)},
                        {"Ellipsoid_Elv", FormatFixedNumber(point.height, 8)},
                        {"Geoid_Separation", "0."},
                        {"Local_X", FormatFixedNumber(point.east, 8)},
                        {"Local_Y", FormatFixedNumber(point.north, 8)},
                        {"Local_Z", FormatFixedNumber(point.localHeight, 8)},
                        {"HRMS", "0."},
                        {"VRMS", "0."},
                        {"Use_Horizontal", point.hasPlane ? "Yes" : "No"},
                        {"Use_Vertical", point.hasLocalHeight ? "Yes" : "No"},
                        {"Description", point.name}})
            WriteLocValue(xml, name, value);
        xml.writeEndElement();
    }
    WriteLocValue(xml, "Units", "WGS84, Decimal Degrees, Metric");
    return FinishDocument(xml, body, R"(<?xml version="1.0" encoding="GBK" standalone="yes"?>)");
}

} // namespace

FileWriteResult
LocalHuacePointPairFileRepository::Write(const std::string& path, HuacePointPairFormat format,
                                         const std::vector<ControlPointPair>& points)
{
    return Guarded<FileWriteResult>([&] {
        Require(!path.empty(), "华测点对输出路径为空");
        const QString file = QFileInfo(ToQString(path)).absoluteFilePath();
        Require(EnsureParentDirectory(file), "无法创建华测点对输出目录");
        const SaveOutcome outcome = SaveFile(file, format == HuacePointPairFormat::CgoXml
                                                       ? BuildCgoPointPairXml(points).toUtf8()
                                                       : EncodeGbk(BuildRtkLocXml(points)));
        Require(outcome != SaveOutcome::NotCreated, "华测点对输出文件无法写入");
        Require(outcome == SaveOutcome::Saved, "华测点对输出文件写入不完整");
        return FileWriteResult{true, file.toStdString(), "华测点对文件已保存"};
    });
}

} // namespace JqIO
