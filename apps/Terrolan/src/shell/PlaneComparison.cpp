#include "shell/PlaneComparison.h"

#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "osgb/OsgbDeclaredPlace.h"
#include "shell/LayerRegistry.h"
#include "text/Utf8.h"

#include <QMessageBox>

namespace Terrolan {

namespace {

/// Empty when nothing is declared, or a site's local system, which can't be compared with others.
/// A model's has a place on the globe, and is never that of a map.
QString NameOfPlane(const std::string& declared)
{
    if (DeVozIO::IsLocalOsgbSystem(declared))
        return ToQString(declared);
    OGRSpatialReference system;
    return JqGdal::ReadUntrustedSystem(declared, system) && !system.IsLocal() ? system.GetName()
                                                                              : QString();
}

bool IsOnePlane(const std::string& a, const std::string& b)
{
    return a == b || JqGdal::LieOnOnePlane(a, b);
}

} // namespace

bool PlaneComparison::isTold(const std::string& plane, const std::string& other) const
{
    return std::ranges::any_of(m_told, [&](const auto& told) {
        return IsOnePlane(told.first, plane) && IsOnePlane(told.second, other);
    });
}

void PlaneComparison::compare(const LayerId& added)
{
    JqGdal::EnsureGdalReady();
    if (m_layers.entries(ViewKind::Planar).size() + m_layers.entries(ViewKind::Projected).size() <=
        1)
        m_told.clear(); // another job begins
    const std::string plane = m_layers.systemOf(added);
    const QString planeName = NameOfPlane(plane);
    if (planeName.isEmpty() || m_window.property("pointcloudRegression").toBool())
        return;
    QString name;
    QStringList others;
    for (const LayerTreeEntry& entry : m_layers.entries(added.view)) {
        if (entry.id == added)
            name = entry.name;
        const std::string other = entry.visible ? m_layers.systemOf(entry.id) : "";
        const QString otherName = IsOnePlane(plane, other) ? "" : NameOfPlane(other);
        if (otherName.isEmpty() || isTold(plane, other))
            continue;
        m_told.insert(m_told.end(), {{plane, other}, {other, plane}});
        others << QString("%1 的是 %2").arg(entry.name, otherName);
    }
    if (!others.isEmpty())
        QMessageBox::warning(&m_window, "坐标系不一致",
                             QString("%1 的坐标系是 %2，%3。视图按各自的坐标显示，不作转换，"
                                     "它们的位置不能互相对照。")
                                 .arg(name, planeName, others.join("，")));
}

} // namespace Terrolan
