#pragma once

#include "../globe/GlobeTest.h"
#include "../planar/PlanarPictures.h"
#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "projected/Projected3DWidget.h"
#include "vector/MadeUpVillage.h"
#include "workbench/Controllers.h"

#include <ogrsf_frmts.h>

namespace JqTest {

inline const QColor LineRed(255, 20, 20), SelectedAmber(255, 224, 20);

/// The lines of a file as GDAL reads them.
inline Terrolan::LineSet ReadLines(const QString& path)
{
    JqGdal::InitializeGdalOnce();
    const GDALDatasetUniquePtr file(GDALDataset::Open(qPrintable(path), GDAL_OF_VECTOR));
    Terrolan::LineSet lines;
    if (!file)
        return lines;
    for (const auto& feature : *file->GetLayer(0)) {
        if (const auto* line = dynamic_cast<const OGRLineString*>(feature->GetGeometryRef())) {
            lines.emplace_back();
            for (const OGRPoint& point : *line)
                lines.back().push_back({point.getX(), point.getY(), point.getZ()});
        }
    }
    return lines;
}

/// Places are metres east and south of the made-up village's corner.
class VectorTest : public WorkbenchTest {
protected:
    Terrolan::OsgPlanarWidget& planar() const
    {
        return context().views.view<Terrolan::OsgPlanarWidget>();
    }
    Terrolan::Projected3DWidget& projected() const
    {
        return context().views.view<Terrolan::Projected3DWidget>();
    }
    /// Where the projected view shows a place, on the screen.
    QPointF pixelIn3D(const osg::Vec3d& place) const
    {
        const osg::Vec3d at = place * projected().viewProjectionMatrix();
        return {projected().width() * (1 + at.x()) / 2, projected().height() * (1 - at.y()) / 2};
    }
    /// Drags with the middle button.
    void tilt(double pixels) const
    {
        const QPointF from(200, 300), to = from + QPointF(0, pixels);
        const auto step = [&](QEvent::Type type, QPointF at) {
            mouse(Terrolan::ViewKind::Projected, type, at, Qt::MiddleButton);
            capture(Terrolan::ViewKind::Projected); // the camera moves only with a frame
        };
        step(QEvent::MouseButtonPress, from);
        step(QEvent::MouseMove, to);
        step(QEvent::MouseButtonRelease, to);
    }
    const Terrolan::ConstraintOverlayData& overlay() const
    {
        return planar().scene().vectors().constraintOverlay();
    }
    Terrolan::GlobeController& globe() const { return window->controllers().globe; }
    QImage settledGlobe() const { return SettledImage(globe().window(), globe().scene()); }

    void lookAtVillage() const { planar().zoomToExtent({500000, 500100, 4399920, 4400000}); }
    QPointF pixel(double x, double y) const { return PixelOf(planar(), 500000 + x, 4400000 - y); }
    bool shows(double x, double y, QColor color) const
    {
        return Shows(planar(), 500000 + x, 4400000 - y, color);
    }
    void clickAt(double x, double y, Qt::MouseButton button = Qt::LeftButton) const
    {
        click(Terrolan::ViewKind::Planar, pixel(x, y), button);
    }

    /// Runs the command, clicks the places and ends with a right click.
    void trace(Terrolan::Command command, std::initializer_list<QPointF> places) const
    {
        run(command);
        for (const QPointF place : places)
            clickAt(place.x(), place.y());
        clickAt(0, 0, Qt::RightButton);
    }

    /// To a .jdem file beside it, in the window that the ribbon opens.
    void convert(const QString& tif, const QString& use, ModalAnswers& answers) const
    {
        answers.inDialog([&](QDialog& dialog) {
            answers.choose(tif);
            pressBeside(dialog, "源 tif：");
            selectEntry(dialog, "输出用途：", use);
            if (QFile::exists(tif.chopped(4) + ".jdem"))
                answers.answer(QMessageBox::Yes);
            press(dialog, "开始转换");
            EXPECT_TRUE(waitUntil([&] { return button(dialog, "关闭")->isEnabled(); }));
            EXPECT_TRUE(showsText(dialog, "转换完成"));
            press(dialog, "关闭");
        });
        run(Terrolan::Command::ConvertTerrain);
    }

    void loadDsm(Terrolan::Command command, const TestRaster& raster = VillageDsm(),
                 const QString& name = "dsm.tif")
    {
        raster.Write(home.utf8Path(name));
        ModalAnswers answers;
        answers.choose(home.path(name));
        run(command);
        // Its last word would replace the next status.
        ASSERT_TRUE(waitUntil([this] {
            return std::ranges::none_of(window->findChildren<QProgressDialog*>(),
                                        &QWidget::isVisible);
        }));
    }
};

} // namespace JqTest
