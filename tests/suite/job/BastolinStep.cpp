#include "Steps.h"
#include "job/SurveyFixture.h"

namespace JqTest {
namespace {

QByteArray ControlPointTable()
{
    const std::pair<const char*, Geodetic> points[] = {{"GP01", {30.500, 114.300, 32.418}},
                                                       {"GP02", {30.526, 114.309, 47.905}},
                                                       {"GP03", {30.521, 114.343, 28.662}},
                                                       {"GP04", {30.493, 114.338, 61.237}}};
    QString table = "点名,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H\n";
    for (const auto& [name, point] : points) {
        const Place local = InLocalFrame(point);
        table +=
            QString::asprintf("%s,%.9f,%.9f,%.4f,%.4f,%.4f,%.4f\n", name, point.latitude,
                              point.longitude, point.height, local.north, local.east, local.height);
    }
    return table.toUtf8();
}

class BastolinStep : public Step<SurveyFixture> {
public:
    void adjust(const ProjectPlane& plane, const QString& t47, const QString& stationTable)
    {
        importAndSolve();
        setMeridianAndControlPoints(ControlPointTable());
        fitLocalFrame(plane);
        run("gnssSpatialRigidAdjustment");
        Require(controller.HasCurrentResult(AdjustmentMode::Rigid), log());

        answers.choose(stationTable);
        run("gnssExportStationCoordinates");
        inDialog("gnssCoordinateSettings", [&](QDialog& dialog) {
            answers.choose(t47);
            press(dialog, "导出 T47…");
            EXPECT_FALSE(showsText(dialog, "只有 Bastolin 能用"));
        });
    }

private:
    void fitLocalFrame(const ProjectPlane& plane)
    {
        inDialog("gnssCoordinateSettings", [&](QDialog& dialog) {
            type(child(dialog, "projectionHeight"), plane.projectionHeight);
            type(child(dialog, "projectionFalseEasting"), plane.falseEasting);
            // An import leaves the target heights unticked.
            answers.answer(QMessageBox::Yes);
            for (const char* step : {"采用本项目控制点", "计算参数", "应用参数", "确定"})
                press(dialog, step);
        });
    }
};

} // namespace

void AdjustInBastolin(const ProjectPlane& plane, const QString& t47, const QString& stationTable)
{
    BastolinStep().adjust(plane, t47, stationTable);
}

} // namespace JqTest
