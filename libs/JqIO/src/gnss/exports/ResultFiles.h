#pragma once

#include <map>
#include <string>

// Failures are thrown, with the path and the system's reason.
namespace JqIO::Gnss {

enum class FolderRule { MayHoldOtherFiles, MustBeEmpty };

/// Writes all the texts under their names, or none. Creates the folder and overwrites nothing.
void WriteResultFiles(const std::string& folder, const std::map<std::string, std::string>& files,
                      FolderRule rule);

} // namespace JqIO::Gnss
