#pragma once

#include "gnss/store/ProjectFolder.h"

#include <QDateTime>

#include <optional>

// The project file as it was before the last save. Damage to a cache harms one observation file,
// but damage to the project file harms all: then this is offered in its place.
namespace JqIO::Gnss {

/// Hidden in the project's folder, and never named like a project.
QString PreviousSavePath(const ProjectFolder& folder);

/// Before a save replaces the project file: keeps it under this name as a hard link, or, where the
/// disk has none, as a copy of the document alone. A failure only means that nothing is kept.
void SetProjectFileAside(const ProjectFolder& folder, const QString& path);

/// When the project file is damaged and its state before the last save isn't: the time of that
/// state. Never throws.
std::optional<QDateTime> FindPreviousSave(const std::string& projectFilePath);

/// Puts that state in the project file's place, and keeps the damaged file beside it. Solution
/// files of later runs go. Returns the error for the user, empty on success.
[[nodiscard]] std::string RestorePreviousSave(const std::string& projectFilePath);

} // namespace JqIO::Gnss
