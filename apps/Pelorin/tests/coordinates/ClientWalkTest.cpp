#include "PelorinFixture.h"
#include "Walk.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/OwnConversion.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "forms/KeptValue.h"
#include "text/AngleText.h"

#include <QTest>

using namespace JqDomain;
using namespace JqTest;
using RoVuzizUi::ParameterPanel;

namespace {

/// A site whose own coordinates are its plane's, turned and shifted, with heights on a slope.
struct Client {
    const char* name;
    double latitude, longitude;
    OwnConversion::Plane plane;
    double turn, shift, undulation;
};
const Client Clients[] = {
    {"甲", 31.8, 117.2, {117, 500}, 0, 0, 20},
    {"乙", 30.5, 114.3, {114, 0}, 1e-3, 120, -15},
    {"丙", 31.5, 117.1, {117, 0}, 0, 0, 5},
    {"丁", 31.6, 117.4, {117 + 20 / 60., 1200}, 2e-4, 50, 30},
    // less than 1 km from the first two
    {"戊", 31.846, 117.2, {117, 900}, 1e-4, 70, 10},
    {"己", 30.5, 114.34, {114 + 20 / 60., 300}, 0, 0, 12},
};

/// The jobs of several clients one after the other in a window that stays open or is restarted.
/// Each brings control points or a T47 file, as latitudes or on its plane. New points must come out
/// in the client's own coordinates, and the result's line must name his set or plane. A line that
/// names a neighbour's plane, asks to check it or says that it's taken over, is answered by typing
/// his own. After that no line may doubt what is his, as long as he stays or comes back to what he
/// applied.
class ClientsDay : public PelorinFixture, public Walk {
public:
    explicit ClientsDay(unsigned) : Walk(&answers)
    {
        for (const Client& each : Clients)
            writeFiles(each);
        step("下一个客户", 4, [this] { nextClient(); });
        step("导入控制点对，计算参数", 4, [this] { fit(); });
        step("导入参数", 2, [this] { loadParameters(); });
        step("标准2000 投影待算点", 2, [this] { project(); });
        step("应用于本项目", [this] { apply(); });
        step("第二天接着做", [this] { goOnAfterRestart(); });
        step("导入并转换待算点", 8, [this] { convert(); });
        step("反算已知成果", 2, [this] { convertBack(); });
        step("只看一看另一个客户", [this] { lookAtAnother(); });
        step("忘了换参数", [this] { convertOthers(); });
    }

private:
    void TestBody() override {}

    // What the clients bring

    UCoordinatePoint geodetic(const Client& from, int i) const
    {
        return {from.latitude + 0.013 * (i % 3) + 0.002 * i,
                from.longitude + 0.014 * double(i / 3) + 0.001 * i,
                from.plane.height + 30 + 7 * (i * 5 % 8)};
    }
    UCoordinatePoint onPlane(const Client& from, int i)
    {
        return own.changed(CoordinateKind::Geodetic, CoordinateKind::Plane, from.plane,
                           geodetic(from, i));
    }
    UCoordinatePoint local(const Client& from, int i)
    {
        const auto p = onPlane(from, i);
        const double x = p.x - 3500000, y = p.y - 500000;
        return {3500000 + from.shift + x * std::cos(from.turn) - y * std::sin(from.turn),
                500000 - from.shift + x * std::sin(from.turn) + y * std::cos(from.turn),
                p.z - from.undulation - 2e-5 * x - 1e-5 * y};
    }

    static QString cells(const UCoordinatePoint& point, int digits)
    {
        return QString(",%1,%2,%3")
            .arg(point.x, 0, 'f', digits)
            .arg(point.y, 0, 'f', digits)
            .arg(point.z, 0, 'f', 4);
    }

