#pragma once

#include "gnss/Project.h"

#include <QByteArray>
#include <QJsonObject>

// The project as one JSON object. Neither direction touches the disk or changes a path.
namespace JqIO::Gnss {

/// Throws when the projection-plane settings are invalid.
QJsonObject ProjectToJson(const JqDomain::Gnss::Project& project);

/// Reads document versions 1 to 3. Throws a message that names the first bad member.
JqDomain::Gnss::Project ProjectFromDocument(const QByteArray& json);

} // namespace JqIO::Gnss
