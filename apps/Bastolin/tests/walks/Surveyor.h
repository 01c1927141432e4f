#pragma once

#include "SurveyedGround.h"
#include "Walk.h"

#include "../editors/EditorFixture.h"
#include "baselines/GnssImportController.h"
#include "tables/LocalTableFileRepository.h"

#include <QTextBrowser>

#include <ranges>

namespace JqTest {

/// Bastolin's real window, out of sight.
class Desk : public EditorFixture {
public:
    Desk()
    {
        window.hide();
        window.setStyleSheet({}); // colours cost a third of the time
    }

    using EditorFixture::answers, EditorFixture::choose, EditorFixture::context,
        EditorFixture::controller, EditorFixture::dropEdits, EditorFixture::find,
        EditorFixture::folder, EditorFixture::isEnabled, EditorFixture::log, EditorFixture::open,
        EditorFixture::push, EditorFixture::run, EditorFixture::selection,
        EditorFixture::selectPoint, EditorFixture::show, EditorFixture::state, EditorFixture::type,
        EditorFixture::waitForJob, EditorFixture::window;

private:
    void TestBody() override {}
};

/// Goes from a field file to coordinates, and knows what is true of them. What the program holds
/// for given or computed is none of his business.
class Surveyor : public Walk {
protected:
    using Triple = SurveyedGround::Triple;

    /// What he has told the program of a point, and not taken back.
    struct Told {
        bool plane = false, height = false;
        enum { Nowhere, Roughly, Exactly } place = Nowhere;
        bool mistyped = false;
        bool fromResults = false; // X and Y are those of a result
        bool ticked = true;
        bool halfTicked = false; // typed since he unticked all of it
    };

    Surveyor(SurveyedGround surveyed, bool hasReceivers,
             std::unique_ptr<Desk> own = std::make_unique<Desk>())
        : Walk(&own->answers), ground(std::move(surveyed)), desk(std::move(own)),
          hasReceiverPositions(hasReceivers)
    {
        auto project = ground.network.project;
        project.importedBaselines.clear();
        project.hasReference = false;
        project.referencePoint.clear();
        project.projection = JqDomain::MakeGaussProjectionSettings(ground.client.meridian,
                                                                   ground.client.planeHeight);
        desk->answers.answerRest([](QMessageBox& box) { return box.buttons().first(); });
        desk->folder.write("reports", ""); // no folder can be here, and reports cost much time
        desk->open(project);
    }

    /// A line of the exported coordinates. What isn't there is no number.
    struct Station {
        std::string name, source;
        Triple place, grid;
        bool hasClientHeight; // not an ellipsoidal one

        double awayFrom(const Triple& truth) const // across
        {
            return std::hypot((place[0] - truth[0]) * 111000, (place[1] - truth[1]) * 95700);
        }
    };
    /// Empty while there is no current result.
    std::vector<Station> stations()
    {
        using enum JqWorkflow::CoordinateExportKind;
        const auto path = desk->folder.utf8Path("stations.csv");
        if (!desk->controller.HasExportableCoordinates(Stations) ||
            !desk->controller.ExportCoordinates(path, Stations).empty())
            return {};
        return stationsIn(path);
    }
    static std::vector<Station> stationsIn(const std::string& path)
    {
        std::vector<Station> found;
        const auto table = JqIO::LocalTableFileRepository::Read(path).cells;
        for (const auto& cells : table | std::views::drop(1)) {
            const auto number = [&](int column) {
                return cells[column].empty() ? NAN : std::stod(cells[column]);
            };
            found.push_back({.name = cells[0],
                             .source = cells[7],
                             .place = {number(1), number(2), number(3)},
                             .grid = {number(4), number(5), number(6)},
                             .hasClientHeight = table[0][6].find("大地高") == std::string::npos &&
                                                !cells[6].empty()});
        }
        return found;
    }

    // What he does

    /// Whether there is a new result.
    bool adjust(const char* command)
    {
        const auto boxes = desk->answers.boxes().size();
        const auto logged = desk->log().size();
        desk->run(command);
        if (desk->log().find("计算完成", logged) == std::string::npos)
            return false;
        doubts.clear();
        for (const auto& box : desk->answers.boxes().sliced(boxes))
            doubts += box.text + '\n';
        return true;
    }

    /// What the window says when he exports: a question before it, or a line after it.
    QString saidWithExport()
    {
        const auto logged = desk->log().size();
        const auto boxes = desk->answers.boxes().size();
        desk->answers.choose(desk->folder.path("stations.csv"));
        desk->run("gnssExportStationCoordinates");
        const auto lines = QString::fromStdString(desk->log().substr(logged));
        QString said = lines.contains("请注意") ? lines : QString();
        for (const auto& box : desk->answers.boxes().sliced(boxes))
            said += box.text;
        return said;
    }

    /// What the quality summary says about each of the results, a line a statement.
    QStringList statements()
    {
        desk->show(DuVazuVa::GnssPageId::QualitySummary);
        QStringList lines;
        for (int mode = 0; mode < 4; ++mode) {
            desk->find<QComboBox>("gnssQualityMode").setCurrentIndex(mode);
            lines += desk->find<QTextBrowser>("gnssQualitySummary").toPlainText().split('\n');
        }
        return lines;
    }

