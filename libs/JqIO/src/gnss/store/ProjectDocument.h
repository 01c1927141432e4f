#pragma once

#include "gnss/Project.h"

#include <QByteArray>

// The project as the text of one JSON object. Neither direction touches the disk or changes a path.
namespace JqIO::Gnss {

/// Throws the user's message for a project that could not be read again.
QByteArray ProjectToJson(const JqDomain::Gnss::Project& project);

/// Reads document versions 1 to 3. Throws a message that names the first bad member.
JqDomain::Gnss::Project ProjectFromDocument(const QByteArray& json);

} // namespace JqIO::Gnss
