#include "Walk.h"

#include "DialogDriver.h"
#include "LasReader.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "MarkedCells.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "coordinates/OwnConversion.h"
#include "files/SiblingPath.h"
#include "forms/KeptValue.h"
#include "forms/LogPane.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbMeshReader.h"
#include "osgb/OsgbToolDialog.h"
#include "pointcloud/LasConverterDialog.h"
#include "raster/DomToolDialog.h"
#include "raster/TestRaster.h"

#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTest>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

using Plane = OwnConversion::Plane;
using Kind = JqDomain::CoordinateKind;

/// A site with a T47 file of its own: from its plane by a shift and a turn to its coordinates.
struct Client {
    UCoordinatePoint site; // latitude, longitude, height
    Plane plane;
    double turn;
    double lift;
};
const Client Clients[] = {
    {{31.2, 117.3, 38}, {117, 0}, 2e-3, -9},
    {{30.5, 114.2, 510}, {114, 500}, 0, 13},
    {{30.1, 116.4, 25}, {116 + 20 / 60., 0}, -1e-3, 0},
    {{30.6, 114.6, 520}, {114, 500}, 1e-4, -3},
    // some 500 m from the first two
    {{31.2045, 117.3, 45}, {117, 300}, -1e-3, 4},
    {{30.5, 114.205, 515}, {114, 0}, 5e-4, 8},
};

enum Program { Pictures, Clouds, Models };

/// Where a mark lies, on which meridian's plane, and whether the data must say so.
struct Place {
    UCoordinatePoint mark;
    double meridian = 0;
    bool isDeclared = false;
};

/// A technician's week with the three converters. He works for several clients, whose data lie on
/// the site's plane or a neighbouring one, with or without a declared system. He fills in what a
/// job needs in any order, says where the data lie when the program can't know, and goes on with
/// the next client. Some of what he was given or has converted he packs or exports for the client.
/// A result must lie where PROJ and the T47 file's formulas put it, and declare that plane.
class ConverterWeek : public Walk {
public:
    explicit ConverterWeek(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(settings.path());
        for (std::size_t i = 0; i < std::size(Clients); ++i)
            folder.write(parameterFile(i), t47(Clients[i]));
        for (const Program program : {Pictures, Clouds, Models}) {
            open(program);
            const std::string name = std::array{"Drusket：", "Lumivex：", "Sarvelt："}[program];
            const auto add = [&](const char* text, int weight, auto work) {
                step(name + text, weight, [this, program, work] {
                    current = program;
                    work();
                });
            };
            add("下一个客户", 4, [this] { nextClient(false); });
            add("填好下一个客户的任务，重启后再转换", 1, [this] { nextClient(true); });
            add("同一客户的另一批数据", 2, [this] { nextData(); });
            add("重启", 1, [this] { open(current); });
            if (program != Clouds)
                add("交付原始数据", 1, [this] { handOver(); });
        }
    }
    ~ConverterWeek() override
    {
        for (auto& window : windows)
            window.reset();
        JqShared::SetProgramDirectory({});
    }

private:
    struct Job {
        int client = -1;
        Plane plane;
        bool declared = false;
        bool meridianTyped = false;
        QString folder;
        QStringList files;

        QString input() const { return folder + files[0]; }
        bool hasPhoto() const { return files.contains("photo.tif"); }
    };

    // What he gets

    static QString parameterFile(std::size_t client) { return QString("客户%1.t47").arg(client); }

    static QByteArray t47(const Client& client)
    {
        const auto set = parameters(client);
        const int minutes = int(std::lround(client.plane.meridian * 60));
        return QString("[T47]\nModel=4\nCentralMeridian=\"%1\"\nProjectionHeight=%2\nComputed=1\n"
                       "FormatVersion=3\n[parameters4]\nCX=%3\nCY=%4\nRa=%5\nKm=1\n"
                       "[parametersH]\nType=0\na=%6\n")
            .arg(QString::asprintf("%03d:%02d:00.00000E", minutes / 60, minutes % 60))
            .arg(client.plane.height)
            .arg(set.forward.CX, 0, 'g', 17)
            .arg(set.forward.CY, 0, 'g', 17)
            .arg(set.forward.Ra, 0, 'g', 17)
            .arg(set.forward.a, 0, 'g', 17)
            .toUtf8();
    }

