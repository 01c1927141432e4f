#include "Errors.h"
#include "files/Sha256Digest.h"
#include "gnss/store/ProjectPaths.h"
#include "gnss/store/ProjectSaveSteps.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

#include <climits>

namespace JqIO::Gnss {

namespace {

QString CopyMark(const QString& source)
{
    return "source-" + ShortDigest(source, 12) + '-';
}

/// The digest keeps apart sources of one name. Each save-as lengthens the name, so its front gives
/// way where the file system's limit would be passed.
QString CopyName(const ProjectFolder& folder, const QString& source, const char* category)
{
    const QString head = CopyMark(source);
    QString tail = QFileInfo(source).fileName();
    while (QFile::encodeName(folder.Prefix() + '.' + head + tail).size() > NAME_MAX)
        tail.remove(0, tail.front().isHighSurrogate() ? 2 : 1);
    return folder.Name(category, head + tail);
}

class Relocation {
public:
    explicit Relocation(SaveContext& save) : m_save(save) {}

    /// The path under which the saved project knows the file.
    QString RelocateReferencedFile(const QString& path, const char* category)
    {
        const QString source = ResolveAgainstDirectory(m_save.source.Directory(), path);
        auto known = m_paths.find(source);
        if (known == m_paths.end())
            known = m_paths.emplace(source, m_save.inPlace ? Keep(source) : Copy(source, category))
                        .first;
        return known->second;
    }

private:
    QString Keep(const QString& source)
    {
        const QString name = QDir(m_save.target.Directory()).relativeFilePath(source);
        if (m_save.target.Owns(name))
            m_save.kept.insert(name);
        return source;
    }

    QString Copy(const QString& source, const char* category)
    {
        if (!QFileInfo::exists(source))
            return source; // its cache is what the project works with
        const QString name = CopyName(m_save.target, source, category);
        m_save.transaction.CopyInto(source, name);
        m_save.kept.insert(name);
        return m_save.target.Path(name);
    }

    SaveContext& m_save;
    std::map<QString, QString> m_paths;
};

} // namespace

void RelocateReferencedFiles(SaveContext& save, JqDomain::Gnss::Project& project)
{
    Relocation relocation(save);
    VisitInputPaths(project, [&](std::string& path, const char* category) {
        path = relocation.RelocateReferencedFile(ToQString(path), category).toStdString();
    });
    VisitSourceTexts(project, SourceTextRewriter(save.source.Directory(), [&](const QString& path) {
                         return relocation.RelocateReferencedFile(path, "observations");
                     }));
}

bool IsCopyOfSource(const std::string& path, const std::string& source)
{
    return QFileInfo(ToQString(path)).fileName().contains('.' + CopyMark(ToQString(source)));
}

} // namespace JqIO::Gnss
