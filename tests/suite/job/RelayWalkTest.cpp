#include "DialogDriver.h"
#include "Errors.h"
#include "Marks.h"
#include "ModalAnswers.h"
#include "Steps.h"
#include "TestFiles.h"
#include "Walk.h"
#include "app/ProgramFolders.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/MainWindow.h"
#include "coordinates/T47ParameterDialog.h"
#include "exchange/BatchAngleFormatDialog.h"
#include "files/TextFile.h"
#include "gnss/LocalFrame.h"
#include "gnss/VisitedSites.h"
#include "hub/HubWindow.h"
#include "rinex/RinexModifyDialog.h"
#include "settings/GnssCoordinateSettingsDialog.h"
#include "tables/LocalTableFileRepository.h"
#include "window/GnssStateController.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTabWidget>
#include <gtest/gtest.h>

using namespace JqTest;
using JqShared::Require;

namespace {

struct Mark {
    const char* name;
    Geodetic place;
};
// Some names look like numbers.
const Mark Marks[] = {{"北山", {30.500, 114.300, 32.418}},
                      {"007", {30.526, 114.309, 47.905}},
                      {"K1+200", {30.521, 114.343, 28.662}},
                      {"3E2", {30.493, 114.338, 61.237}},
                      {"GP-01", {30.509, 114.321, 39.750}}};

constexpr double MetresPerDegree = 111320;

/// The same marks go from program to program. Parameters fitted in one serve the others, and the
/// table that one has saved is the next one's input. Names, coordinates and heights must arrive as
/// they left, however the files are written.
class RelayDay : public Walk {
public:
    explicit RelayDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(settings.path());
        writeMarks();
        fitInBastolin();
        step("重新测得各点", [this] { writeMarks(); });
        step("Bastolin：求参数，导出 T47", [this] { fitInBastolin(); });
        step("Pelorin：求参数，另存为", [this] { fitInPelorin(); });
        step("Pelorin：坐标转换", 6, [this] { convert(pelorin(), pelorinHas); });
        step("Terrolan：坐标转换", 6, [this] { convert(terrolan(), terrolanHas); });
        step("工具箱：批量经纬度格式转换", 4, [this] { changeAngles(); });
        step("工具箱：控制点 KML", 2, [this] { exportKml(); });
        step("工具箱：标准2000和施工展点", 2, [this] { exportStakeout(); });
        step("工具箱：华测点对", 2, [this] { exportPairs(); });
        step("Quillet：把坐标写进基站文件", 2, [this] { writeIntoHeader(); });
        step("Drusket：转换影像和地表", [this] { convertRasters(); });
        step("Lumivex：转换点云", [this] { convertCloud(); });
        step("Sarvelt：转换模型", [this] { convertModel(); });
        step("关闭窗口", [this] {
            pelorinWindow.reset();
            terrolanWindow.reset();
        });
    }
    ~RelayDay() override { JqShared::SetProgramDirectory({}); }

private:
    /// The columns after the name.
    enum Form { Latitudes, Local, Both };

    // The table on its way

    QString newFile(std::initializer_list<const char*> suffixes)
    {
        return folder.path(
            QString("第%1步.%2").arg(++files).arg(std::data(suffixes)[pick(suffixes.size())]));
    }

    void writeMarks()
    {
        QString text = "点名,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H\n";
        for (const auto& [name, place] : Marks) {
            const Place local = InLocalFrame(place);
            text += QString::asprintf("%s,%.10f,%.10f,%.4f,%.4f,%.4f,%.4f\n", name, place.latitude,
                                      place.longitude, place.height, local.north, local.east,
                                      local.height);
        }
        table = newFile({"csv"});
        WriteBytes(table, text.toUtf8());
        form = Both;
    }

    /// 30:30:15.5, 30°30′15.5″ and 30.504306.
    static double degreesIn(const std::string& cell)
    {
        double degrees = 0, unit = 1;
        static const QRegularExpression Separator("[^0-9.]+");
        for (const QString& field :
             QString::fromStdString(cell).split(Separator, Qt::SkipEmptyParts)) {
            degrees += field.toDouble() / unit;
            unit *= 60;
        }
        return degrees;
    }