    void writeFiles(const Client& from)
    {
        const QString geodeticHead = "点号,纬度B,经度L,椭球高H",
                      planeHead = "点号,北坐标X,东坐标Y,高程Z",
                      targetHead = ",北坐标X,东坐标Y,高程Z\n";
        QString texts[] = {geodeticHead + targetHead, planeHead + targetHead, geodeticHead + '\n',
                           planeHead + '\n', planeHead + '\n'};
        T47CalculationRequest request{
            .method = T47CalculationMethod::FourParameter,
            .heightFittingType = 1,
            .sourceForm = T47SourceForm::Degrees,
            .centralMeridianText = QString::number(from.plane.meridian, 'f', 12).toStdString(),
            .projectionHeight = from.plane.height};
        for (int i = 0; i < 9; ++i) {
            const auto g = geodetic(from, i), p = onPlane(from, i), t = local(from, i);
            const QString name = from.name + QString::number(i);
            const bool known = i % 2 == 0;
            texts[known ? 0 : 2] += name + cells(g, 10) + (known ? cells(t, 4) : "") + '\n';
            texts[known ? 1 : 3] += name + cells(p, 4) + (known ? cells(t, 4) : "") + '\n';
            texts[4] += known ? "" : name + cells(t, 4) + '\n';
            if (known)
                request.points.push_back({.name = name.toStdString(),
                                          .B = g.x,
                                          .L = g.y,
                                          .H = g.z,
                                          .x = t.x,
                                          .y = t.y,
                                          .h = t.z});
        }
        for (int i = 0; i < 5; ++i)
            folder.write(file(from, i), texts[i].toUtf8());
        const auto result = JqWorkflow::T47ParameterWorkflow::Calculate(request);
        EXPECT_TRUE(result.success) << result.message;
        EXPECT_TRUE(JqWorkflow::T47ParameterWorkflow::SaveParameterFile(
                        {.path = folder.utf8Path(QString(from.name) + ".T47"),
                         .parameters = result.parameters})
                        .success);
    }
    /// Known pairs and new points, each as latitudes and on the plane.
    static QString file(const Client& from, int kind)
    {
        const char* names[] = {"控制点BLH", "控制点XYH", "待算点BLH", "待算点XYH", "成果XYH"};
        return QString("%1-%2.csv").arg(from.name, names[kind]);
    }

    // What he does

    void nextClient()
    {
        client = int(pick(std::size(Clients)));
        note(Clients[client].name);
        hasParameters = false;
        if (oneIn(3)) {
            note("重启");
            restart();
            served = applied.served;
        }
        oneIn(3) ? project() : oneIn(2) ? loadParameters() : fit();
    }

    void apply()
    {
        run("应用于本项目");
        applied = {client, served, hasParameters, fitsPlane};
    }

    void goOnAfterRestart()
    {
        restart();
        served = applied.served;
        hasParameters = applied.hasParameters && applied.client == client;
        fitsPlane = applied.fitsPlane;
    }

    /// His points and his plane, but no result; then the job at hand is begun anew.
    void lookAtAnother()
    {
        const int present = std::exchange(client, int(pick(std::size(Clients))));
        note(Clients[client].name);
        plane = oneIn(3);
        importWithKind("导入控制点对", plane);
        typePlane();
        client = present;
        served = -1;
        othersWait = true;
        fit();
        othersWait = false;
    }

    void chooseKindsOfHis() const { chooseKinds(plane ? "投影坐标" : "大地坐标", "投影坐标"); }

    /// The kind of his coordinates is chosen before the import, or when he sees them.
    void importWithKind(const QString& command, int file)
    {
        const bool before = oneIn(2);
        if (before)
            chooseKindsOfHis();
        const QString name = ClientsDay::file(Clients[client], file);
        note(name);
        runWithFile(command, folder.path(name));
        if (!before)
            chooseKindsOfHis();
    }

