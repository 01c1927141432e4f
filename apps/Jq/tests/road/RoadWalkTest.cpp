#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "coordinates/GaussKrugerProjector.h"
#include "road/JdToRtkDialog.h"
#include "road/RoadKmlDialog.h"
#include "road/SimulatedRoad.h"
#include "road/StationCalcDialog.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTableView>
#include <gtest/gtest.h>

#include <numbers>

using namespace JqTest;

namespace {

/// Roads are designed, corrected and chosen, and their stations, controller's book and KML made in
/// dialogs that stay open. What these show must be where the road is, for the choices beside it.
class RoadDay : public Walk {
public:
    explicit RoadDay(unsigned day) : Walk(&answers), nextRoad(day * 100)
    {
        JqShared::SetProgramDirectory(folder.path("Jq"));
        folder.write("site.T47", "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian="
                                 "\"114:00:00.00000E\"\n[parameters4]\nCX=-3360000\nCY=-500000\n"
                                 "Km=1\n");
        design();
        addSteps();
    }
    ~RoadDay() override { JqShared::SetProgramDirectory({}); }

private:
    void addSteps()
    {
        step("设计一条新路线", 2, [this] { design(); });
        step("修改路线设计", 2, [this] { write(any(roads.keys())); });
        for (QDialog* dialog : dialogs) {
            chooseRoad(*dialog);
            const std::string title = dialog->windowTitle().toStdString() + "：";
            step(title + "选择路线", 3, [this, dialog] { chooseRoad(*dialog); });
            step(title + "计算", 6, [this, dialog] { run(*dialog); });
            step(title + "改一个选项", 2, [this, dialog] {
                auto* box = any(dialog->findChildren<QCheckBox*>());
                note(box->text());
                box->click();
            });
            step(title + "填一个数", 2, [this, dialog] {
                auto* field = any(dialog->findChildren<QDoubleSpinBox*>());
                if (field->isEnabled())
                    field->setValue(any(std::array{20., 25., 7.5, 100., 300., 650.}));
            });
        }
        answers.choose(folder.path("site.T47"));
        pressBeside(kml, "坐标参数文件:");
    }

    void chooseRoad(QDialog& dialog)
    {
        answers.choose(folder.path(any(roads.keys()) + ".prj"));
        pressBeside(dialog, &dialog == &book ? "项目文件:" : "纬地项目文件:");
    }

    void design()
    {
        const QString name = "路" + QString::number(roads.size() + 1);
        note(name);
        write(name);
    }
    void write(const QString& name)
    {
        roads.insert(name, std::make_shared<SimulatedRoad>(nextRoad++));
        RoadFiles(*roads[name], folder, name);
    }

    void run(QDialog& dialog)
    {
        press(dialog, &dialog == &stations ? "逐桩计算"
                      : &dialog == &book   ? "生成RTK手簿"
                                           : "生成KML");
        const QString path = dialog.findChild<QLineEdit*>()->text();
        made[&dialog] = roads.value(QFileInfo(path).completeBaseName());
        const bool isWhole = &dialog == &book  ? button(book, "全路线")->isChecked()
                             : &dialog == &kml ? !button(kml, "限定起止桩号")->isChecked()
                                               : true;
        const auto* text = dialog.findChild<QPlainTextEdit*>();
        const auto* table = dialog.findChild<QTableView*>();
        EXPECT_TRUE(!isWhole ||
                    (text ? !text->toPlainText().isEmpty() : table->model()->rowCount() > 0));
    }

    // The checks

    void expectAt(const QString& what, const Pose& shown, const std::optional<Pose>& truth)
    {
        ASSERT_TRUE(truth) << what.toStdString() << " is off the road";
        expectNear(what.toStdString(),
                   std::hypot(shown.north - truth->north, shown.east - truth->east), 0, 0.005);
    }

    void check() override
    {
        for (QDialog* dialog : dialogs)
            EXPECT_FALSE(showsText(*dialog, "不可靠"));
        checkStations();
        checkBook();
        checkKml();
    }

    static double value(QDialog& dialog, const char* label)
    {
        return editor<QDoubleSpinBox>(dialog, label)->value();
    }

