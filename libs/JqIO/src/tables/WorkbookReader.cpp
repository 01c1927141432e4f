#include "Errors.h"
#include "files/TextFile.h"
#include "tables/Workbook.h"
#include "tables/WorkbookPackage.h"

#include <QBuffer>
#include <QDir>
#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>

namespace JqIO {
namespace {

/// `read` gets the part inside its outermost element. Throws unless the whole part is sound XML.
template <class Read>
void ReadXml(const QByteArray& part, const Read& read)
{
    // As a device it is decoded piece by piece.
    QBuffer buffer;
    buffer.setData(part);
    buffer.open(QIODevice::ReadOnly);
    QXmlStreamReader xml(&buffer);
    if (xml.readNextStartElement())
        read(xml);
    while (!xml.atEnd())
        xml.readNext();
    Require(!xml.hasError(), DamagedWorkbook);
}

/// The reader keeps all open elements, so a file must not nest millions.
void Skip(QXmlStreamReader& xml)
{
    constexpr int deepest = 100;
    for (int depth = 1; depth > 0 && !xml.atEnd();) {
        xml.readNext();
        depth += int(xml.isStartElement()) - int(xml.isEndElement());
        Require(depth < deepest, DamagedWorkbook);
    }
}

struct Relation {
    QString id;
    QString kind; // such as "worksheet"
    QString part;
};

/// What a part refers to; without a name, what the package starts with.
std::vector<Relation> ReadRelations(WorkbookPackage& package, const QString& part = {})
{
    const QString folder = part.left(part.lastIndexOf('/') + 1);
    const QString path = folder + "_rels/" + part.mid(folder.size()) + ".rels";
    std::vector<Relation> relations;
    ReadXml(package.Part(path), [&](QXmlStreamReader& xml) {
        while (xml.readNextStartElement()) {
            const auto attributes = xml.attributes();
            const QString type = attributes.value("Type").toString();
            const QString target = attributes.value("Target").toString();
            relations.push_back(
                {attributes.value("Id").toString(), type.mid(type.lastIndexOf('/') + 1),
                 target.startsWith('/') ? target.mid(1) : QDir::cleanPath(folder + target)});
            Skip(xml);
        }
    });
    return relations;
}

const Relation* FindKind(const std::vector<Relation>& relations, const char* kind)
{
    const auto found = std::ranges::find(relations, QString(kind), &Relation::kind);
    return found == relations.end() ? nullptr : &*found;
}

struct SheetLink {
    QString name;
    QString id;
};

std::vector<SheetLink> ReadSheetLinks(const QByteArray& workbook)
{
    std::vector<SheetLink> links;
    ReadXml(workbook, [&](QXmlStreamReader& xml) {
        while (xml.readNextStartElement()) {
            if (xml.name() != u"sheets") {
                Skip(xml);
                continue;
            }
            while (xml.readNextStartElement()) {
                SheetLink& link = links.emplace_back();
                // The id's namespace differs between the editions of the format.
                for (const auto& attribute : xml.attributes()) {
                    if (attribute.name() == u"name")
                        link.name = attribute.value().toString();
                    else if (attribute.name() == u"id")
                        link.id = attribute.value().toString();
                }
                Skip(xml);
            }
        }
    });
    return links;
}

/// Spreadsheets write a character that XML can't hold as "_x000D_".
QString ReadCharacters(QXmlStreamReader& xml)
{
    static const QRegularExpression escaped("_x00[01][0-9A-Fa-f]_");
    const QString text = xml.readElementText();
    return text.contains("_x00") ? QString(text).remove(escaped) : text;
}

QString ReadTextRun(QXmlStreamReader& xml)
{
    QString text;
    while (xml.readNextStartElement()) {
        if (xml.name() == u"t")
            text += ReadCharacters(xml);
        else
            Skip(xml);
    }
    return text;
}

/// Plain or in runs of several looks, without the hints on how to pronounce it.
QString ReadText(QXmlStreamReader& xml)
{
    QString text;
    while (xml.readNextStartElement()) {
        if (xml.name() == u"t")
            text += ReadCharacters(xml);
        else if (xml.name() == u"r")
            text += ReadTextRun(xml);
        else
            Skip(xml);
    }
    return text;
}

/// Shown by hours, which a date is not.
bool IsTime(int format, const QString& code)
{
    if ((format >= 18 && format <= 21) || (format >= 45 && format <= 47))
        return true;
    static const QRegularExpression literals(R"("[^"]*"|\\.|\[(?!h+\])[^\]]*\])");
    const QString fields = code.toLower().remove(literals);
    return fields.contains('h') && !fields.contains('d') && !fields.contains('y');
}

/// Of each cell style, whether it shows a time.
std::vector<bool> ReadTimeStyles(const QByteArray& styles)
{
    QHash<int, QString> codes;
    std::vector<bool> isTime;
    ReadXml(styles, [&](QXmlStreamReader& xml) {
        while (xml.readNextStartElement()) {
            const bool isCodes = xml.name() == u"numFmts";
            if (!isCodes && xml.name() != u"cellXfs") {
                Skip(xml);
                continue;
            }
            while (xml.readNextStartElement()) {
                const auto attributes = xml.attributes();
                const int format = attributes.value("numFmtId").toInt();
                if (isCodes)
                    codes[format] = attributes.value("formatCode").toString();
                else
                    isTime.push_back(attributes.value("applyNumberFormat") != u"0" &&
                                     IsTime(format, codes.value(format)));
                Skip(xml);
            }
        }
    });
    return isTime;
}

/// Spreadsheets take a typed 31:48:07.67658 for hours, and keep it in days.
QString TimeText(double days)
{
    constexpr qint64 unitsPerSecond = 10'000'000; // what 15 digits hold of an angle
    const qint64 units = std::llround(std::abs(days) * 86400 * unitsPerSecond);
    const qint64 seconds = units / unitsPerSecond;
    QString text = QString("%1%2:%3:%4")
                       .arg(days < 0 ? "-" : "")
                       .arg(seconds / 3600)
                       .arg(seconds / 60 % 60, 2, 10, QChar('0'))
                       .arg(seconds % 60, 2, 10, QChar('0'));
    if (const qint64 fraction = units % unitsPerSecond) {
        text += QString(".%1").arg(fraction, 7, 10, QChar('0'));
        text.truncate(text.lastIndexOf(QRegularExpression("[1-9]")) + 1);
    }
    return text;
}

/// From a name such as "AB12".
CellPosition AddressOf(QStringView name)
{
    CellPosition at;
    qsizetype letters = 0;
    for (; letters < std::min<qsizetype>(name.size(), 3) && name[letters].isLetter(); ++letters)
        at.column = at.column * 26 + name[letters].toUpper().unicode() - 'A' + 1;
    at.row = name.sliced(letters).toInt();
    return at;
}

class SheetReader {
public:
    SheetReader(const std::vector<QString>& texts, const std::vector<bool>& isTime,
                Worksheet& sheet)
        : m_texts(texts), m_isTime(isTime), m_sheet(sheet)
    {
    }