    void fit()
    {
        plane = fitsPlane = oneIn(3);
        const bool seven = !plane && Clients[client].turn == 0 && oneIn(3);
        if (seven) {
            note("七参");
            chooseModel("七参");
        }
        const bool isEarly = typeUnusualPlane(true);
        importWithKind("导入控制点对", plane);
        if (!isEarly && oneIn(5)) {
            const Client& other = Clients[pick(std::size(Clients))];
            note(QString("误读 %1.T47").arg(other.name));
            runWithFile("导入参数", folder.path(QString(other.name) + ".T47"));
            served = -1;
        }
        chooseModel(seven ? "七参" : "四参");
        if (!seven)
            selectEntry(*window, "高程拟合:", "平面拟合");
        if (!isEarly)
            typeUnusualPlane(false);
        takeLog();
        run("参数计算");
        if (const auto log = takeLog(); isDoubted(log) || !namesHisPlane(log)) {
            EXPECT_TRUE((!isEarly && served != client) || othersWait) << log;
            note(QString::fromStdString(log).trimmed().section('\n', -1) + " 改填");
            typePlane();
            run("参数计算");
            EXPECT_TRUE(namesHisPlane(takeLog()));
        }
        if (oneIn(3)) {
            note("改正一个录错的点");
            const QString right = QString::fromStdString(controlPoints().text(1, 5));
            type(controlPoints(), 1, 5, QString::number(right.toDouble() + 30, 'f', 4));
            run("参数计算");
            type(controlPoints(), 1, 5, right);
            takeLog();
            run("参数计算");
            const std::string log = takeLog();
            EXPECT_EQ(log.find("请核对"), log.npos) << log;
            EXPECT_EQ(log.find("沿用"), log.npos) << log;
        }
        hasParameters = panel().parameters().refusal.empty();
        served = client;
        expectNoMark();
    }

    static bool isDoubted(const std::string& log)
    {
        return log.find("沿用") != log.npos || log.find("核对") != log.npos;
    }
    bool namesHisPlane(const std::string& log) const
    {
        const auto& [degrees, height, easting] = Clients[client].plane;
        const std::string named = "中央子午线 " + JqShared::FormatDmsAngle(degrees, 'E') +
                                  "，投影面高 " + std::to_string(int(height)) + " m";
        return log.find(named) != log.npos;
    }
    static bool namesSetOf(int whose, const std::string& log)
    {
        const auto set = log.rfind("（转换参数 ");
        return set != log.npos && log.find(Clients[whose].name, set) != log.npos;
    }

    void expectNoMark() const
    {
        for (const auto* mark : panel().findChildren<RoVuzizUi::KeptValue*>())
            EXPECT_TRUE(mark->isHidden()) << mark->description().toStdString();
    }

    /// Whose plane is none of the ordinary ones knows that, and types it without being told, before
    /// he imports his points or after it. Whether he did.
    bool typeUnusualPlane(bool isBeforeImport)
    {
        const auto& [degrees, height, easting] = Clients[client].plane;
        const bool isUnusual = height != 0 || std::fmod(degrees, 3) != 0;
        if (!isUnusual || (isBeforeImport && oneIn(2)))
            return false;
        if (isBeforeImport)
            note("先填投影面");
        typePlane();
        return true;
    }
    static void replace(QLineEdit* edit, const QString& text)
    {
        edit->selectAll();
        QTest::keyClicks(edit, text);
    }
    void typePlane()
    {
        const auto& [degrees, height, easting] = Clients[client].plane;
        const int minutes = int(std::lround(degrees * 60));
        replace(&meridian(), QString::asprintf("%d:%02d", minutes / 60, minutes % 60));
        replace(editor<QLineEdit>(panel(), "投影面高:"), QString::number(height));
    }

    void loadParameters()
    {
        const QString path = folder.path(QString(Clients[client].name) + ".T47");
        note(path);
        runWithFile("导入参数", path);
        hasParameters = true;
        fitsPlane = false;
        served = -1;
        double shown = 0;
        EXPECT_TRUE(JqShared::ReadCentralMeridian(panel().centralMeridianText(), shown));
        expectNear("中央子午线", shown, Clients[client].plane.meridian, 1e-9);
    }

    void project()
    {
        hasParameters = plane = false;
        chooseModel("标准2000");
        const bool waitsForALine = Clients[client].plane.height == 0 && oneIn(2);
        const bool isEarly = !waitsForALine && typeUnusualPlane(true);
        importWithKind("导入计算点", 2);
        if (!isEarly && !waitsForALine)
            typeUnusualPlane(false);
        page().tabs().setCurrentWidget(&page().conversionPage());
        takeLog();
        run("坐标计算");
        const std::string log = takeLog();
        if (isDoubted(log) || !namesHisPlane(log)) {
            EXPECT_FALSE(isDoubted(log) && (isEarly || served == client)) << log;
            note(QString::fromStdString(log).trimmed().section('\n', -2) + " 改填");
            typePlane();
            run("坐标计算");
        }
        for (int row = 0; row < points().rowCount(); ++row) {
            const auto truth = onPlane(Clients[client], 2 * row + 1);
            ASSERT_TRUE(points().hasText(row, 4, 3));
            expectNear("投影 X", number(points(), row, 4), truth.x, 0.01);
            expectNear("投影 Y", number(points(), row, 5), truth.y, 0.01);
        }
        served = client;
        expectNoMark();
    }