    /// As after the chooser.
    void takeFile(const QString& path, bool controlPoints)
    {
        desk->context.controllers.findChild<DuVazuVa::GnssImportController*>()->importResultPath(
            path, controlPoints);
    }
    void takeControls(const std::string& lines)
    {
        takeFile(desk->folder.write("controls.csv", lines.c_str()), true);
    }
    void importFieldFile()
    {
        takeFile(desk->folder.write("field.txt", ground.fieldFile(hasReceiverPositions).c_str()),
                 false);
    }
    void importPlace(const std::string& name, decltype(Told::place) place)
    {
        const auto at = place == Told::Roughly ? ground.rough(name) : ground.measured(name);
        takeControls(name + Text(at, 10, 10, 4) + '\n');
        told[name].place = place;
    }
    void importList(std::size_t count)
    {
        std::string text;
        for (const auto& name : Known | std::views::take(count)) {
            text +=
                name + Text(ground.measured(name), 10, 10, 4) + Text(ground.listed(name)) + '\n';
            told[name] = {
                .plane = true, .height = true, .place = Told::Exactly, .ticked = told[name].ticked};
        }
        takeControls(text);
    }

    /// 添加到控制点, unless it is one, and the known coordinates.
    void add(const std::string& name, bool plane, bool height)
    {
        if (!isControl(name))
            emit desk->context.requests.addControlFromStation(name.c_str());
        if (!isControl(name))
            return note("(未添加)");
        auto& point = told[name];
        height |= plane && point.mistyped && point.height; // he looks at all of them again
        if ((!plane && !height) || !type(name, plane, height))
            return;
        point.plane |= plane;
        point.height |= height;
        point.mistyped &= !plane;
    }
    bool isControl(const std::string& name) { return desk->state.findControl(name.c_str()); }

    bool type(const std::string& name, bool plane, bool height, double slip = 0)
    {
        desk->selectPoint(name.c_str(), DuVazuVa::GnssPageId::Controls);
        const auto to = ground.listed(name);
        const auto enter = [&](int i, double value) {
            desk->type("targetCoordinate" + QString::number(i), QString::number(value, 'f', 3));
        };
        if (plane) {
            enter(0, to[0] + slip);
            enter(1, to[1]);
        }
        if (height)
            enter(2, to[2] + (plane ? 0 : slip));
        const bool isApplied = applied();
        told[name].halfTicked |= isApplied && !told[name].ticked;
        return isApplied;
    }
    bool applied()
    {
        desk->push("applyControlCoordinates");
        const auto error = desk->find<QLabel>("controlInputError").text();
        note(error);
        if (!error.isEmpty())
            desk->dropEdits();
        return error.isEmpty();
    }
    void weigh(const std::string& name)
    {
        desk->selectPoint(name.c_str(), DuVazuVa::GnssPageId::Controls);
        if (!desk->isEnabled("controlWeighting"))
            return note("(不参与)");
        desk->choose("controlWeighting", "手工设置");
        desk->type("controlSigmaH", "0.01");
        desk->type("controlSigmaV", "0.02");
        applied();
    }

    /// All the boxes of its row.
    void tick(const std::string& name, bool on)
    {
        auto& requests = desk->context.requests;
        for (const bool first : {true, false}) {
            emit requests.setControlConstraint(name.c_str(), first, on);
            emit requests.setControlTargetUse(name.c_str(), first, on);
            QApplication::processEvents();
        }
        told[name].ticked = on;
        told[name].halfTicked = false;
    }
    /// As the title of its column does.
    void tickHeights()
    {
        emit desk->context.requests.toggleControlColumn(7);
        desk->waitForJob();
    }

    /// A plane, or else a constant.
    virtual int heightModel() const { return count(&Told::height) > 3; }

    /// Whether the parameters are those of the known points.
    bool fit()
    {
        bool isFitted = false;
        desk->answers.inDialog([this, &isFitted](QDialog& dialog) {
            const auto push = [&](const char* name) {
                dialog.findChild<QAbstractButton*>(name)->click();
            };
            const auto text = [&](const char* label) {
                const auto* shown = dialog.findChild<QLabel*>(label);
                return shown->isHidden() ? QString() : shown->text().remove('\n');
            };
            dialog.findChild<QComboBox*>("coordinateHeightType")->setCurrentIndex(heightModel());
            push("coordinatePairsFromProject");
            push("coordinatePairsCalculate");
            note(text("coordinatePairsStatus"));
            fitDoubts = text("coordinateSettingsError");
            push("coordinatePairsApply");
            isFitted = text("coordinatePairsStatus").contains("已填入");
            press(dialog, "确定");
            const auto error = text("coordinateSettingsError");
            note(error);
            isFitted &= error.isEmpty();
        });
        desk->run("gnssCoordinateSettings");
        return isFitted;
    }

    void reopen()
    {
        desk->run("gnssSaveProject");
        if (!desk->window.OpenProjectFile(desk->state.projectPath()))
            throw std::runtime_error("not opened again");
        desk->waitForJob();
    }

    long count(bool Told::*what) const
    {
        return std::ranges::count_if(
            told, [&](const auto& point) { return point.second.ticked && point.second.*what; });
    }
    bool isPlaced() const
    {
        return std::ranges::any_of(told | std::views::values, [](const Told& point) {
            return point.ticked && point.place == Told::Exactly;
        });
    }

    static std::string Text(const Triple& values, int first = 3, int second = 3, int third = 3)
    {
        return QString(",%1,%2,%3")
            .arg(values[0], 0, 'f', first)
            .arg(values[1], 0, 'f', second)
            .arg(values[2], 0, 'f', third)
            .toStdString();
    }

    SurveyedGround ground;
    const std::vector<std::string> Known = ground.knownPoints();
    std::unique_ptr<Desk> desk;
    const bool hasReceiverPositions;
    std::map<std::string, Told> told;
    QString doubts;    // that the window has uttered about the present result
    QString fitDoubts; // and the dialog about the parameters
};

} // namespace JqTest