    void expectLatitudes(const std::string& name, const Geodetic& truth, double latitude,
                         double longitude)
    {
        expectNear(name + " 纬度", (latitude - truth.latitude) * MetresPerDegree, 0, 0.003);
        expectNear(name + " 经度", (longitude - truth.longitude) * MetresPerDegree, 0, 0.003);
    }
    void expectLocal(const std::string& name, const Place& truth, const Place& shown)
    {
        expectNear(name + " X", shown.north, truth.north, 0.003);
        expectNear(name + " Y", shown.east, truth.east, 0.003);
        expectNear(name + " 高程", shown.height, truth.height, 0.003);
    }

    void check() override
    {
        const auto file = JqIO::LocalTableFileRepository::Read(table.toStdString());
        ASSERT_TRUE(file.success) << file.message;
        ASSERT_EQ(file.cells.size(), std::size(Marks) + 1);
        for (std::size_t i = 0; i < std::size(Marks); ++i) {
            const auto& cells = file.cells[i + 1];
            const auto& [name, place] = Marks[i];
            ASSERT_EQ(cells.size(), form == Both ? 7 : 4);
            EXPECT_EQ(cells[0], name);
            if (form != Local) {
                expectLatitudes(name, place, degreesIn(cells[1]), degreesIn(cells[2]));
                expectNear(std::string(name) + " 大地高", std::stod(cells[3]), place.height, 0.003);
            }
            if (form != Latitudes) {
                const std::size_t first = form == Both ? 4 : 1;
                expectLocal(name, InLocalFrame(place),
                            {std::stod(cells[first]), std::stod(cells[first + 1]),
                             std::stod(cells[first + 2])});
            }
        }
    }

    // Parameters

    void fitInBastolin()
    {
        if (form != Both)
            return;
        QWidget parent;
        DuVazuVa::GnssStateController state{&parent};
        auto& project = state.controller();
        Require(project.CreateProject(folder.utf8Path("网.vezevo")).empty(), "no project");
        ASSERT_EQ(project.ImportNetworkFile(table.toStdString(), true), "");
        ASSERT_EQ(project.Project().controls.size(), std::size(Marks));
        for (std::size_t i = 0; i < std::size(Marks); ++i) {
            const auto& control = project.Project().controls[i];
            EXPECT_EQ(control.id, Marks[i].name);
            const auto place = JqAlgorithm::Gnss::ToGeodetic(control.coordinate, {});
            expectLatitudes(control.id, Marks[i].place, place[0], place[1]);
            expectLocal(control.id, InLocalFrame(Marks[i].place),
                        {control.target[0], control.target[1], control.target[2]});
        }

        DuVazuVa::GnssCoordinateSettingsDialog dialog(state, nullptr);
        const auto pressNamed = [&](const char* name) {
            dialog.findChild<QAbstractButton*>(name)->click();
        };
        dialog.findChild<QLineEdit*>("projectionCentralMeridian")->setText("114°00′00.00000″");
        answers.answer(QMessageBox::Yes); // an import leaves the heights unticked
        pressNamed("coordinatePairsFromProject");
        pressNamed("coordinatePairsCalculate");
        pressNamed("coordinatePairsApply");
        t47 = newFile({"t47"});
        answers.choose(t47);
        pressNamed("coordinateSaveT47");
        ASSERT_TRUE(QFile::exists(t47));
    }

    void fitInPelorin()
    {
        if (form != Both)
            return;
        QWidget& window = pelorin();
        press(groupBox(window, "源坐标类型"), "大地坐标");
        press(groupBox(window, "目标坐标类型"), "投影坐标");
        run(window, "导入控制点对", table);
        selectEntry(window, "转换模型:", "四参");
        selectEntry(window, "高程拟合:", "平面拟合");
        trigger(window, "参数计算");
        t47 = newFile({"T47"});
        run(window, "参数另存为", t47);
        pelorinHas = t47;
        ASSERT_TRUE(QFile::exists(t47));
    }

    // Pelorin's page, which Terrolan has too

    QWidget& pelorin()
    {
        if (!pelorinWindow) {
            pelorinWindow = std::make_unique<Pelorin::MainWindow>();
            pelorinHas.clear();
        }
        return *pelorinWindow;
    }
    QWidget& terrolan()
    {
        if (!terrolanWindow) {
            terrolanWindow = std::make_unique<Terrolan::T47ParameterDialog>();
            terrolanHas.clear();
        }
        return *terrolanWindow;
    }

    void run(const QWidget& window, const QString& command, const QString& path)
    {
        answers.choose(path);
        trigger(window, command);
    }