    static JqDomain::T47ParameterSet parameters(const Client& client)
    {
        JqDomain::T47ParameterSet set;
        set.model = JqDomain::ConversionModel::FourParameter;
        set.forward = {};
        set.forward.CX = 5000 - 3.4e6;
        set.forward.CY = 8000 - 5e5;
        set.forward.Ra = client.turn;
        set.forward.Km = 1;
        set.forward.a = client.lift;
        return set;
    }

    void newData(int client)
    {
        const Plane& own = Clients[client].plane;
        const std::array planes{own, Plane{own.meridian},
                                Plane{own.meridian < 115.5 ? 117. : 114.}};
        Job& job = jobs[current];
        job = {.client = client, .plane = planes[pick(3)], .declared = oneIn(2)};
        job.declared &= job.plane.meridian == std::round(job.plane.meridian);
        const QStringList pictures[] = {{"dem.tif"}, {"photo.tif"}, {"photo.tif", "dem.tif"}};
        job.files = current == Pictures ? pictures[pick(3)]
                    : current == Clouds ? QStringList("cloud.las")
                                        : QStringList("model");
        job.folder = folder.path(QString("客户%1/%2/").arg(client).arg(++lastJob));
        QDir().mkpath(job.folder);
        note(QString("客户%1，数据在 %2°，投影面高 %3，%4")
                 .arg(client)
                 .arg(job.plane.meridian, 0, 'f', 2)
                 .arg(job.plane.height)
                 .arg(job.declared ? "有声明" : "无声明") +
             "，" + job.files.join("、"));
        write(job);
    }

    /// The south-west corner of the data.
    UCoordinatePoint cornerOf(const Job& job)
    {
        auto corner =
            converted.changed(Kind::Geodetic, Kind::Plane, job.plane, Clients[job.client].site);
        return {std::round(corner.x), std::round(corner.y), corner.z};
    }

    UCoordinatePoint markOf(const Job& job)
    {
        const auto corner = cornerOf(job);
        return {corner.x + 20, corner.y + 10, corner.z + 2};
    }

    static int epsgOf(const Job& job)
    {
        return job.declared ? 4534 + int(job.plane.meridian) / 3 - 25 : 0;
    }

    /// The mark stands 2 m above the ground, or is white on it.
    void writePicture(const Job& job, const QString& name)
    {
        const auto corner = cornerOf(job);
        const bool isPhoto = name == "photo.tif", hasPrj = job.declared && oneIn(2);
        const double pixel = isPhoto ? 1 / 27. : 0.5;
        TestRaster{.width = int(20 / pixel),
                   .height = int(30 / pixel),
                   .bands = isPhoto ? 3 : 1,
                   .type = isPhoto ? GDT_Byte : GDT_Float32,
                   .geoTransform{corner.y, pixel, 0, corner.x + 30, 0, -pixel},
                   .epsg = hasPrj ? 0 : epsgOf(job),
                   .value =
                       [&](int x, int y, int band) {
                           const bool isMark =
                               std::hypot(x + 0.5 - 10 / pixel, y + 0.5 - 10 / pixel) < 1.5 / pixel;
                           return isPhoto ? (isMark ? 250 - 60 * band : 50 + 30 * band)
                                          : corner.z + 2 * isMark;
                       }}
            .Write((job.folder + name).toStdString());
        if (!hasPrj)
            return;
        note(name + " 的坐标系在 .prj 中");
        const auto system = Las::SpatialReference::FromEpsg(epsgOf(job));
        WriteBytes(JqIO::SiblingPath(job.folder + name, ".prj"),
                   QByteArray::fromStdString(system.Wkt()));
    }

