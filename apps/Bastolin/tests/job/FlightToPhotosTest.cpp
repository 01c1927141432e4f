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
    /// From a folder of observations to the lines of the exported file.
    QByteArrayList photosOf(const QString& flightFolder)
    {
        inDialog("gnssDroneImportObservations", [&](QDialog& dialog) {
            answers.choose(flightFolder);
            press(dialog, "添加文件夹…");
            press(dialog, "导入");
        });
        run("gnssDroneCalculatePhotos");
        if (!waitUntil([&] { return log().find("照片POS计算完成并保存") != log().npos; })) {
            ADD_FAILURE() << log();
            return {};
        }
        press(find<QDialog>("gnssDronePhotoProgress"), "关闭");
        answers.choose(folder.path("照片.csv"));
        run("gnssDroneExportPhotos");
        return folder.read("照片.csv").trimmed().split('\n');
    }

    void expectInPlace(const QByteArray& line, double exposure) const
    {
        const QByteArrayList cells = line.trimmed().split(',');
        const auto truth = onPlane(flight.cameraAt(exposure));
        EXPECT_EQ(cells.last(), "1") << "not fixed";
        EXPECT_NEAR(cells[1].toDouble(), truth.y, 0.03);
        EXPECT_NEAR(cells[2].toDouble(), truth.x, 0.03);
        EXPECT_NEAR(cells[3].toDouble(), truth.z, 0.05);
    }

    /// Keeps the epochs of the base between two seconds of the flight.
    void cutBase(const QByteArray& whole, const QString& name, double from, double to) const
    {
        const qsizetype header = whole.indexOf("\n>") + 1;
        QByteArray text = whole.first(header);
        double time = 0;
        for (const QByteArray& epoch : whole.sliced(header + 1).split('>')) {
            if (time >= from && time <= to)
                text += '>' + epoch;
            time += flight.base.interval;
        }
        folder.write(name, text);
    }

    /// The base's files hold these seconds of the flight; one interval beyond them counts too.
    void expectPhotosWhereTheBaseWas(const std::vector<std::pair<double, double>>& pieces)
    {
        newProject(projectPath);
        flight.writeFlightFolder(folder.path("航飞/DJI_202402061000_001"));
        flight.writeBase(folder.path("航飞"));
        const QByteArray whole = folder.read("航飞/BASE0370.24o");
        for (int piece = 0; const auto& [from, to] : pieces)
            cutBase(whole, QString("航飞/BASE037%1.24o").arg(piece++), from, to);

        const QByteArrayList lines = photosOf(folder.path("航飞"));
        const auto exposures = flight.exposures();
        ASSERT_EQ(std::size_t(lines.size()), exposures.size());
        for (int i = 0; i < lines.size(); ++i) {
            SCOPED_TRACE(exposures[i]);
            if (exposures[i] >= pieces.front().first - flight.base.interval)
                expectInPlace(lines[i], exposures[i]);
            else
                EXPECT_TRUE(lines[i].trimmed().endsWith(",-1"));
        }
    }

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

    SimulatedFlight flight; // the sample's
};

TEST_F(FlightToPhotos, TheSampleGivesEveryPhotoItsPlace)
{
    newProject(projectPath);
    const QByteArrayList lines = photosOf(SamplePath("Bastolin/无人机航飞"));
    const auto exposures = flight.exposures();
    ASSERT_EQ(std::size_t(lines.size()), exposures.size());
    for (int i = 0; i < lines.size(); ++i)
        expectInPlace(lines[i], exposures[i]);
    EXPECT_EQ(drawnTrajectories(), 1);

    run("gnssSaveProject");
    newProject(folder.path("另一个/空.vezevo"));
    EXPECT_EQ(drawnTrajectories(), 0);
    answers.choose(projectPath);
    run("gnssOpenProject");
    EXPECT_EQ(drawnTrajectories(), 1);
}

TEST_F(FlightToPhotos, ABaseMayBeginLate)
{
    expectPhotosWhereTheBaseWas({{70, 150}});
}

TEST_F(FlightToPhotos, ABaseMayChangeItsFileOnTheWay)
{
    expectPhotosWhereTheBaseWas({{0, 80}, {85, 150}});
}

} // namespace
