#pragma once

#include <map>
#include <string>

// How exports reach the disk. Failures are thrown, with the path and the system's reason.
namespace JqIO::Gnss {

/// Replaces the file in one step, or not at all.
void WriteUtf8TextFile(const std::string& path, const std::string& text);

enum class FolderRule { MayHoldOtherFiles, MustBeEmpty };

/// Writes all the texts under their names, or none. Creates the folder and overwrites nothing.
void WriteResultFiles(const std::string& folder, const std::map<std::string, std::string>& files,
                      FolderRule rule);

} // namespace JqIO::Gnss
