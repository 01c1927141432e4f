#include "PelorinFixture.h"
#include "Walk.h"

#include "coordinates/OwnConversion.h"
#include "forms/KeptValue.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QTest>

#include <numbers>

using namespace JqDomain;
using namespace JqTest;

namespace {

/// Each day another client, anywhere in the country. The surveyor gives what is his before he
/// converts, so nothing is in doubt: no mark, no line in amber and no question may come.
class OrdinaryDays : public PelorinFixture, public Walk {
public:
    explicit OrdinaryDays(unsigned) : Walk(&answers)
    {
        step("逐个录入 10 km 内的点", [this] { typeNetwork(); });
        step("30 km 公路，两个表", [this] { convertLists(30, 30); });
        step("控制点在测区外 5 km，两个表", [this] { convertLists(1, 11); });
    }

private:
    void TestBody() override {}

    void begin()
    {
        if (oneIn(2)) {
            note("重启");
            restart();
        }
        north = 22 + double(pick(200)) / 10;
        east = 100 + double(pick(250)) / 10;
        const double zone = NearestThreeDegreeCentralMeridian(east);
        const bool isOrdinary = oneIn(2);
        plane = {isOrdinary ? zone : std::round(east * 60) / 60, isOrdinary ? 0. : 100. * pick(9)};
        note(QString("%1°，%2°，投影面 %3° %4 m")
                 .arg(north)
                 .arg(east)
                 .arg(plane.meridian)
                 .arg(plane.height));
        chooseKinds("大地坐标", "投影坐标");
    }
    /// The ordinary plane is only typed where the points don't tell it.
    void typePlane(bool isToldByPoints)
    {
        const auto replace = [](QLineEdit* edit, const QString& text) {
            edit->selectAll();
            QTest::keyClicks(edit, text);
        };
        if (isToldByPoints && std::fmod(plane.meridian, 3) == 0 && plane.height == 0)
            return;
        replace(&meridian(), ToQString(JqShared::FormatDmsAngle(plane.meridian, 'E')));
        replace(editor<QLineEdit>(panel(), "投影面高:"), QString::number(plane.height));
    }

    /// So many kilometres along a line to the north-east, and to its side.
    UCoordinatePoint at(double along, double aside) const
    {
        const double kmPerDegree = 111.3, turn = std::numbers::sqrt2 / 2;
        return {north + turn * (along - aside) / kmPerDegree,
                east + turn * (along + aside) / kmPerDegree / std::cos(north * 0.01745), 50};
    }
    UCoordinatePoint onPlane(const UCoordinatePoint& point)
    {
        return own.changed(CoordinateKind::Geodetic, CoordinateKind::Plane, plane, point);
    }
    static QByteArray cells(const UCoordinatePoint& point)
    {
        return QString(",%1,%2,%3")
            .arg(point.x, 0, 'f', 9)
            .arg(point.y, 0, 'f', 9)
            .arg(point.z)
            .toUtf8();
    }

    void typeNetwork()
    {
        begin();
        chooseModel("标准2000");
        typePlane(false);
        auto& page = this->page().singlePointPage();
        this->page().tabs().setCurrentWidget(&page);
        for (int i = 0; i < 6; ++i) {
            const auto point = at(double(pick(100)) / 10, double(pick(100)) / 10);
            for (const auto& [label, value] :
                 {std::pair{"纬度B:", point.x}, {"经度L:", point.y}, {"椭球高H:", point.z}})
                editor<QLineEdit>(page, label)->setText(QString::number(value, 'f', 10));
            press(page, "坐标计算");
            expectNear("X", editor<QLineEdit>(page, "北坐标X:")->text().toDouble(),
                       onPlane(point).x, 0.001);
            expectNoDoubt();
        }
    }

    /// By a fit whose control points span so many kilometres around the middle.
    void convertLists(double length, double controlled)
    {
        begin();
        chooseModel("四参");
        if (oneIn(3)) // and so he goes on
            selectEntry(*window, "高程拟合:", any(std::array{"固定差", "平面拟合", "TGO拟合"}));
        const double turn = 1e-4 * double(pick(3));
        const auto local = [&](const UCoordinatePoint& point) {
            const auto p = onPlane(point);
            const double x = p.x - 3e6, y = p.y - 5e5;
            return UCoordinatePoint{3e6 + x - turn * y, 5e5 + y + turn * x, p.z - 20};
        };
        QByteArray pairs;
        for (int i = 0; i < 6; ++i) {
            const auto point = at(length / 2 + controlled * (i / 5. - 0.5), i % 2 ? 2 : -2);
            pairs += 'K' + QByteArray::number(i) + cells(point) + cells(local(point)) + '\n';
        }
        typePlane(true);
        import("导入控制点对", pairs);
        expectNoDoubt();
        run("参数计算");
        expectNoDoubt();
        if (oneIn(3)) {
            note("存成 T47 文件，次日导入");
            runWithFile("参数另存为", folder.path("site.T47"));
            restart();
            runWithFile("导入参数", folder.path("site.T47"));
        }
        for (const int half : {0, 1}) {
            QByteArray list;
            for (int i = 0; i < 5; ++i)
                list +=
                    'P' + QByteArray::number(i) + cells(at(length * (half + i / 4.) / 2, 0)) + '\n';
            import("导入计算点", list);
            expectNoDoubt();
            run("坐标计算");
            expectNear("X", number(points(), 4, 4), local(at(length * (half + 1) / 2, 0)).x, 0.05);
            expectNoDoubt();
        }
    }

    void expectNoDoubt()
    {
        const std::string log = takeLog();
        for (const char* word : {"沿用", "核对", "请点击"})
            EXPECT_EQ(log.find(word), log.npos) << log;
        for (const auto* mark : window->findChildren<RoVuzizUi::KeptValue*>())
            EXPECT_TRUE(mark->isHidden()) << mark->description().toStdString();
        EXPECT_TRUE(answers.boxes().isEmpty());
    }
    void check() override {}

    OwnConversion own;
    double north = 0, east = 0;
    OwnConversion::Plane plane;
};

TEST(OrdinaryDayWalk, NothingIsDoubtedWhereNothingIsInDoubt)
{
    TakeWalks<OrdinaryDays>({.walks = 5, .steps = 10});
}

} // namespace
