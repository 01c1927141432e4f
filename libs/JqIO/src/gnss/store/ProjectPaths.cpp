#include "gnss/store/ProjectPaths.h"

#include "gnss/store/ProjectFolder.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <utility>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Converts single paths. Thousands of photos and tasks share a few folders, so each folder is
/// worked out once.
class PathConverter {
public:
    PathConverter(const QString& directory, bool forStorage)
        : m_directory(directory), m_directoryText(directory.toStdString()), m_forStorage(forStorage)
    {
    }

    QString Convert(const QString& path) const
    {
        const QString absolute = ResolveAgainstDirectory(m_directory.path(), path);
        return m_forStorage ? m_directory.relativeFilePath(absolute) : absolute;
    }

    void operator()(std::string& path)
    {
        if (path.empty())
            return;
        const std::size_t nameStart = path.rfind('/') + 1;
        const std::string name = path.substr(nameStart);
        // These may be the project folder or one above it, whose name must not be stored.
        if (name.empty() || name == "." || name == ".." ||
            m_directoryText.find(name) != std::string::npos) {
            path = Convert(ToQString(path)).toStdString();
            return;
        }
        const auto [folder, isNew] = m_folders.try_emplace(path.substr(0, nameStart));
        if (isNew)
            folder->second = Convert(ToQString(folder->first) + '*').chopped(1).toStdString();
        path = folder->second + name;
    }

private:
    QDir m_directory;
    std::string m_directoryText;
    bool m_forStorage;
    std::map<std::string, std::string> m_folders; // both end in '/' or are empty
};

bool NamesFile(const QString& path, const QString& resolved)
{
    if (path.startsWith('/'))
        return true;
    // A bare word such as "logs" or "手工输入" is a path only when there is such a file.
    const bool isWord = !path.startsWith('.') && !path.contains('/') && !path.contains('\\');
    return isWord ? QFileInfo(resolved).isFile() : QFileInfo::exists(resolved);
}

} // namespace

void VisitInputPaths(Project& project, const InputPathVisitor& visit)
{
    const auto navigation = [&](std::string& path) {
        if (!path.empty())
            visit(path, "navigation");
    };
    const auto settingsFiles = [&](ProcessingSettings& settings) {
        navigation(settings.receiverAntennaFile);
        navigation(settings.satelliteAntennaFile);
        std::ranges::for_each(settings.preciseFiles, navigation);
    };

    for (ObservationFile& file : project.files) {
        if (!file.path.empty())
            visit(file.path, "observations");
        std::ranges::for_each(file.navigation, navigation);
    }
    std::ranges::for_each(project.navigationFiles, navigation);
    for (const auto& [key, asset] : std::exchange(project.cachedFiles, {})) {
        std::string path = key;
        navigation(path);
        project.cachedFiles[path] = asset;
    }
    settingsFiles(project.processingSettings);
    for (BaselineTask& task : project.tasks) {
        if (task.hasOwnSettings)
            settingsFiles(task.processingSettings);
    }
}

void VisitSourceTexts(Project& project, const std::function<void(std::string&)>& visit)
{
    for (Baseline& baseline : project.importedBaselines)
        visit(baseline.source);
    for (ControlPoint& control : project.controls) {
        visit(control.source);
        visit(control.precisionSource);
    }
    for (ApproximateStation& station : project.approximateStations)
        visit(station.source);
}

void ResolveProcessingPaths(Project& project, const std::string& projectFilePath, bool forStorage)
{
    const ProjectFolder folder(projectFilePath);
    if (!forStorage)
        project.workingDirectory = folder.Path("temp").toStdString();

    PathConverter convert(folder.Directory(), forStorage);
    SourceTextRewriter convertSource(folder.Directory(),
                                     [&](const QString& path) { return convert.Convert(path); });
    VisitInputPaths(project, [&](std::string& path, const char*) { convert(path); });
    VisitSourceTexts(project, std::ref(convertSource));
    for (DroneFlight& flight : project.droneFlights) {
        convert(flight.mrkPath);
        convert(flight.photoDirectory);
        for (DronePhoto& photo : flight.photos)
            convert(photo.path);
    }
    for (BaselineTask& task : project.tasks) {
        convert(task.outputDirectory);
        convert(task.lastAttemptDirectory);
        if (task.hasResult)
            convertSource(task.result.source);
    }
}

SourceTextRewriter::SourceTextRewriter(QString directory,
                                       std::function<QString(const QString&)> replace)
    : m_directory(std::move(directory)), m_replace(std::move(replace))
{
}

void SourceTextRewriter::operator()(std::string& text)
{
    auto known = m_known.find(text);
    if (known == m_known.end()) {
        QStringList parts = ToQString(text).split(u'；');
        for (QString& part : parts)
            part = RewritePart(part);
        known = m_known.emplace(text, parts.join(u'；').toStdString()).first;
    }
    text = known->second;
}

QString SourceTextRewriter::RewritePart(const QString& part) const
{
    static const QRegularExpression withLineNumber("^(.+):[0-9]+$");
    const QString trimmed = part.trimmed();
    const auto match = withLineNumber.match(trimmed);
    const QString path = match.hasMatch() ? match.captured(1) : trimmed;
    const QString resolved = ResolveAgainstDirectory(m_directory, path);
    if (path.isEmpty() || !NamesFile(path, resolved))
        return part;
    return QString(part).replace(part.indexOf(trimmed), path.size(), m_replace(resolved));
}

} // namespace JqIO::Gnss
