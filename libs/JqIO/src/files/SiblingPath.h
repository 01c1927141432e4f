#pragma once

#include <QDir>

namespace JqIO {

/// The absolute path of a file beside `path`, with `ending` in place of its dot and last suffix:
/// "a.b.tif" and ".prj" give "a.b.prj". Neither file need exist.
inline QString SiblingPath(const QString& path, const QString& ending)
{
    const QFileInfo file(path);
    return file.absoluteDir().filePath(file.completeBaseName() + ending);
}

} // namespace JqIO
