#include "vector/KmlForGdal.h"

#include "Errors.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace DeVozIO {
namespace {

class KmlRewriter {
public:
    explicit KmlRewriter(const QByteArray& kml) : m_reader(kml), m_writer(&m_result)
    {
        // Many files use the prefix "gx" without declaring it.
        m_reader.setNamespaceProcessing(false);
    }

    QByteArray Run()
    {
        while (!m_reader.atEnd())
            Copy(m_reader.readNext());
        Require(!m_reader.hasError(), QString("KML 第 %1 行有错误：%2")
                                          .arg(m_reader.lineNumber())
                                          .arg(m_reader.errorString()));
        return m_result;
    }

private:
    QStringView Name() const
    {
        const QStringView name = m_reader.qualifiedName();
        return name.sliced(name.indexOf(':') + 1);
    }

    void Copy(QXmlStreamReader::TokenType token)
    {
        if (token == QXmlStreamReader::StartElement) {
            BeginElement();
        } else if (token == QXmlStreamReader::EndElement) {
            m_groups -= IsGroup();
            m_writer.writeEndElement();
        } else if (token == QXmlStreamReader::Characters) {
            m_writer.writeCharacters(m_reader.text().toString());
        }
    }

    bool IsGroup() const { return Name() == u"MultiGeometry" || Name() == u"MultiTrack"; }

    void BeginElement()
    {
        if (Name() == u"Track")
            return WriteTrackAsLine();
        if (Name() == u"Model" && m_groups > 0)
            return m_reader.skipCurrentElement();
        m_groups += IsGroup();
        m_writer.writeStartElement(Name() == u"MultiTrack" ? QString("MultiGeometry")
                                                           : m_reader.qualifiedName().toString());
        m_writer.writeAttributes(m_reader.attributes());
    }

    void WriteTrackAsLine()
    {
        QString places, mode;
        while (m_reader.readNextStartElement()) {
            if (Name() == u"coord")
                places += m_reader.readElementText().simplified().replace(' ', ',') + ' ';
            else if (Name() == u"altitudeMode")
                mode = m_reader.readElementText();
            else
                m_reader.skipCurrentElement();
        }
        m_writer.writeStartElement("LineString");
        if (!mode.isEmpty())
            m_writer.writeTextElement("altitudeMode", mode);
        m_writer.writeTextElement("coordinates", places);
        m_writer.writeEndElement();
    }

    QXmlStreamReader m_reader;
    QByteArray m_result;
    QXmlStreamWriter m_writer;
    int m_groups = 0; // that are open
};

} // namespace

QByteArray PrepareKmlForGdal(const QByteArray& kml)
{
    const bool isSixteenBit = kml.contains('\0'); // which would hide the names
    if (!isSixteenBit && !kml.contains("Track") && !kml.contains("Model"))
        return kml;
    return KmlRewriter(kml).Run();
}

} // namespace DeVozIO
