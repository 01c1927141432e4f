#include "coordinates/TargetPlaneTransform.h"
#include "gnss/SimulatedFlight.h"
#include "job/SurveyFixture.h"

#include <QGraphicsItem>
#include <QGraphicsView>

using namespace DuVazuVa;
using namespace JqTest;
using namespace testing;

namespace {

class FlightToPhotos : public SurveyFixture {
protected:
    /// North, east and height on the project's plane.
    JqDomain::UCoordinatePoint onPlane(const GnssSimulator::Vector& place) const
    {
        return JqAlgorithm::TransformToTargetPlane({place.x, place.y, place.z},
                                                   state.project().projection);
    }

    int drawnTrajectories()
    {
        show(GnssPageId::Network);
        const auto items = find<QGraphicsView>("gnssNetworkView").scene()->items();
        return int(std::ranges::count_if(items, [](const QGraphicsItem* item) {
            return item->toolTip().contains("DJI_202402061000_001_PPKOBS");
        }));
    }

    const SimulatedFlight flight; // the sample's
};

TEST_F(FlightToPhotos, TheSampleGivesEveryPhotoItsPlace)
{
    newProject(projectPath);
    inDialog("gnssDroneImportObservations", [&](QDialog& dialog) {
        answers.choose(SamplePath("Bastolin/无人机航飞"));
        press(dialog, "添加文件夹…");
        press(dialog, "导入");
    });
    run("gnssDroneCalculatePhotos");
    ASSERT_TRUE(waitUntil([&] { return log().find("照片POS计算完成并保存") != log().npos; }))
        << log();
    press(find<QDialog>("gnssDronePhotoProgress"), "关闭");

    answers.choose(folder.path("照片.csv"));
    run("gnssDroneExportPhotos");
    const QByteArrayList lines = folder.read("照片.csv").trimmed().split('\n');
    const auto exposures = flight.exposures();
    ASSERT_EQ(std::size_t(lines.size()), exposures.size());
    for (int i = 0; i < lines.size(); ++i) {
        const QByteArrayList cells = lines[i].trimmed().split(',');
        const auto truth = onPlane(flight.cameraAt(exposures[i]));
        EXPECT_EQ(cells.last(), "1") << "not fixed";
        EXPECT_NEAR(cells[1].toDouble(), truth.y, 0.03);
        EXPECT_NEAR(cells[2].toDouble(), truth.x, 0.03);
        EXPECT_NEAR(cells[3].toDouble(), truth.z, 0.05);
    }
    EXPECT_EQ(drawnTrajectories(), 1);

    run("gnssSaveProject");
    newProject(folder.path("另一个/空.vezevo"));
    EXPECT_EQ(drawnTrajectories(), 0);
    answers.choose(projectPath);
    run("gnssOpenProject");
    EXPECT_EQ(drawnTrajectories(), 1);
}

} // namespace
