#include "layers/LayerPaths.h"

#include <QDir>
#include <QFileInfo>

namespace Terrolan {

QString CleanLayerPath(const QString& path)
{
    return path.trimmed().replace('\\', '/');
}

QString ShownPath(const QString& path)
{
    return QDir::toNativeSeparators(path);
}

QString LayerDisplayName(const QString& path)
{
    const QFileInfo file(path);
    return file.completeBaseName().trimmed().isEmpty() ? file.fileName() : file.completeBaseName();
}

bool IsLegacyPackageSuffix(const QString& path)
{
    return QStringList{"jqt", "jqf", "jqc"}.contains(QFileInfo(path).suffix(), Qt::CaseInsensitive);
}

} // namespace Terrolan