    void Read(QXmlStreamReader& xml)
    {
        while (xml.readNextStartElement()) {
            if (xml.name() != u"sheetData") {
                Skip(xml);
                continue;
            }
            while (xml.readNextStartElement())
                ReadRow(xml);
        }
        // Millions of cells may have nothing but a format. They count for the used range alone.
        if (!m_used.IsEmpty()) {
            m_sheet.SetFormat(m_used.firstRow, m_used.firstColumn, {});
            m_sheet.SetFormat(m_used.lastRow, m_used.lastColumn, {});
        }
    }

private:
    void ReadRow(QXmlStreamReader& xml)
    {
        const int row = xml.attributes().value("r").toInt();
        m_at = {row > 0 ? row : m_at.row + 1, 0};
        while (xml.readNextStartElement())
            ReadCell(xml);
    }

    void ReadCell(QXmlStreamReader& xml)
    {
        const auto attributes = xml.attributes();
        ++m_at.column;
        if (const auto name = attributes.value("r"); !name.isEmpty())
            m_at = AddressOf(name);
        Require(m_at.row >= 1 && m_at.row <= Worksheet::MostRows && m_at.column >= 1 &&
                    m_at.column <= Worksheet::MostColumns,
                DamagedWorkbook);
        m_used = m_used.IsEmpty() ? CellRange{m_at.row, m_at.column, m_at.row, m_at.column}
                                  : CellRange{std::min(m_used.firstRow, m_at.row),
                                              std::min(m_used.firstColumn, m_at.column),
                                              std::max(m_used.lastRow, m_at.row),
                                              std::max(m_used.lastColumn, m_at.column)};
        QString value;
        QString formula;
        while (xml.readNextStartElement()) {
            if (xml.name() == u"v")
                value = xml.readElementText();
            else if (xml.name() == u"f")
                formula = xml.readElementText();
            else if (xml.name() == u"is")
                value = ReadText(xml);
            else
                Skip(xml);
        }
        if (!value.isEmpty())
            Write(attributes.value("t"), attributes.value("s").toUInt(), value, formula);
    }

