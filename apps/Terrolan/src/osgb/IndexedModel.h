#pragma once

#include "layers/LayerId.h"
#include "layers/LayerPaths.h"
#include "osgb/ObliqueIndexData.h"
#include "text/Utf8.h"

#include <QDir>

namespace Terrolan {

/// An oblique model as the views get it. The path of its index is its key in all of them.
struct IndexedModel {
    IndexedModel(JqDomain::ObliqueIndexData data, const QString& path)
        : index(std::move(data)), indexPath(CleanLayerPath(path))
    {
    }

    QString displayName() const
    {
        return index.datasetName.empty() ? LayerDisplayName(indexPath)
                                         : ToQString(index.datasetName);
    }

    LayerId layerIn(ViewKind view) const { return {view, LayerKind::Osgb, indexPath}; }

    QList<QFileInfo> rootTiles() const
    {
        const QDir root(ToQString(index.datasetRoot));
        QList<QFileInfo> tiles;
        for (const std::string& file : index.rootFiles)
            tiles << QFileInfo(root.absoluteFilePath(ToQString(file)));
        return tiles;
    }

    JqDomain::ObliqueIndexData index;
    QString indexPath;
};

} // namespace Terrolan
