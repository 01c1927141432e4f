#pragma once

#include "gnss/Project.h"

#include <QString>

#include <functional>
#include <string>

namespace JqIO::Gnss {

/// For storage, makes every path of the project relative to the folder of the project file, so
/// that the folder can be moved; otherwise makes them absolute again.
void ResolveProcessingPaths(JqDomain::Gnss::Project& project, const std::string& projectFilePath,
                            bool forStorage);

/// Gets a path that is not empty, and the work folder where a copy of that file belongs.
using InputPathVisitor = std::function<void(std::string& path, const char* category)>;

/// Visits the observation, navigation, antenna and precise files, the keys of `cachedFiles`
/// included. Of two keys that become one, the later wins.
void VisitInputPaths(JqDomain::Gnss::Project& project, const InputPathVisitor& visit);

/// Visits the source texts of imported baselines, control points and approximate stations.
void VisitSourceTexts(JqDomain::Gnss::Project& project,
                      const std::function<void(std::string&)>& visit);

/// Rewrites the paths in source texts such as "/job/base.csv:12；手工输入". Line numbers, blanks
/// and parts that name no file stay. Each distinct text is worked out once.
class SourceTextRewriter {
public:
    /// `replace` gets absolute paths; relative ones count from `directory`.
    SourceTextRewriter(QString directory, std::function<QString(const QString&)> replace);

    void operator()(std::string& text);

private:
    QString RewritePart(const QString& part) const;

    QString m_directory;
    std::function<QString(const QString&)> m_replace;
    std::map<std::string, std::string> m_known;
};

/// Whether `path` names the copy of this outside file that a save-as has put into a project.
bool IsCopyOfSource(const std::string& path, const std::string& source);

} // namespace JqIO::Gnss
