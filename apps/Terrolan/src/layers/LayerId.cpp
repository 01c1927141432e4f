#include "layers/LayerId.h"

#include "layers/LayerPaths.h"

#include <algorithm>

namespace Terrolan {

namespace {

using enum ViewKind;
using enum LayerKind;

/// Whatever begins with none of these is the key of an imagery source.
const struct {
    ViewKind view;
    LayerKind kind;
    QString prefix;
} Forms[] = {
    {Globe, Terrain, "jqt:"},
    {Globe, Osgb, "osgb:"},
    {Globe, Kml, "kml_globe:"},
    {Globe, Line, "vector_globe:"},
    {Planar, Dom, "planar_dom:"},
    {Planar, Dsm, "planar_dsm:"},
    {Planar, Osgb, "planar_osgb:"},
    {Planar, Jlas, "planar_jqc:"},
    {Planar, Las, "planar_las:"},
    {Planar, Kml, "kml_planar:"},
    {Planar, Line, "planar_vector_constraint:"},
    {Planar, SharedLine, "shared_vector_constraint:"},
    {Planar, Buildings, "planar_vector:"},
    {Projected, Dom, "projected_dom:"},
    {Projected, Dsm, "projected_dsm:"},
    {Projected, Osgb, "projected_osgb:"},
    {Projected, Jlas, "projected_jqc:"},
    {Projected, Las, "projected_las:"},
    {Projected, Kml, "kml_projected:"},
    {Projected, Line, "projected_vector_constraint:"},
};

} // namespace

QString LayerId::toText() const
{
    for (const auto& form : Forms)
        if (form.view == view && form.kind == kind)
            return form.prefix + source;
    return source;
}

LayerId LayerId::fromText(const QString& text)
{
    for (const auto& form : Forms)
        if (text.startsWith(form.prefix))
            return {form.view, form.kind, CleanLayerPath(text.mid(form.prefix.size()))};
    return {.source = text};
}

size_t qHash(const LayerId& id, size_t seed)
{
    return qHashMulti(seed, int(id.view), int(id.kind), id.source);
}

QString JoinedSource(QStringList paths)
{
    // a.las and A.las are two files, and need an order too.
    std::ranges::sort(paths, {},
                      [](const QString& path) { return std::pair(path.toCaseFolded(), path); });
    return paths.join('|');
}

} // namespace Terrolan