    void convert(QWidget& window, QString& loaded)
    {
        if (loaded != t47)
            run(window, "导入参数", t47);
        loaded = t47;
        const bool forward = form == Latitudes || (form == Both && oneIn(2));
        press(groupBox(window, "源坐标类型"), forward ? "大地坐标" : "投影坐标");
        press(groupBox(window, "目标坐标类型"), forward ? "投影坐标" : "大地坐标");
        run(window, "导入计算点", table);
        auto& page = *window.findChild<RoVuzizUi::CoordinatePage*>();
        page.tabs().setCurrentWidget(&page.conversionPage());
        selectEntry(window, "导出经纬度格式", any(QStringList{"度.度", "度:分:秒", "度°分′秒″"}));
        trigger(window, forward ? "坐标计算" : "坐标反算");
        const bool both = forward && oneIn(2);
        press(window, both ? "末尾增加位置" : "替换源数据位置");
        table = newFile({"csv", "xlsx", "txt"});
        note(table);
        run(window, "保存计算点", table);
        form = both ? Both : forward ? Local : Latitudes;
    }

    // The hub

    void changeAngles()
    {
        if (form == Local)
            return;
        Jq::BatchAngleFormatDialog dialog;
        answers.choose(table);
        press(dialog, "导入数据...");
        selectEntry(dialog, "输出格式:", any(QStringList{"度.度", "度:分:秒", "度°分′秒″"}));
        table = newFile({"csv", "xlsx", "txt"});
        note(table);
        answers.choose(table);
        press(dialog, "导出结果...");
        form = Latitudes;
    }

    QByteArray exported(const char* command, const char* suffix)
    {
        const Jq::HubWindow hub;
        const QString path = newFile({suffix});
        answers.choose(table).choose(path);
        trigger(hub, command);
        return ReadBytes(path);
    }

    void exportKml()
    {
        if (form == Local)
            return;
        const QStringList marks =
            QString(exported("control_point_kml", "kml")).split("<Placemark>");
        for (const auto& [name, place] : Marks) {
            const auto label = marks.filter(QString("<name>%1</name>").arg(name));
            ASSERT_EQ(label.size(), 1) << name;
            static const QRegularExpression Coordinates("<coordinates>([0-9.]+),([0-9.]+)");
            const auto found = Coordinates.match(label[0]);
            expectLatitudes(name, place, found.captured(2).toDouble(),
                            found.captured(1).toDouble());
        }
    }

    void exportStakeout()
    {
        if (form != Both)
            return;
        const QString text = exported("control_point_stakeout_export", "dat");
        for (const auto& [name, place] : Marks) {
            const auto cells = text.section(QString("U0,%1,").arg(name), 1).split(',');
            ASSERT_GT(cells.size(), 2) << name;
            expectLocal(name, InLocalFrame(place),
                        {cells[1].toDouble(), cells[0].toDouble(),
                         cells[2].section('\r', 0, 0).toDouble()});
        }
    }

    /// For CGO, or as control points of the RTK's controller.
    void exportPairs()
    {
        if (form != Both)
            return;
        const bool cgo = oneIn(2);
        const QString text = cgo ? QString(exported("huace_cgo_point_pair", "xml"))
                                 : JqIO::DecodeGbk(exported("huace_rtk_control_point_pair", "loc"));
        const auto values = [&](const QString& cgoName, const QString& rtkName) {
            QStringList found = text.split(cgo ? cgoName + "=\"" : rtkName + "\" value=\"").mid(1);
            for (QString& value : found)
                value = value.section('"', 0, 0);
            EXPECT_EQ(found.size(), std::ssize(Marks)) << rtkName.toStdString();
            found.resize(std::size(Marks));
            return found;
        };
        const auto names = values("info name", "Description");
        const auto latitudes = values("gpsB", "Lat"), longitudes = values("gpsL", "Lon");
        const auto ellipsoidal = values("gpsH", "Ellipsoid_Elv");
        const auto norths = values("projectX", "Local_Y"), easts = values("projectY", "Local_X");
        const auto heights = values("projectH", "Local_Z");
        const auto degrees = [&](const QString& value) {
            const QString digits = value.section('.', 1); // CGO's 30.3015 is 30°30′15″
            return !cgo ? value.toDouble()
                        : value.section('.', 0, 0).toDouble() + digits.left(2).toDouble() / 60 +
                              digits.mid(2).insert(2, '.').toDouble() / 3600;
        };
        for (int i = 0; const auto& [name, place] : Marks) {
            EXPECT_EQ(names[i].toStdString(), name);
            expectLatitudes(name, place, degrees(latitudes[i]), degrees(longitudes[i]));
            expectNear(std::string(name) + " 大地高", ellipsoidal[i].toDouble(), place.height,
                       0.003);
            expectLocal(name, InLocalFrame(place),
                        {norths[i].toDouble(), easts[i].toDouble(), heights[i].toDouble()});
            ++i;
        }
    }

