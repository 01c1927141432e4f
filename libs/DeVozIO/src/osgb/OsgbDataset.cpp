#include "osgb/OsgbDataset.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/FolderListing.h"
#include "files/TextFile.h"
#include "osgb/OsgbPlacement.h"
#include "text/Utf8.h"

#include <QDir>
#include <QRegularExpression>
#include <QXmlStreamReader>

namespace DeVozIO {
namespace {

using namespace JqDomain;

bool IsNamed(const QXmlStreamReader& xml, QStringView name)
{
    return xml.isStartElement() && xml.name().compare(name, Qt::CaseInsensitive) == 0;
}

CoordinatePoint ParseOrigin(const QString& text)
{
    const QStringList parts = text.split(',');
    Require(parts.size() >= 3, "SRSOrigin 格式无效");
    const auto number = [&](int index) {
        bool reads = false;
        const double value = parts[index].toDouble(&reads);
        Require(reads && std::isfinite(value), "SRSOrigin 数值无效");
        return value;
    };
    return {number(0), number(1), number(2)};
}

/// The one nearest to the root.
QString FindMetadataXml(const QStringList& xmlFiles)
{
    QString found;
    for (const QString& path : xmlFiles)
        if (path.endsWith("/metadata.xml", Qt::CaseInsensitive) &&
            (found.isEmpty() || path.count('/') < found.count('/')))
            found = path;
    return found;
}

/// The folders of models whose coordinates count from elsewhere. A copy of the metadata further
/// down makes no model of its own.
QStringList FindOtherModels(const QStringList& xmlFiles, const QString& metadata)
{
    const auto placeOf = [](const QString& path) {
        const auto texts = ParseOsgbMetadata(JqIO::ReadFileBytes(path).value_or(QByteArray()));
        return std::pair(texts.srs, texts.origin.value_or(""));
    };
    const auto place = placeOf(metadata);
    QStringList folders;
    for (const QString& path : xmlFiles)
        if (path.endsWith("/metadata.xml", Qt::CaseInsensitive) && placeOf(path) != place)
            folders << QFileInfo(path).path() + '/';
    return folders;
}

/// Those named after their folder below "Data"; without any, all that carry no level mark.
std::vector<std::string> FindRootTileFiles(const QDir& root, const QStringList& tiles,
                                           const JqShared::CancelCallback& canceled)
{
    static const QRegularExpression namesake(R"(^Data/([^/]+)/\1\.osgb$)",
                                             QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression levelMark(R"(_L\d)");
    std::vector<std::string> named, unmarked;
    for (const QString& tile : tiles) {
        JqShared::ThrowIfCanceled(canceled);
        const QString relative = root.relativeFilePath(tile);
        if (relative.contains(namesake))
            named.push_back(relative.toStdString());
        if (!QFileInfo(tile).baseName().contains(levelMark))
            unmarked.push_back(relative.toStdString());
    }
    return named.empty() ? unmarked : named;
}

} // namespace

OsgbDatasetScan ScanOsgbDataset(const QString& folder, const JqShared::CancelCallback& canceled)
{
    Require(QFileInfo(folder).isDir(), "输入目录不存在");
    const QDir root(QDir::cleanPath(QFileInfo(folder).absoluteFilePath()));
    const QStringList files =
        JqIO::ListFilesInTree(root.path(), Qt::CaseInsensitive, JqIO::FileLinks::Listed, canceled);
    const QStringList xmlFiles = JqIO::FilterBySuffix(files, "xml");
    QStringList tiles = JqIO::FilterBySuffix(files, "osgb");
    const QString metadata = FindMetadataXml(xmlFiles);
    Require(!tiles.isEmpty(), "未找到 OSGB 文件");
    Require(!metadata.isEmpty(), "未找到 metadata.xml");
    const QString home = QFileInfo(metadata).path() + '/';
    const QStringList others = FindOtherModels(xmlFiles, metadata);
    const auto left = tiles.removeIf([&](const QString& tile) {
        return std::ranges::any_of(
            others, [&](const QString& other) { return IsTileOfOtherModel(tile, other, home); });
    });
    Require(left == 0 || (!tiles.isEmpty() && home == root.path() + '/'),
            "输入目录里有几个坐标原点不同的模型，请选择其中一个模型的文件夹");

    OsgbDatasetScan scan{.root = root.path().toStdString(),
                         .metadataPath = metadata.toStdString(),
                         .rootFiles = FindRootTileFiles(root, tiles, canceled),
                         .xmlFileCount = int(xmlFiles.size())};
    for (const QString& tile : tiles)
        scan.osgbFiles.push_back(tile.toStdString());
    ReadOsgbMetadata(metadata, scan);
    return scan;
}

bool IsTileOfOtherModel(const QString& tile, const QString& otherFolder, const QString& ownFolder)
{
    return tile.startsWith(otherFolder) &&
           !(tile.startsWith(ownFolder) && ownFolder.startsWith(otherFolder));
}

OsgbMetadataTexts ParseOsgbMetadata(const QByteArray& content)
{
    OsgbMetadataTexts texts;
    QXmlStreamReader xml(content);
    for (; !xml.atEnd(); xml.readNext()) {
        if (IsNamed(xml, u"SRSOrigin"))
            texts.origin = xml.readElementText().trimmed();
        else if (IsNamed(xml, u"SRS"))
            texts.srs = xml.readElementText().trimmed();
    }
    if (xml.hasError())
        texts.xmlError = xml.errorString();
    return texts;
}

void ReadOsgbMetadata(const QString& path, OsgbDatasetScan& scan)
{
    const auto bytes = JqIO::ReadFileBytes(path);
    Require(bytes, "无法打开 metadata.xml");
    const auto [srs, origin, xmlError] = ParseOsgbMetadata(*bytes);
    if (origin)
        scan.origin = JqAlgorithm::OriginEastFirst(ParseOrigin(*origin));
    Require(!xmlError, "metadata.xml 解析失败");
    scan.srs = srs.toStdString();
}

void RewriteOsgbMetadata(const QString& source, const QString& target,
                         const CoordinatePoint& origin, const std::string& srs)
{
    const auto bytes = JqIO::ReadFileBytes(source);
    Require(bytes, "无法打开 metadata.xml，" + source);
    QByteArray rewritten;
    QXmlStreamReader in(*bytes);
    QXmlStreamWriter out(&rewritten);
    out.setAutoFormatting(true);
    out.setAutoFormattingIndent(2);
    bool found = false;
    while (in.readNext() != QXmlStreamReader::Invalid && !in.atEnd()) {
        if (!srs.empty() && IsNamed(in, u"SRS")) {
            in.skipCurrentElement(); // the new one stands before the origin
            continue;
        }
        if (!srs.empty() && IsNamed(in, u"SRSOrigin"))
            out.writeTextElement("SRS", ToQString(srs));
        if (!in.isWhitespace())
            out.writeCurrentToken(in);
        if (IsNamed(in, u"SRSOrigin")) {
            in.skipCurrentElement();
            out.writeCharacters(
                QString::asprintf("%.10f,%.10f,%.10f", origin.x, origin.y, origin.z));
            out.writeEndElement();
            found = true;
        }
    }
    out.writeEndDocument();
    Require(!in.hasError(), "metadata.xml 解析失败，" + source);
    Require(found, "metadata.xml 未找到 SRSOrigin，" + source);
    Require(JqIO::EnsureParentDirectory(target),
            "无法创建 metadata 输出目录，" + QFileInfo(target).path());
    const auto outcome = JqIO::SaveFile(target, rewritten);
    Require(outcome != JqIO::SaveOutcome::NotCreated, "无法写入 metadata.xml，" + target);
    Require(outcome == JqIO::SaveOutcome::Saved, "无法换入 metadata.xml，" + target);
}

bool IsRewrittenOsgbMetadata(const QString& path)
{
    static const QRegularExpression origin(R"(^(-?\d+\.\d{10}(,|$)){3}$)");
    const auto bytes = JqIO::ReadFileBytes(path);
    return bytes && ParseOsgbMetadata(*bytes).origin.value_or("").contains(origin);
}

} // namespace DeVozIO
