#pragma once

#include "view/ViewKind.h"

#include <QHash>

#include <compare>

namespace Terrolan {

enum class LayerKind {
    Online,  // an imagery source of the globe
    Terrain, // a .jdem package of the globe
    Dom,
    Dsm,
    Osgb,
    Jlas,
    Las,
    Kml,
    Line,       // drawn by the user
    SharedLine, // in the planar and in the projected view
    Buildings,  // that were extracted
};

/// Names a layer in trees, commands and the saved list. The same file gives the same id in every
/// run.
struct LayerId {
    ViewKind view = ViewKind::Globe; // `Planar` for a shared line
    LayerKind kind = LayerKind::Online;
    QString source; // a path, the key of an imagery source or a number

    /// No layer.
    bool isEmpty() const { return source.isEmpty(); }
    bool isIn(ViewKind shown) const
    {
        return shown == view || (kind == LayerKind::SharedLine && shown == ViewKind::Projected);
    }

    /// A model or terrain package on the globe, which comes back from its file at the next start.
    bool isGlobeFile() const
    {
        return view == ViewKind::Globe && (kind == LayerKind::Terrain || kind == LayerKind::Osgb);
    }

    /// As the saved list holds it: "jqt:C:/jobs/hill.jdem", "kml_planar:1".
    QString toText() const;
    static LayerId fromText(const QString& text);

    friend std::strong_ordering operator<=>(const LayerId&, const LayerId&) = default;
};

size_t qHash(const LayerId& id, size_t seed = 0);

inline const LayerId BuildingExtractionLayerId = {ViewKind::Planar, LayerKind::Buildings,
                                                  "building_extraction"};

/// The source of a layer of several files. Their order plays no part.
QString JoinedSource(QStringList paths);

} // namespace Terrolan
