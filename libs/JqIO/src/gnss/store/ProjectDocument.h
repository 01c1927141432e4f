#pragma once

#include "gnss/Project.h"

#include <QByteArray>

// A GNSS project to JSON text and back, in memory only: files and their paths are the caller's.
namespace JqIO::Gnss {

/// Throws the user's message for a project that could not be read again.
QByteArray ProjectToJson(const JqDomain::Gnss::Project& project);

/// Reads document versions 1 to 3. Throws a message that names the first bad member.
JqDomain::Gnss::Project ProjectFromDocument(const QByteArray& json);

} // namespace JqIO::Gnss
