#pragma once

#include <QJsonObject>
#include <QString>

#include <optional>

namespace Terrolan {

/// Empty, with an error, when the file can't be opened.
QByteArray ReadConfigFileBytes(const QString& path, QString* error = nullptr);

/// The JSON object that a file holds. Else nothing and, unless the file is empty, an error;
/// `parseFailure` is its text for bad JSON, with %1 for the line and the reason.
std::optional<QJsonObject> ReadConfigObject(const QString& path, const QString& parseFailure,
                                            QString* error);

} // namespace Terrolan
