#include "Walk.h"

#include "DialogDriver.h"
#include "GdalDataset.h"
#include "LasReader.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "coordinates/OwnConversion.h"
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
};

enum Program { Pictures, Clouds, Models };

/// A technician's week with the three converters. He works for several clients, whose data lie on
/// the site's plane or a neighbouring one, with or without a declared system. He fills in what a
/// job needs in any order, says where the data lie when the program can't know, and goes on with
/// the next client. A result must lie where PROJ and the T47 file's formulas put it.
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
        QString input;
    };

    // What he gets

    static QString parameterFile(std::size_t client)
    {
        return QString("客户%1/site.t47").arg(client);
    }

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
        const char* names[] = {"dem.tif", "cloud.las", "model"};
        job.input =
            folder.path(QString("客户%1/%2/%3").arg(client).arg(++lastJob).arg(names[current]));
        QDir().mkpath(QFileInfo(job.input).path());
        note(QString("客户%1，数据在 %2°，投影面高 %3，%4")
                 .arg(client)
                 .arg(job.plane.meridian, 0, 'f', 2)
                 .arg(job.plane.height)
                 .arg(job.declared ? "有声明" : "无声明"));
        write(job);
    }

    /// The south-west corner of the data.
    UCoordinatePoint cornerOf(const Job& job)
    {
        auto corner =
            converted.changed(Kind::Geodetic, Kind::Plane, job.plane, Clients[job.client].site);
        return {std::round(corner.x), std::round(corner.y), corner.z};
    }

    static int epsgOf(const Job& job)
    {
        return job.declared ? 4534 + int(job.plane.meridian) / 3 - 25 : 0;
    }

    /// A mark 20 m north and 10 m east of the corner, 2 m above it.
    void write(const Job& job)
    {
        const auto corner = cornerOf(job);
        const std::string path = job.input.toStdString();
        if (current == Pictures) {
            TestRaster{.width = 40,
                       .height = 60,
                       .bands = 1,
                       .type = GDT_Float32,
                       .geoTransform{corner.y, 0.5, 0, corner.x + 30, 0, -0.5},
                       .epsg = epsgOf(job),
                       .value =
                           [&](int x, int y, int) {
                               return corner.z + (std::hypot(x - 19.5, y - 19.5) < 3 ? 2 : 0);
                           }}
                .Write(path);
        } else if (current == Clouds) {
            Las::Header header{.layout{.format{1}, .offset{corner.y, corner.x, 0}}};
            Las::PointBlock points(header.layout, 1);
            points.SetPosition(0, {corner.y + 10, corner.x + 20, corner.z + 2});
            if (job.declared)
                Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(epsgOf(job)));
            Las::Writer writer(path, header);
            writer.Write(points);
            writer.Close();
        } else {
            MadeUpModel model{.origin{corner.y + 10, corner.x + 20, corner.z + 2},
                              .blocksPerSide = 1,
                              .fineCellsPerSide = 2};
            model.epsg = epsgOf(job);
            model.WriteTo(path);
            if (!job.declared)
                WriteBytes(job.input + "/metadata.xml",
                           ReadBytes(job.input + "/metadata.xml").replace("EPSG:0", ""));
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
        return tabs ? *tabs->widget(0) : *windows[current];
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

    void enterData()
    {
        const QString& input = jobs[current].input;
        if (current == Models)
            return enter("输入目录：", input);
        if (current == Pictures)
            button(page(), "DEM/DSM高程模型")->setChecked(true);
        const char* label = current == Clouds ? "输入LAS文件：" : "输入文件：";
        editor<QPlainTextEdit>(page(), label)->setPlainText(input);
    }

    void enterParameters()
    {
        enter("T47参数文件：", folder.path(parameterFile(jobs[current].client)));
    }

    void nextClient(bool interrupted)
    {
        newData(int(pick(std::size(Clients))));
        if (oneIn(2)) {
            enterData();
            enterParameters();
        } else {
            enterParameters();
            enterData();
        }
        if (interrupted) { // the windows keep some of it
            open(current);
            enterData();
            if (line("T47参数文件：").text().isEmpty())
                enterParameters();
        }
        convert();
    }

    void nextData()
    {
        if (jobs[current].client < 0)
            return;
        newData(jobs[current].client);
        enterData();
        if (line("T47参数文件：").text().isEmpty())
            enterParameters();
        convert();
    }

    void typeMeridian()
    {
        Job& job = jobs[current];
        const int minutes = int(std::lround(job.plane.meridian * 60));
        const auto text = QString::asprintf("%03d:%02d:00.00000E", minutes / 60, minutes % 60);
        if (line("原始坐标中央子午线：").text() != text) {
            note("填写 " + text);
            line("原始坐标中央子午线：").setText(text);
        }
        job.meridianTyped = true;
    }

    /// He says where the data lie if that isn't the T47 file's meridian, if he had said so of this
    /// client's last data, or if a line asks him to; and the plane when it is asked for.
    void describeData()
    {
        const Job& job = jobs[current];
        const Plane& own = Clients[job.client].plane;
        if (job.plane.meridian != own.meridian || typedFor[current] == job.client ||
            showsText(page(), "核对原始坐标中央子午线") ||
            showsText(page(), "填写原始坐标中央子午线")) {
            typeMeridian();
            typedFor[current] = job.client;
        }
        for (auto* box : page().findChildren<QComboBox*>())
            if (box->isVisibleTo(&page()) && box->findText("普通高斯平面（投影面高 0）") >= 0)
                box->setCurrentIndex(job.plane.height == own.height ? 1 : 0);
    }

    void convert()
    {
        const Job& job = jobs[current];
        const QString results = folder.path(QString("成果%1").arg(lastJob));
        QDir().mkpath(results);
        describeData();
        enter("输出目录：", results);
        auto& log = *page().findChild<RoVuzizUi::LogPane*>();
        log.clear();
        ASSERT_TRUE(button(page(), "开始转换")->isEnabled());
        press(page(), "开始转换");
        ASSERT_TRUE(waitUntil([&] { return !button(page(), "停止")->isEnabled(); }));
        const QString said = log.toPlainText();
        ASSERT_TRUE(said.contains("全部完成") || said.contains("完成转换")) << said.toStdString();
        checkResult(job, results);
    }

    // The checks

    bool agreesTo(const QString& question) override
    {
        ADD_FAILURE() << "A needless question: " << question.toStdString();
        return true;
    }

    void check() override {}

    void checkResult(const Job& job, const QString& results)
    {
        const Client& client = Clients[job.client];
        const auto corner = cornerOf(job);
        const auto mark = converted.changed(Kind::Plane, Kind::Geodetic, job.plane,
                                            {corner.x + 20, corner.y + 10, corner.z + 2});
        const auto truth =
            converted(parameters(client), client.plane, Kind::Geodetic, Kind::Plane, mark, false);
        const bool isPicture = current == Pictures;
        const auto found = isPicture           ? markIn(results + "/dem.tif")
                           : current == Clouds ? pointIn(results + "/cloud_T.las")
                                               : vertexIn(results, truth);
        const double tolerance = isPicture ? 0.3 : 0.005;
        expectNear("X", found.x, truth.x, tolerance);
        expectNear("Y", found.y, truth.y, tolerance);
        expectNear("高程", found.z, truth.z, isPicture ? 0.03 : 0.005);
    }

    static UCoordinatePoint markIn(const QString& path)
    {
        const auto raster = JqGdal::OpenRaster(path.toStdString());
        Require(raster, "no raster");
        std::array<double, 6> grid{};
        raster->GetGeoTransform(grid.data());
        const int width = raster->GetRasterXSize(), height = raster->GetRasterYSize();
        std::vector<double> cells(std::size_t(width) * height);
        Require(raster->GetRasterBand(1)->RasterIO(GF_Read, 0, 0, width, height, cells.data(),
                                                   width, height, GDT_Float64, 0, 0) == CE_None,
                "unreadable raster");
        const double highest = std::ranges::max(cells);
        double column = 0, row = 0, count = 0;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            if (cells[i] > highest - 1) {
                column += double(i % width) + 0.5;
                row += double(i / width) + 0.5;
                ++count;
            }
        }
        column /= count;
        row /= count;
        return {grid[3] + column * grid[4] + row * grid[5],
                grid[0] + column * grid[1] + row * grid[2], highest};
    }

    static UCoordinatePoint pointIn(const QString& path)
    {
        Las::Reader reader(path.toStdString());
        Las::PointBlock points;
        reader.Read(points);
        const auto [east, north, height] = points.Position(0);
        return {north, east, height};
    }

    /// The model's vertex next to the place.
    static UCoordinatePoint vertexIn(const QString& folder, const UCoordinatePoint& place)
    {
        const auto model = DeVozIO::ScanOsgbDataset(folder);
        const auto tile = DeVozIO::ReadOsgbTile(
            (folder + "/Data/Tile_0_0/Tile_0_0_L1.osgb").toStdString(), model.origin);
        UCoordinatePoint nearest{1e9, 1e9, 1e9};
        const auto distance = [&](const UCoordinatePoint& point) {
            return std::hypot(point.x - place.x, point.y - place.y);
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
    int typedFor[3] = {-1, -1, -1}; // the client for whom he last typed a meridian
    int lastJob = 0;
    OwnConversion converted;
};

TEST(ConverterWalk, EachClientsDataLieInTheirPlace)
{
    TakeWalks<ConverterWeek>({.walks = 6, .steps = 12});
}

} // namespace