    /// What is said of it.
    std::string convertPoints()
    {
        plane = fitsPlane || oneIn(3);
        importWithKind("导入计算点", 2 + plane);
        page().tabs().setCurrentWidget(&page().conversionPage());
        takeLog();
        const bool isTold = !plane && panel().method() == T47CalculationMethod::FourParameter;
        run(isTold && oneIn(3) ? "坐标反算" : "坐标计算"); // by the kinds it's the same
        return takeLog();
    }

    /// With a set that has served; then he sees it, and goes on with the one at hand.
    void convertOthers()
    {
        const int present = std::exchange(client, int(pick(std::size(Clients))));
        if (hasParameters && served == present && client != present) {
            const std::string log = convertPoints();
            const auto isFarFrom = [this](int other) {
                return std::abs(Clients[client].latitude - Clients[other].latitude) > 0.25;
            };
            const bool isFar = isFarFrom(present) && std::ranges::all_of(strays, isFarFrom);
            EXPECT_TRUE(namesSetOf(present, log)) << log;
            EXPECT_TRUE(!isFar || isDoubted(log)) << log;
            strays.push_back(client); // its ground may be the set's from now on
        }
        client = present;
    }

    void convert()
    {
        if (!hasParameters)
            return;
        const std::string log = convertPoints();
        EXPECT_FALSE(isDoubted(log)) << log;
        EXPECT_TRUE(namesSetOf(client, log)) << log;
        for (int row = 0; row < points().rowCount(); ++row) {
            const auto truth = local(Clients[client], 2 * row + 1);
            ASSERT_TRUE(points().hasText(row, 4, 3)) << log;
            expectNear("X", number(points(), row, 4), truth.x, 0.05);
            expectNear("Y", number(points(), row, 5), truth.y, 0.05);
            expectNear("高程", number(points(), row, 6), truth.z, 0.05);
        }
        served = client;
        expectNoMark();
    }

    void convertBack()
    {
        if (!hasParameters)
            return;
        runWithFile("导入计算点", folder.path(file(Clients[client], 4)));
        chooseKinds("投影坐标", fitsPlane ? "投影坐标" : "大地坐标");
        page().tabs().setCurrentWidget(&page().conversionPage());
        takeLog();
        run(!fitsPlane && oneIn(2) ? "坐标计算" : "坐标反算"); // by the kinds it's the same
        const std::string log = takeLog();
        EXPECT_FALSE(isDoubted(log)) << log;
        EXPECT_TRUE(namesSetOf(client, log)) << log;
        const double metre = fitsPlane ? 1 : 1e-5;
        for (int row = 0; row < points().rowCount(); ++row) {
            const int i = 2 * row + 1;
            const auto truth =
                fitsPlane ? onPlane(Clients[client], i) : geodetic(Clients[client], i);
            ASSERT_TRUE(points().hasText(row, 4, 3)) << log;
            expectNear("反算 X", number(points(), row, 4), truth.x, 0.05 * metre);
            expectNear("反算 Y", number(points(), row, 5), truth.y, 0.05 * metre);
        }
        served = client;
        expectNoMark();
    }

    void check() override {}

    OwnConversion own;
    int client = 0;
    int served = -1; // whose plane the fields hold since his last result
    struct {
        int client = -1, served = -1;
        bool hasParameters = false, fitsPlane = false;
    } applied;
    std::vector<int> strays; // clients whose points another's set converted
    bool hasParameters = false;
    bool othersWait = false; // points that he only looked at
    bool plane = false;      // the client's coordinates, else latitudes
    bool fitsPlane = false;  // the parameters came from such, and need no meridian
};

TEST(ClientWalk, NewPointsComeOutInTheirClientsCoordinates)
{
    TakeWalks<ClientsDay>({.walks = 20, .steps = 15});
}

} // namespace