    void checkStations()
    {
        const auto& table = *stations.findChild<QTableView*>()->model();
        if (table.rowCount() == 0)
            return;
        const SimulatedRoad& road = *made[&stations];
        const bool hasHeights = button(stations, "计算设计高程")->isChecked();
        std::set<double> listed;
        for (int row = 0; row < table.rowCount(); ++row) {
            const auto cell = [&](int column) {
                return table.index(row, column).data().toString();
            };
            const double station = road.stationOf(cell(0));
            const auto truth = road.at(station);
            expectAt(cell(0), {cell(1).toDouble(), cell(2).toDouble()}, truth);
            expectNear(cell(0).toStdString() + " 方位角",
                       std::remainder(cell(5).toDouble() - truth->azimuth, 2 * std::numbers::pi), 0,
                       2e-5);
            if (hasHeights)
                expectNear(cell(0).toStdString() + " 设计高", cell(3).toDouble(),
                           road.heightAt(station), 0.002);
            listed.insert(std::round(station * 1000));
        }
        const double interval = value(stations, "逐桩间距(m):");
        for (double number = 0; number < 1e4; number += interval)
            for (const double place : road.placesOf(number))
                EXPECT_TRUE(listed.contains(std::round(place * 1000)) || place > road.end - 0.01)
                    << "without " << road.textOf(place).toStdString();
    }

    /// The controller walks along the elements from the first line's place.
    void checkBook()
    {
        const auto lines = book.findChild<QPlainTextEdit*>()->toPlainText().split('\n');
        if (lines.size() < 3)
            return;
        const SimulatedRoad& road = *made[&book];
        const auto first = lines[1].split(',');
        Pose pose{first[0].toDouble(), first[1].toDouble(), first[3].toDouble()};
        std::optional<double> station;
        for (const double place : road.placesOf(first[2].toDouble()))
            if (std::hypot(road.at(place)->north - pose.north, road.at(place)->east - pose.east) <
                1)
                station = place;
        ASSERT_TRUE(station) << lines[1].toStdString();
        const double begin = *station;
        for (const QString& line : lines.sliced(3)) {
            const auto cells = line.split(',');
            if (cells.size() != 5)
                break;
            const double side = cells[4] == "L" ? -1 : 1;
            const auto curvature = [&](int cell) {
                return cells[cell] == "-1" ? 0 : side / cells[cell].toDouble();
            };
            const Element element{cells[3].toDouble(), curvature(1), curvature(2)};
            pose = Follow(pose, element, element.length);
            *station += element.length;
            expectAt("手簿 " + line, pose, road.at(*station));
        }
        if (button(book, "全路线")->isChecked()) {
            expectNear("手簿起点", begin, road.firstStation, 0.001);
            expectNear("手簿终点", *station, road.end, 0.001);
        }
    }

    void checkKml()
    {
        const QString text = kml.findChild<QPlainTextEdit*>()->toPlainText();
        if (text.isEmpty())
            return;
        const SimulatedRoad& road = *made[&kml];
        static const QRegularExpression mark("<name>(K|\\+|)([0-9.]+)</name><Point>.*<coordinates>"
                                             "([0-9.]+),([0-9.]+),([-0-9.]+)</coordinates>");
        for (auto match = mark.globalMatch(text); match.hasNext();) {
            const auto found = match.next();
            const auto plane = JqAlgorithm::GaussKrugerForward(
                {found.captured(4).toDouble(), found.captured(3).toDouble(), 0},
                JqDomain::MakeGaussProjectionSettings(114, 0));
            const double number = found.captured(2).toDouble();
            double nearest = INFINITY, height = 0;
            for (int kilometre = 0; kilometre < 10; ++kilometre)
                for (const double place : road.placesOf(
                         found.captured(1) == "K" ? number * 1000 : kilometre * 1000 + number)) {
                    const Pose truth = *road.at(place);
                    const double distance =
                        std::hypot(plane.x - 3360000 - truth.north, plane.y - 500000 - truth.east);
                    if (distance < nearest)
                        height = road.heightAt(place);
                    nearest = std::min(nearest, distance);
                }
            expectNear("KML " + found.captured(1).toStdString() + found.captured(2).toStdString(),
                       nearest, 0, 0.005);
            if (text.contains("absolute"))
                expectNear("KML 高程", found.captured(5).toDouble(), height, 0.002);
        }
    }

    bool agreesTo(const QString& question) override
    {
        ADD_FAILURE() << "A needless question: " << question.toStdString();
        return true;
    }

    TempFolder folder;
    ModalAnswers answers;
    Jq::StationCalcDialog stations;
    Jq::JdToRtkDialog book;
    Jq::RoadKmlDialog kml;
    const std::array<QDialog*, 3> dialogs{&stations, &book, &kml};
    QMap<QString, std::shared_ptr<SimulatedRoad>> roads;           // as their files are
    std::map<const QDialog*, std::shared_ptr<SimulatedRoad>> made; // from which the result was
    unsigned nextRoad;
};

TEST(RoadWalk, EverythingStandsWhereTheRoadIs)
{
    TakeWalks<RoadDay>({.walks = 10, .steps = 20});
}

} // namespace