    void Write(QStringView type, std::size_t style, const QString& value, const QString& formula)
    {
        const auto [row, column] = m_at;
        bool isNumber = false;
        const double number = value.toDouble(&isNumber);
        if (type == u"s") {
            Require(isNumber && number >= 0 && number < double(m_texts.size()), DamagedWorkbook);
            m_sheet.WriteText(row, column, m_texts[std::size_t(number)]);
        } else if (type == u"b") {
            m_sheet.WriteText(row, column, number != 0 ? "true" : "false");
        } else if (!isNumber || !(type.isEmpty() || type == u"n")) {
            m_sheet.WriteText(row, column, value);
        } else if (style < m_isTime.size() && m_isTime[style]) {
            m_sheet.WriteText(row, column, TimeText(number));
        } else {
            m_sheet.WriteFormula(row, column, formula.isEmpty() ? QString() : '=' + formula,
                                 number);
        }
    }

    const std::vector<QString>& m_texts;
    const std::vector<bool>& m_isTime;
    Worksheet& m_sheet;
    CellPosition m_at;
    CellRange m_used;
};

void ReadWorkbook(WorkbookPackage package, Workbook& workbook)
{
    const auto start = ReadRelations(package);
    const Relation* main = FindKind(start, "officeDocument");
    Require(main, DamagedWorkbook);
    const auto relations = ReadRelations(package, main->part);

    std::vector<QString> texts;
    // Some writers name this part even when they have no texts for it. A cell that then refers to
    // one makes the sheet damaged.
    if (const Relation* shared = FindKind(relations, "sharedStrings");
        shared && package.Has(shared->part)) {
        ReadXml(package.Part(shared->part), [&](QXmlStreamReader& xml) {
            while (xml.readNextStartElement())
                texts.push_back(ReadText(xml));
        });
    }
    std::vector<bool> isTime;
    if (const Relation* styles = FindKind(relations, "styles"))
        isTime = ReadTimeStyles(package.Part(styles->part));

    const auto links = ReadSheetLinks(package.Part(main->part));
    Require(!links.empty(), DamagedWorkbook);
    for (const SheetLink& link : links) {
        const auto target = std::ranges::find(relations, link.id, &Relation::id);
        Require(target != relations.end(), DamagedWorkbook);
        if (target->kind != "worksheet")
            continue;
        SheetReader reader(texts, isTime, workbook.AddSheet(link.name));
        ReadXml(package.Part(target->part), [&](QXmlStreamReader& xml) { reader.Read(xml); });
    }
}

} // namespace

std::optional<Workbook> Workbook::Load(const QString& path)
{
    std::optional<Workbook> workbook(std::in_place);
    const bool isRead = JqShared::Attempt(nullptr, [&] {
        ReadWorkbook(WorkbookPackage(ReadFileBytes(path).value_or(QByteArray())), *workbook);
    });
    return isRead ? std::move(workbook) : std::nullopt;
}

} // namespace JqIO