    // A base station's file

    void writeIntoHeader()
    {
        if (form == Local)
            return;
        using VisitedSites::HeaderLine;
        const auto& [name, place] = Marks[pick(std::size(Marks))];
        note(name);
        const TempFolder base;
        base.write(
            "base.24o",
            HeaderLine("     3.04           OBSERVATION DATA    G", "RINEX VERSION / TYPE") +
                HeaderLine(name, "MARKER NAME") +
                HeaderLine("        0.0000        0.0000        0.0000", "APPROX POSITION XYZ") +
                HeaderLine(QString(), "END OF HEADER"));
        Quillet::RinexModifyDialog window;
        answers.choose(table).choose(base.path());
        press(window, "打开控制点文件");
        press(window, "导入文件夹");
        const auto boxes = answers.boxes().size();
        press(window, "修改观测基站坐标");
        ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() > boxes; }));
        const auto cells = base.read("modifyRinex/base.24o").split('\n')[2].simplified().split(' ');
        ASSERT_GT(cells.size(), 3);
        const auto written = JqAlgorithm::Gnss::ToGeodetic(
            {cells[0].toDouble(), cells[1].toDouble(), cells[2].toDouble()}, {});
        expectLatitudes(name, place, written[0], written[1]);
        expectNear(std::string(name) + " 大地高", written[2], place.height, 0.003);
    }

    // A drone's products of a site

    void convertRasters()
    {
        convertOnSite([this](const DroneSite& site, const Conversion& conversion) {
            site.writePhoto(folder.path("正射.tif"));
            site.writeSurface(folder.path("地表.tif"));
            ConvertInDrusket(folder.path("正射.tif"), RasterKind::Photo, conversion);
            ConvertInDrusket(folder.path("地表.tif"), RasterKind::Surface, conversion);
            return MarkInRasters(conversion.outputFolder + "/正射.tif",
                                 conversion.outputFolder + "/地表.tif");
        });
    }
    void convertCloud()
    {
        convertOnSite([this](const DroneSite& site, const Conversion& conversion) {
            site.writeCloud(folder.path("点云.laz"));
            ConvertInLumivex(folder.path("点云.laz"), conversion);
            return MarkInCloud(conversion.outputFolder + "/点云_T.las");
        });
    }
    void convertModel()
    {
        convertOnSite([this](const DroneSite& site, const Conversion& conversion) {
            site.writeModel(folder.path("模型"));
            ConvertInSarvelt(folder.path("模型"), conversion);
            if (oneIn(2))
                return MarkInModel(conversion.outputFolder);
            note("导出点云");
            const TempFolder cloud;
            ExportCloudInSarvelt(conversion.outputFolder, cloud.path());
            return MarkInCloud(cloud.path("output.las"));
        });
    }

    /// `convert` returns the place of the site's mark. Its step answers by itself.
    void convertOnSite(const std::function<Place(const DroneSite&, const Conversion&)>& convert)
    {
        const DroneSite site(oneIn(2) ? 114 : 117);
        note(site.meridianText());
        const TempFolder results;
        qApp->removeEventFilter(&answers);
        const Place mark = convert(site, {t47, site.meridianText(), results.path(), {}});
        qApp->installEventFilter(&answers);
        expectLocal("标志点", site.inLocalFrame(DroneSite::Mark), mark);
    }

    TempFolder folder, settings;
    ModalAnswers answers;
    std::unique_ptr<Pelorin::MainWindow> pelorinWindow;
    std::unique_ptr<Terrolan::T47ParameterDialog> terrolanWindow;
    QString t47, pelorinHas, terrolanHas; // the files of parameters
    QString table;
    Form form = Both;
    int files = 0;
};

TEST(RelayWalk, MarksArriveAsTheyLeft)
{
    TakeWalks<RelayDay>({.walks = 5, .steps = 12});
}

} // namespace
