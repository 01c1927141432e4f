#pragma once

#include <QString>

#include <string>

namespace JqIO {

/// Resolved against the working folder. The file need not exist.
std::string AbsolutePath(const std::string& path);

/// Also true for a link that leads nowhere.
bool IsPathTaken(const QString& path);

/// One file or folder, also through links. False when one doesn't exist.
bool IsSameFile(const QString& first, const QString& second);

/// Stops before a tool replaces the readings that it was given.
void RequireOtherFile(const std::string& input, const std::string& output);

} // namespace JqIO
