#pragma once

#include "TestFiles.h"
#include "gnss/Project.h"

#include <QByteArray>

#include <map>
#include <string>

using Files = std::map<QString, QByteArray>;

/// One record of every kind, no member at its default, and no path.
JqDomain::Gnss::Project NetworkProject();

/// Puts an asset with one "observations" and one "navigation" block into a cache.
void WriteAsset(const std::string& cachePath, const std::string& asset, const QByteArray& payload);

/// Imports a file of `field` as the worker does: into an independent cache.
void ImportObservation(JqDomain::Gnss::Project& project, const JqTest::TempFolder& field,
                       const std::string& station, const QByteArray& payload);

/// Runs a task, adding it when it is new: `outputs` is what the worker leaves.
void RunTask(JqDomain::Gnss::Project& project, const std::string& taskId, const Files& outputs,
             bool succeeds = true);

/// Both fail the test when they don't succeed.
JqDomain::Gnss::Project Open(const std::string& path);
JqDomain::Gnss::Project SaveAndOpen(const std::string& path,
                                    const JqDomain::Gnss::Project& project);

/// The blocks of one kind, joined, from wherever the project finds the asset.
QByteArray AssetBytes(const JqDomain::Gnss::Project& project, const std::string& asset,
                      const std::string& kind);

/// Every file below the folder but those of "temp", by relative name.
Files StoredFiles(const QString& folder);
