#pragma once

#include "PackedCloud.h"
#include "WorkbenchTest.h"
#include "pointcloud/TestCloud.h"
#include "workbench/Controllers.h"

#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"

namespace JqTest {

/// The workbench with made-up point clouds, whose points the test knows.
class CloudWorkbenchTest : public WorkbenchTest {
protected:
    using ViewKind = Terrolan::ViewKind;
    enum Form { InMemory, Packed };

    Terrolan::PointCloudController& clouds() const { return window->controllers().pointClouds; }

    /// Returns once all of it is shown.
    CloudPoints load(ViewKind view, const QString& name, const TestCloud& cloud, Form form)
    {
        const QString path = data.path(name + ".las");
        const CloudPoints points = WriteCloud(path.toStdString(), cloud);
        show(view, form == Packed ? PackCloud(path, 100'000) : path);
        return points;
    }

    void show(ViewKind view, const QString& path)
    {
        context().views.setCurrentView(view);
        EXPECT_TRUE(waitUntilExposed(*context().views.window(view)));
        finishLayout(context().window);
        EXPECT_TRUE(clouds().load({path}, view));
        EXPECT_TRUE(waitUntil([&] {
            return !clouds().isLoading() &&
                   std::ranges::all_of(clouds().visibleLayers(view), [](const auto& layer) {
                       return !layer->blockStream || layer->blockStream->isIdle();
                   });
        }));
    }

    /// Maps a point to the view's pixels.
    std::function<QPointF(const JqDomain::PointCloudPackagePoint&)> toPixels(ViewKind view) const
    {
        const Terrolan::ViewArea& views = context().views;
        const auto seen = views.view<Terrolan::OsgPlanarWidget>().visibleExtent();
        const osg::Matrixd matrix =
            view == ViewKind::Planar
                ? osg::Matrixd::ortho2D(seen.minX, seen.maxX, seen.minY, seen.maxY)
                : views.view<Terrolan::Projected3DWidget>().viewProjectionMatrix();
        return [matrix, size = views.window(view)->size()](const auto& point) {
            const osg::Vec3d at = osg::Vec3d(point.x, point.y, point.z) * matrix;
            return QPointF(size.width() * (1 + at.x()) / 2, size.height() * (1 - at.y()) / 2);
        };
    }

    TempFolder data;
};

} // namespace JqTest
