#pragma once

#include <QString>

namespace Terrolan {

/// Trimmed, with forward slashes: the form of every path that becomes a layer.
QString CleanLayerPath(const QString& path);
/// For messages: with the system's own separators.
QString ShownPath(const QString& path);
/// The file's name without its last suffix.
QString LayerDisplayName(const QString& path);
/// Whether the file is one of the former packages .jqt, .jqf and .jqc.
bool IsLegacyPackageSuffix(const QString& path);

} // namespace Terrolan
