#include "osgb/OsgbOutputFolder.h"

#include "Errors.h"
#include "SamePath.h"
#include "files/AtomicFile.h"
#include "files/FolderListing.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbDatasetIndexService.h"
#include "text/Utf8.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <ranges>

namespace DeVozService {
namespace {

using namespace JqDomain;

const QString PendingFolderPrefix = ".pending-";

void RequireOutsideInput(const OsgbTransformRequest& request)
{
    const QString input = DeVozIO::SamePathKey(ToQString(request.dataset.root)) + '/';
    const QString output = DeVozIO::SamePathKey(ToQString(request.outputRoot)) + '/';
    // With the input below the output, a tile can land inside the input.
    const auto landsInInput = [&](const std::string& tile) {
        const QString name =
            QDir(ToQString(request.dataset.root)).relativeFilePath(ToQString(tile));
        return (output + name.toCaseFolded()).startsWith(input);
    };
    Require(!output.startsWith(input) &&
                std::ranges::none_of(request.dataset.osgbFiles, landsInInput),
            "输出目录不能与输入目录相同或位于输入目录内");
}

/// Only one metadata is converted: the tiles of a model beside it would be left without theirs.
void RequireOneModel(const OsgbTransformRequest& request)
{
    const QDir home = QFileInfo(ToQString(request.dataset.metadataPath)).dir();
    for (const QString& file : JqIO::ListFilesBySuffix(ToQString(request.dataset.root), "xml"))
        Require(!file.endsWith("/metadata.xml", Qt::CaseInsensitive) ||
                    !home.relativeFilePath(file).startsWith("../") ||
                    JqIO::ListFilesBySuffix(QFileInfo(file).path(), "osgb").isEmpty(),
                "输入目录里有几个模型，请选择其中一个模型的文件夹");
}

/// The metadata and the tiles of the model there. Models in folders of their own are others.
QStringList FindModelAround(const QString& metadata, const QString& outputFolder)
{
    const auto folderOf = [](const QString& file) { return QFileInfo(file).path() + '/'; };
    const QString home = folderOf(metadata);
    const QStringList files = JqIO::ListFilesInTree(outputFolder);
    QStringList found, otherHomes;
    for (const QString& file : files)
        if (file.endsWith("/metadata.xml", Qt::CaseInsensitive))
            folderOf(file) == home ? found << file : otherHomes << folderOf(file);
    for (const QString& tile : JqIO::FilterBySuffix(files, "osgb")) {
        const auto holdsTile = [&](const QString& other) {
            return DeVozIO::IsTileOfOtherModel(tile, other, home);
        };
        if (std::ranges::none_of(otherHomes, holdsTile))
            found << tile;
    }
    return found;
}

/// Stands in the output folder while models are swapped there. Whoever finds it afterwards knows
/// that a program was killed in between, and that tiles without their metadata are a conversion's.
QString SwapMark(const QString& folder)
{
    return QDir(folder).filePath(PendingFolderPrefix + "swap");
}

bool IsConverted(const QString& firstFile, const QString& outputFolder)
{
    return firstFile.endsWith(".osgb", Qt::CaseInsensitive)
               ? QFile::exists(SwapMark(outputFolder))
               : DeVozIO::IsRewrittenOsgbMetadata(firstFile);
}

/// Renames that are taken back unless all succeed.
class FileMoves {
public:
    FileMoves() = default;
    FileMoves(const FileMoves&) = delete;
    ~FileMoves()
    {
        for (const auto& [from, to] : m_done | std::views::reverse)
            QFile::rename(to, from);
    }
    void Move(const QString& from, const QString& to)
    {
        Require(JqIO::EnsureParentDirectory(to) && QFile::rename(from, to),
                "无法换入转换成果，" + to);
        m_done.emplace_back(from, to);
    }
    void Keep() { m_done.clear(); }

private:
    std::vector<std::pair<QString, QString>> m_done;
};

} // namespace

QString OutputPathOf(const QString& input, const OsgbTransformRequest& request)
{
    const QString name = QDir(ToQString(request.dataset.root)).relativeFilePath(input);
    return QDir::cleanPath(QDir(ToQString(request.outputRoot)).absoluteFilePath(name));
}

QString OutputMetadataPath(const OsgbTransformRequest& request)
{
    return OutputPathOf(ToQString(request.dataset.metadataPath), request);
}

QStringList FindAuxiliaryFiles(const OsgbTransformRequest& request)
{
    QStringList files = JqIO::ListFilesInTree(ToQString(request.dataset.root));
    files.removeIf([&](const QString& path) {
        const QString suffix = QFileInfo(path).suffix().toLower();
        return suffix == "osgb" || suffix == "json" ||
               path.endsWith("/metadata.xml", Qt::CaseInsensitive);
    });
    return files;
}

QStringList FindReplacedFiles(const OsgbTransformRequest& request)
{
    RequireOutsideInput(request);
    RequireOneModel(request);
    QStringList replaced =
        FindModelAround(OutputMetadataPath(request), ToQString(request.outputRoot));
    Require(replaced.isEmpty() || IsConverted(replaced.first(), ToQString(request.outputRoot)),
            "输出目录里有原始模型，不能替换，请另选输出目录");
    for (const QString& file : FindAuxiliaryFiles(request))
        if (const QString target = OutputPathOf(file, request); QFile::exists(target))
            replaced << target;
    return replaced;
}

OutputFolderLock::OutputFolderLock(const QString& folder)
    : m_lock(QDir(folder).filePath(PendingFolderPrefix + "lock"))
{
    m_lock.setStaleLockTime(0); // only the end of its program frees it
    Require(m_lock.tryLock() || m_lock.error() != QLockFile::LockFailedError,
            "另一个转换正在写入输出目录");
    const auto left =
        QDir(folder).entryInfoList({PendingFolderPrefix + '*'}, QDir::Dirs | QDir::Hidden);
    for (const QFileInfo& pending : left)
        QDir(pending.filePath()).removeRecursively();
}

QString PendingFolderTemplate(const QString& folder)
{
    return QDir(folder).filePath(PendingFolderPrefix + "XXXXXX");
}

void SwapInModel(const OsgbTransformRequest& from, const OsgbTransformRequest& to,
                 const QStringList& replaced)
{
    const QDir source(ToQString(from.outputRoot)), target(ToQString(to.outputRoot));
    const QTemporaryDir old(PendingFolderTemplate(target.path()));
    Require(old.isValid(), "无法创建输出目录");
    // The metadata goes first and comes back last, so that a half-replaced model can't be opened.
    const QString metadata = OutputMetadataPath(from);
    QStringList files = JqIO::ListFilesInTree(source.path());
    files.removeOne(metadata);
    files << metadata;

    const QString mark = SwapMark(target.path());
    const auto finish = qScopeGuard([&] { QFile::remove(mark); });
    // Empty, so it is whole at once: a temporary file could outlast a killed program.
    Require(QFile(mark).open(QFile::WriteOnly) && JqIO::FlushToDisk(target.path()),
            "无法写入输出目录");
    FileMoves moves;
    for (const QString& file : replaced)
        moves.Move(file, old.filePath(target.relativeFilePath(file)));
    for (const QString& file : files)
        moves.Move(file, target.filePath(source.relativeFilePath(file)));
    moves.Keep();
    QFile::remove(OsgbDatasetIndexService::defaultIndexPath(target.path()));
    for (const QString& file : replaced)
        QDir().rmdir(QFileInfo(file).path()); // only an empty folder goes
}

} // namespace DeVozService