    void write(const Job& job)
    {
        const auto corner = cornerOf(job), mark = markOf(job);
        const std::string path = job.input().toStdString();
        if (current == Pictures) {
            for (const QString& name : job.files)
                writePicture(job, name);
        } else if (current == Clouds) {
            Las::Header header{.layout{.format{1}, .offset{corner.y, corner.x, 0}}};
            Las::PointBlock points(header.layout, 1);
            points.SetPosition(0, {mark.y, mark.x, mark.z});
            if (job.declared)
                Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(epsgOf(job)));
            Las::Writer writer(path, header);
            writer.Write(points);
            writer.Close();
        } else {
            MadeUpModel model{
                .origin{mark.y, mark.x, mark.z},
                .southWest{-10, -10},
                .blocksPerSide = 1,
                .fineCellsPerSide = 2,
                .height = [](double x, double y) { return std::hypot(x, y) < 1 ? 0 : -2; }};
            model.epsg = epsgOf(job);
            model.WriteTo(path);
            if (!job.declared)
                WriteBytes(job.input() + "/metadata.xml",
                           ReadBytes(job.input() + "/metadata.xml").replace("EPSG:0", ""));
        }
    }

    // How he fills in the window

    void open(Program program)
    {
        windows[program].reset();
        if (program == Pictures)
            windows[program] = std::make_unique<Drusket::DomToolDialog>();
        else if (program == Clouds)
            windows[program] = std::make_unique<Lumivex::LasConverterDialog>();
        else
            windows[program] = std::make_unique<Sarvelt::OsgbToolDialog>();
        jobs[program].meridianTyped = false;
    }
    QWidget& page() const
    {
        const auto* tabs = windows[current]->findChild<QTabWidget*>();
        return tabs ? *tabs->currentWidget() : *windows[current];
    }
    void turnTo(int page) const
    {
        if (auto* tabs = windows[current]->findChild<QTabWidget*>())
            tabs->setCurrentIndex(page);
    }
    QLineEdit& line(const char* label) const { return *editor<QLineEdit>(page(), label); }

    void enter(const char* label, const QString& path)
    {
        if (oneIn(2)) {
            answers.choose(path);
            return pressBeside(page(), label);
        }
        line(label).selectAll();
        line(label).insert(path);
        emit line(label).editingFinished();
    }

    RoVuzizUi::KeptValue& mark(const char* label) const
    {
        return *line(label).findChild<RoVuzizUi::KeptValue*>();
    }
    bool isTakenOver(const char* label) const { return !mark(label).isHidden(); }
    /// No mark tells of a neighbour's file, but its name does.
    bool showsHisFile() const
    {
        return line("T47参数文件：").text().endsWith(parameterFile(jobs[current].client));
    }

    void enterData()
    {
        const Job& job = jobs[current];
        if (current == Models)
            return enter("输入目录：", job.input());
        if (current == Pictures)
            button(page(), "DEM/DSM高程模型")->setChecked(job.files.contains("dem.tif"));
        const char* label = current == Clouds ? "输入LAS文件：" : "输入文件：";
        editor<QPlainTextEdit>(page(), label)
            ->setPlainText(job.folder + job.files.join('\n' + job.folder));
    }

    void enterParameters()
    {
        enter("T47参数文件：", folder.path(parameterFile(jobs[current].client)));
    }

    /// He fills in some of it, but never starts.
    void lookAtAnother()
    {
        note("只看一看");
        served[current] = {};
        newData(int(pick(std::size(Clients))));
        enterData();
        if (oneIn(2))
            enterParameters();
        if (oneIn(2))
            typeMeridian();
    }

    void nextClient(bool interrupted)
    {
        if (oneIn(4))
            lookAtAnother();
        newData(int(pick(std::size(Clients))));
        if (oneIn(3)) {
            note("没想到 T47 文件");
            enterData();
            expectNoNeedlessMark();
            if (!line("T47参数文件：").text().isEmpty() && !showsHisFile() && oneIn(3))
                startWithoutALook();
            if (!showsHisFile())
                enterParameters();
        } else if (oneIn(2)) {
            enterData();
            enterParameters();
        } else {
            enterParameters();
            enterData();
        }
        if (interrupted) { // the windows keep some of it
            open(current);
            enterData();
            if (!showsHisFile())
                enterParameters();
        }
        convert();
    }

    /// The log tells him afterwards.
    void startWithoutALook()
    {
        note("没看见就开始了");
        const QString results = folder.path(QString("作废%1").arg(++lastJob));
        QDir().mkpath(results);
        enter("输出目录：", results);
        if (!button(page(), "开始转换")->isEnabled())
            return;
        const QString used = QFileInfo(line("T47参数文件：").text()).fileName();
        const bool isMarked = isTakenOver("T47参数文件：");
        looks = false;
        run();
        looks = true;
        const QString said = page().findChild<RoVuzizUi::LogPane*>()->toPlainText();
        EXPECT_TRUE(said.section('\n', -3).contains('/' + used)) << said.toStdString();
        EXPECT_EQ(said.section('\n', -1).contains("沿用上次的T47参数文件"), isMarked)
            << said.toStdString();
    }

    void nextData()
    {
        if (jobs[current].client < 0)
            return;
        newData(jobs[current].client);
        enterData();
        expectNoNeedlessMark();
        if (line("T47参数文件：").text().isEmpty())
            enterParameters();
        convert();
    }

    /// The last results here were his, too, from the same plane.
    void expectNoNeedlessMark() const
    {
        const Job &job = jobs[current], &last = served[current];
        if (job.client != last.client || job.plane.meridian != last.plane.meridian)
            return;
        for (const char* label : {"T47参数文件：", "原始坐标中央子午线："})
            EXPECT_FALSE(isTakenOver(label)) << label;
    }

    void typeMeridian()
    {
        Job& job = jobs[current];
        const int minutes = int(std::lround(job.plane.meridian * 60));
        const auto text = QString::asprintf("%d:%02d", minutes / 60, minutes % 60);
        note("填写 " + text);
        line("原始坐标中央子午线：").selectAll();
        QTest::keyClicks(&line("原始坐标中央子午线："), text);
        job.meridianTyped = true;
    }

    /// He says where the data lie if that isn't the T47 file's meridian, if he had said so of this
    /// client's last data, or if a line asks him to; and the plane when it is asked for.
    void describeData()
    {
        const Job& job = jobs[current];
        const Plane& own = Clients[job.client].plane;
        if (job.plane.meridian != own.meridian || typedFor[current] == job.client ||
            isTakenOver("原始坐标中央子午线：") || showsText(page(), "填写原始坐标中央子午线")) {
            typeMeridian();
            typedFor[current] = job.client;
        }
        for (auto* box : page().findChildren<QComboBox*>())
            if (box->isVisibleTo(&page()) && box->findText("标准高斯投影（投影面高 0）") >= 0)
                box->setCurrentIndex(job.plane.height == own.height ? 1 : 0);
    }

    void convert()
    {
        const Job& job = jobs[current];
        const QString results = outputFolder(usedFor[current]);
        describeData();
        if (current == Pictures && job.files == QStringList("photo.tif"))
            selectEntry(page(), "输出格式：",
                        any(std::array<QString, 4>{"跟原文件一致", "TIFF (*.tif)", "PNG (*.png)",
                                                   "JPEG (*.jpg)"}));
        enter("输出目录：", results);
        auto& log = *page().findChild<RoVuzizUi::LogPane*>();
        log.clear();
        ASSERT_TRUE(button(page(), "开始转换")->isEnabled());
        run();
        const QString said = log.toPlainText();
        ASSERT_TRUE(said.contains("全部完成") || said.contains("完成转换")) << said.toStdString();
        EXPECT_FALSE(said.contains("沿用")) << said.toStdString();
        EXPECT_TRUE(said.contains('/' + parameterFile(job.client))) << said.toStdString();
        served[current] = job;
        checkResult(job, results);
    }

    /// A new one, or again the last one, whose results may be replaced.
    QString outputFolder(QString& last)
    {
        replaces = !last.isEmpty() && oneIn(3);
        if (replaces)
            note("再次输出到"), note(last);
        else
            last = folder.path(QString("成果%1").arg(++lastJob));
        QDir().mkpath(last);
        return last;
    }

    void run()
    {
        ASSERT_TRUE(button(page(), "开始转换")->isEnabled());
        press(page(), "开始转换");
        ASSERT_TRUE(waitUntil([&] { return !button(page(), "停止")->isEnabled(); }));
    }

    // What the client gets

    void handOver()
    {
        const Job& job = jobs[current];
        if (job.client >= 0)
            handOver(job.input(), {markOf(job), job.plane.meridian, job.declared});
    }

    void handOver(const QString& data, const Place& place)
    {
        if (current == Pictures && !jobs[current].hasPhoto())
            return;
        turnTo(1);
        current == Pictures ? pack(data, place) : exportModel(data, place);
        turnTo(0);
    }

    void pack(const QString& photo, const Place& place)
    {
        note("影像转 JDOM"), note(photo);
        enter("源 GeoTIFF：", photo);
        const QString package = JqIO::SiblingPath(photo, ".jdom");
        ASSERT_EQ(line("目标 JDOM：").text(), package);
        QFile::remove(package); // packed before
        run();
        const QString said = answers.lastBox().text;
        const MarkedCells source = CellsIn(photo);
        if (said.contains("暂不支持带旋转项") && source.turnInPixels() > 0.7)
            return;
        ASSERT_EQ(said, "JDOM 转换并校验完成。");

        JqRaster::JdomPackageFile file;
        file.OpenRead(package.toStdString());
        expectSystem(file.info().projectionWkt, place);
        expectMark(CellsOf(file, int(pick(3))), place);
    }

    void exportModel(const QString& model, const Place& place)
    {
        note("导出"), note(model);
        const QString results = outputFolder(usedForExports);
        enter("输入目录：", model);
        enter("输出目录：", results);
        run();
        ASSERT_TRUE(showsText(page(), "转换完成"));
        expectMark(pictureIn(results + "/dsm.tif", place), place);
        // The ground is red north of the mark and blue south of it, and ends 10 m east and west.
        const MarkedCells colours = pictureIn(results + "/dom.tif", place);
        for (const double east : {-11, -9, 9, 11})
            for (const double north : {-1, 1})
                expectNear("DOM 红色", colours.at(place.mark.x + north, place.mark.y + east),
                           std::abs(east) > 10 ? 0
                           : north > 0         ? 200
                                               : 20,
                           2);
        expectPoint(highestIn(results + "/output.las", place), place.mark);
    }

    // The checks

    bool agreesTo(const QString& question) override
    {
        if (!looks || (replaces && question.contains("是否覆盖")))
            return true;
        ADD_FAILURE() << "A needless question: " << question.toStdString();
        return true;
    }

    void check() override {}

    void checkResult(const Job& job, const QString& results)
    {
        const Client& client = Clients[job.client];
        const auto mark = converted.changed(Kind::Plane, Kind::Geodetic, job.plane, markOf(job));
        const Place truth{
            converted(parameters(client), client.plane, Kind::Geodetic, Kind::Plane, mark, false),
            client.plane.meridian, job.declared || job.plane.meridian != client.plane.meridian};
        QString result = results;
        if (current == Pictures) {
            QString format = editor<QComboBox>(page(), "输出格式：")->currentData().toString();
            format.replace("same", "tif");
            for (const QString& name : job.files)
                expectMark(pictureIn(JqIO::SiblingPath(results + '/' + name, '.' + format), truth),
                           truth);
            result = JqIO::SiblingPath(results + '/' + job.files[0], '.' + format);
        } else {
            expectPoint(current == Clouds ? highestIn(results + "/cloud_T.las", truth)
                                          : vertexIn(results, truth),
                        truth.mark);
        }
        if (current != Clouds && oneIn(2))
            handOver(result, truth);
    }

    /// With the plane that it declares, and the file beside it.
    MarkedCells pictureIn(const QString& path, const Place& place)
    {
        const MarkedCells cells = CellsIn(path);
        expectSystem(cells.systemBeside, place);
        if (path.endsWith(".tif"))
            expectSystem(cells.system, place);
        return cells;
    }

    /// The plane's name and meridian, wherever the program knows them.
    void expectSystem(const std::string& declared, const Place& place)
    {
        OGRSpatialReference system;
        if (declared.empty() && !place.isDeclared)
            return;
        ASSERT_EQ(system.SetFromUserInput(declared.c_str()), OGRERR_NONE) << declared;
        const QString name = system.GetName();
        EXPECT_TRUE(name.startsWith("CGCS2000 / ")) << declared;
        expectNear("名称中的子午线", name.section("CM ", 1).chopped(1).toDouble(), place.meridian,
                   1e-6);
        expectNear("中央子午线", system.GetNormProjParm(SRS_PP_CENTRAL_MERIDIAN), place.meridian,
                   1e-6);
    }

    void expectMark(const MarkedCells& cells, const Place& place)
    {
        const double tolerance = 0.7 * std::abs(cells.grid[5]);
        const auto found = cells.mark();
        expectNear("标志 X", found.x, place.mark.x, tolerance);
        expectNear("标志 Y", found.y, place.mark.y, tolerance);
        expectNear("标志的值", std::ranges::max(cells.values), cells.isPicture ? 250 : place.mark.z,
                   cells.isPicture ? 5 : 0.05);
    }

    void expectPoint(const UCoordinatePoint& found, const UCoordinatePoint& truth)
    {
        expectNear("X", found.x, truth.x, 0.005);
        expectNear("Y", found.y, truth.y, 0.005);
        expectNear("高程", found.z, truth.z, 0.005);
    }

    UCoordinatePoint highestIn(const QString& cloud, const Place& place)
    {
        Las::Reader reader(cloud.toStdString());
        expectSystem(Las::ReadSpatialReference(reader.GetHeader()).Wkt(), place);
        Las::PointBlock points;
        reader.Read(points);
        UCoordinatePoint highest{0, 0, -1e9};
        for (std::size_t i = 0; i < points.Size(); ++i)
            if (const auto [east, north, height] = points.Position(i); height > highest.z)
                highest = {north, east, height};
        return highest;
    }

    /// The model's vertex next to the place.
    UCoordinatePoint vertexIn(const QString& results, const Place& place)
    {
        const auto model = DeVozIO::ScanOsgbDataset(results);
        expectSystem(model.srs, place);
        const auto tile = DeVozIO::ReadOsgbTile(
            (results + "/Data/Tile_0_0/Tile_0_0_L1.osgb").toStdString(), model.origin);
        UCoordinatePoint nearest{1e9, 1e9, 1e9};
        const auto distance = [&](const UCoordinatePoint& point) {
            return std::hypot(point.x - place.mark.x, point.y - place.mark.y);
        };
        for (const auto& triangle : tile.mesh.triangles)
            for (const auto& corner : triangle.corners)
                if (const UCoordinatePoint point{corner.y, corner.x, corner.z};
                    distance(point) < distance(nearest))
                    nearest = point;
        return nearest;
    }

    TempFolder folder, settings;
    ModalAnswers answers;
    std::unique_ptr<QWidget> windows[3];
    Program current = Pictures;
    Job jobs[3];
    Job served[3];                  // the last ones that were converted
    int typedFor[3] = {-1, -1, -1}; // the client for whom he last typed a meridian
    int lastJob = 0;
    QString usedFor[3], usedForExports;
    bool replaces = false;
    bool looks = true;
    OwnConversion converted;
};

TEST(ConverterWalk, EachClientsDataLieInTheirPlace)
{
    TakeWalks<ConverterWeek>({.walks = 3, .steps = 12, .firstDay = 2});
}

} // namespace
