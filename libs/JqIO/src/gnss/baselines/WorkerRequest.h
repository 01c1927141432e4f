#pragma once

#include "gnss/Project.h"

#include <QJsonObject>
#include <QString>

namespace JqIO::Gnss {

inline constexpr int WorkerProtocolVersion = 1;

/// The envelope that a payload goes into. Baseline processing has no operation name.
QJsonObject NewWorkerRequest(const QString& operation = {});

/// A path as requests hold it: relative to the folder of the project file.
QString ProjectRelativePath(const JqDomain::Gnss::Project& project, const std::string& path);

/// Adds the members that tell the worker where the project's cache assets lie.
void AddCacheLocations(QJsonObject& request, const JqDomain::Gnss::Project& project);

/// Saves the object indented, all or nothing. Throws one of the two texts.
void WriteRequestFile(const QString& path, const QJsonObject& request,
                      const char* notCreatedText = "无法创建解算任务",
                      const char* notWrittenText = "解算任务保存失败");

} // namespace JqIO::Gnss
