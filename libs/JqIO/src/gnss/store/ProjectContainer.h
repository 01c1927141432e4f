#pragma once

#include "gnss/store/ProjectFolder.h"

// The project file itself. Failures are thrown.
namespace JqIO::Gnss {

struct StoredProject {
    QByteArray document;
    std::string saveId;
};

/// Reads a container, or the plain JSON text of an older project.
StoredProject ReadProjectContainer(const std::string& path);

/// Whether the file is there and undamaged, as far as can be told.
bool HoldsProject(const std::string& path);

/// Another text after every save, whoever made it.
std::string ReadSaveId(const std::string& path);

/// Fills a file that is still empty, without waiting for the disk.
void WriteContainerFile(const QString& path, const StoredProject& project);

/// Replaces the project file, atomically and durably.
void WriteProjectContainer(const ProjectFolder& folder, const StoredProject& project);

/// Removes what killed programs have left of that. Only under the project lock.
void RemoveStagedContainers(const ProjectFolder& folder);

} // namespace JqIO::Gnss
