#include "SiteWalk.h"

#include "DialogDriver.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "coordinates/T47Transformer.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "gnss/conversion/ResultWarnings.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/store/ProjectFile.h"
#include "settings/GnssCoordinateSettingsDialog.h"
#include "window/GnssStateController.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <set>

namespace {

/// Known points come by file or key, parameters are fitted, applied, exported and loaded, and
/// networks adjusted and converted in any order. Whatever is then shown, named or exported must be
/// what it is called.
class HeightDay : public SiteWalk {
public:
    explicit HeightDay(unsigned day) : SiteWalk(day, &answers)
    {
        if (day % 2) // as an import suggests it
            network.project.projection = MakeGaussProjectionSettings(114, 0);
        open(network.project);
        addProjectSteps();
        addDialogSteps();
    }

private:
    Controller& project() { return state.controller(); }

    void open(Project next)
    {
        JqWorkflow::OpenedProject opened{.success = true, .project = std::move(next)};
        opened.observationQuality = CheckRawObservations(opened.project);
        JqShared::Require(project().AcceptOpenedProject(std::move(opened), project().Revision()),
                          "the project was refused");
    }

    /// A command outside the coordinate dialog, which is confirmed first.
    void command(const std::string& name, int weight, std::function<void()> work)
    {
        step(name, weight, [this, work] {
            closeDialog();
            work();
        });
    }

    void addProjectSteps()
    {
        using enum AdjustmentMode;
        command("自由网", 4, [this] { adjust(Free); });
        command("带权约束", 3, [this] { adjust(Weighted); });
        command("刚性约束", 3, [this] { adjust(Rigid); });
        command("二维约束", 4, [this] { adjust(TwoDimensional); });
        command("导入控制点 B L H X Y H", 5, [this] { importControls(7); });
        command("导入控制点 B L H X Y", 3, [this] { importControls(6); });
        command("导入控制点 B L H", 2, [this] { importControls(4); });
        command("从站点添加控制点", 4, [this] {
            const auto name = any(std::array<std::string, 5>{"P1", "P2", "P4", "P5", "P6"});
            const auto error = project().AddControlFromStation(name);
            done(error);
        });
        command("填已知 X Y H", 3, [this] { typeTargets(true); });
        command("填已知 X Y", 2, [this] { typeTargets(false); });
        for (const bool held : {true, false})
            command(held ? "约束已知高程" : "不约束已知高程", 1, [this, held] {
                done(project().SetControlConstraints({.targetVertical = held}));
            });
        command("勾选一个控制点", 3, [this] { tickOne(); });
        command("保存，重开", 1, [this] {
            const auto path = folder.utf8Path("net.vezevo");
            done(JqIO::Gnss::WriteProject(path, project().Project()));
            done(project().OpenProject(path));
        });
        command("改错或改正天线高", 2, [this] {
            auto next = project().Project();
            const std::string station =
                slipAt.empty() ? any(std::array<std::string, 3>{"P1", "P5", "P9"}) : slipAt;
            const Triple& place = network.truth.at(station);
            const Triple up = ((slipAt.empty() ? 0.6 : -0.6) / Length(place)) * place;
            for (auto& baseline : next.importedBaselines) {
                if (baseline.from == station)
                    baseline.delta = baseline.delta - up;
                if (baseline.to == station)
                    baseline.delta = baseline.delta + up;
            }
            note(QString::fromStdString(station) + (slipAt.empty() ? " 错" : " 改正"));
            slipAt = slipAt.empty() ? station : "";
            open(next);
        });
        command("投影面", 3, [this] { generatePlanes(); });
        command("一点一方向", 4, [this] { tiePlanes(); });
        command("七参转换", 4, [this] { fitSevenParameters(); });
        command("参数转换", 3, [this] { convertFreeNetwork(); });
        command("删除控制点", 1, [this] {
            if (project().Project().controls.empty())
                return;
            const auto name = project().Project().controls.back().id;
            done(project().RemoveControlPoints({name}));
            typed.erase(name);
        });
    }

    void adjust(AdjustmentMode mode)
    {
        auto result = Controller::RunAdjustment(project().Project(), mode, project().Revision(), {},
                                                {}, project().ObservationQuality());
        done(result.valid ? "" : result.message);
        if (!result.valid)
            return;
        for (const auto& warning : warningsOf(result))
            note(QString::fromStdString(warning));
        if (IsBent(result)) { // by known heights, which one anomaly for the site can't meet
            EXPECT_TRUE(!slipAt.empty() ||
                        (mode == AdjustmentMode::TwoDimensional && result.heightConstrained));
            return note("超限");
        }
        project().AcceptResult(std::move(result));
    }
    static bool IsBent(const AdjustmentResult& result)
    {
        return std::ranges::any_of(result.qualityChecks.items, [](const auto& item) {
            return StatusOf(item) == QualityStatus::Exceeded;
        });
    }

    std::vector<std::string> warningsOf(const AdjustmentResult& result)
    {
        auto [warnings, offset, reach, checks] = FindResultDoubts(project().Project(), result);
        warnings.insert(warnings.end(), {offset, reach});
        std::erase(warnings, "");
        return warnings;
    }

    void importControls(int columns)
    {
        QString text;
        auto names = QStringList{"P1", "P9", "P3", "P7"};
        if (oneIn(3))
            names = names.mid(0, 1 + qsizetype(pick(2)));
        note(names.join("、"));
        if (columns > 4)
            correct(names[0].toStdString());
        for (const QString& point : names) {
            const auto name = point.toStdString();
            const auto from = geodetic(name), to = known(name);
            text += QString("%1,%2,%3,%4")
                        .arg(point)
                        .arg(from[0], 0, 'f', 10)
                        .arg(from[1], 0, 'f', 10)
                        .arg(from[2], 0, 'f', 4);
            if (columns > 4)
                text += QString(",%1,%2,").arg(to[0], 0, 'f', 4).arg(to[1], 0, 'f', 4);
            if (columns == 7)
                text += QString::number(to[2], 'f', 4);
            text += '\n';
            if (columns > 4)
                typed[name] |= columns == 7;
        }
        const auto path = folder.write("controls.csv", text.toUtf8());
        done(project().ImportNetworkFile(path.toStdString(), true));
    }

    /// The next list has the point otherwise.
    void correct(const std::string& name)
    {
        if (oneIn(2)) {
            ++editions[name];
            note("改正 " + QString::fromStdString(name));
        }
    }

    void typeTargets(bool height)
    {
        for (std::size_t i = 0; i < project().Project().controls.size(); ++i) {
            ControlPoint edited = project().Project().controls[i];
            correct(edited.id);
            const auto target = known(edited.id);
            const bool hadTarget = edited.hasTarget;
            edited.hasTarget = edited.targetHorizontal = true;
            edited.target = {target[0], target[1], edited.target[2]};
            if (height)
                edited.SetTargetHeight(target[2]);
            else if (!hadTarget)
                edited.SetTargetHeight(std::nullopt);
            typed[edited.id] |= height;
            done(project().SetControlPoint(i, edited));
        }
    }

    void tickOne()
    {
        const auto& controls = project().Project().controls;
        if (controls.empty())
            return;
        const auto index = pick(controls.size());
        ControlPoint edited = controls[index];
        const bool ticked = oneIn(2);
        note(QString::fromStdString(edited.id) + (ticked ? " 是" : " 否"));
        if (oneIn(2))
            JqWorkflow::ControlConstraintBatch{.targetHorizontal = ticked}.ApplyTo(edited);
        else
            JqWorkflow::ControlConstraintBatch{.horizontal = ticked, .vertical = ticked}.ApplyTo(
                edited);
        done(project().SetControlPoint(index, edited));
    }

    // In the coordinate dialog

    template <class Widget>
    Widget& find(const QString& name)
    {
        return *dialog->findChild<Widget*>(name);
    }

    void inDialog(const std::string& name, int weight, std::function<void()> work)
    {
        step("坐标系统：" + name, weight, [this, work] {
            if (!dialog)
                dialog = std::make_unique<DuVazuVa::GnssCoordinateSettingsDialog>(state, nullptr);
            work();
        });
    }
    void pressNamed(const QString& name)
    {
        if (auto& target = find<QAbstractButton>(name); target.isEnabled())
            target.click();
    }

    void addDialogSteps()
    {
        const auto fit = [this] {
            pressNamed("coordinatePairsFromProject");
            pressNamed("coordinatePairsCalculate");
        };
        inDialog("计算参数", 4, fit);
        inDialog("计算并应用参数", 8, [this, fit] {
            fit();
            pressNamed("coordinatePairsApply");
        });
        inDialog("高程拟合", 3,
                 [this] { find<QComboBox>("coordinateHeightType").setCurrentIndex(int(pick(4))); });
        inDialog("中央子午线", 2, [this] {
            find<QLineEdit>("projectionCentralMeridian")
                .setText(any(QStringList{"114°00′00.00000″", "114°30′00.00000″"}));
        });
        inDialog("投影面高", 2, [this] {
            find<QLineEdit>("projectionHeight").setText(any(QStringList{"0", "300"}));
        });
        inDialog("常量高程异常", 2, [this] {
            const bool used = !oneIn(3);
            find<QCheckBox>("projectionAnomalyEnabled").setChecked(used);
            if (used)
                find<QLineEdit>("projectionHeightAnomaly").setText("20");
        });
        inDialog("恢复默认设置", 1, [this] { pressNamed("coordinateResetDefaults"); });
        for (const char* box : {"应用平面参数", "应用高程参数"})
            inDialog(box, 1, [this, box] { press(*dialog, box); });
        inDialog("导出 T47", 3, [this] {
            QFile::remove(folder.path("own.t47"));
            answers.choose(folder.path("own.t47"));
            pressNamed("coordinateSaveT47");
            if (QFile::exists(folder.path("own.t47")))
                checkT47(find<QLabel>("coordinateFileStatus").text().contains("仍是大地高"));
        });
        inDialog("加载 T47", 1, [this] {
            answers.choose(clientFile());
            pressNamed("coordinateLoadT47");
        });
        inDialog("取消", 1, [this] { dialog.reset(); });
    }

    void closeDialog()
    {
        if (!dialog)
            return;
        press(*dialog, "确定");
        if (dialog->result() != QDialog::Accepted)
            note("未能确定：" + find<QLabel>("coordinateSettingsError").text());
        dialog.reset();
    }

    /// The client's own file, fitted from the truth as Pelorin does.
    QString clientFile()
    {
        T47CalculationRequest request{.method = T47CalculationMethod::FourParameter,
                                      .heightFittingType = 1,
                                      .sourceForm = T47SourceForm::Degrees,
                                      .centralMeridianText = "114:00:00.00000E",
                                      .projectionHeight = planeHeight};
        for (const auto& [name, truth] : network.truth) {
            const auto from = geodetic(name), to = local(name);
            request.points.push_back({.name = name,
                                      .B = from[0],
                                      .L = from[1],
                                      .H = from[2],
                                      .x = to[0],
                                      .y = to[1],
                                      .h = to[2]});
        }
        const auto fit = JqWorkflow::T47ParameterWorkflow::Calculate(request);
        const auto saved = JqWorkflow::T47ParameterWorkflow::SaveParameterFile(
            {.path = folder.utf8Path("client.t47"), .parameters = fit.parameters});
        JqShared::Require(fit.success && saved.success, "no client file");
        return folder.path("client.t47");
    }

    // The checks

    bool agreesTo(const QString& question) override
    {
        return !question.contains("仍然保留") && Walk::agreesTo(question);
    }

    void check() override
    {
        if (dialog || !slipAt.empty())
            return; // nothing counts before 确定
        checkKnownPoints();
        checkStationFile(project());
        checkReport(project());
        checkComparisonFiles(project());
        checkPlanes();
        for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::Weighted,
                                AdjustmentMode::Rigid, AdjustmentMode::TwoDimensional})
            if (project().HasCurrentResult(mode)) {
                checkResult(project().Result(mode));
                checkSilence(project().Result(mode));
            }
    }

    /// Coordinates that aren't those of the known points' system must be named.
    void checkSilence(const AdjustmentResult& result)
    {
        const auto& controls = project().Project().controls;
        const auto isTyped = [&](const ControlPoint& control) {
            return typed.contains(control.id) &&
                   JqShared::FindRecord(result.points, &AdjustedPoint::name, control.id);
        };
        const auto isHigh = [&](const ControlPoint& control) {
            return isTyped(control) && typed.at(control.id);
        };
        if (std::ranges::count_if(controls, isTyped) < 2 || !warningsOf(result).empty())
            return;
        const bool hasHeights = HasTargetConversion(project().Project().projection) &&
                                std::ranges::count_if(controls, isHigh) > 1;
        for (const auto& row : CoordinateRows(project().Project(), &result)) {
            const auto truth = local(row.name);
            if (row.plane)
                expectNear("未提示的 X Y " + row.name,
                           std::hypot((*row.plane)[0] - truth[0], (*row.plane)[1] - truth[1]), 0,
                           3 * PlaneLimit);
            if (row.targetHeight && hasHeights)
                expectNear("未提示的高程 " + row.name, *row.targetHeight, truth[2], 0.4);
        }
    }

    void checkKnownPoints()
    {
        for (const ControlPoint& control : project().Project().controls) {
            const bool isStation = control.source.starts_with("从站点添加");
            if (!isStation || project().HasCurrentResult(AdjustmentMode::Free))
                expectNear("控制点位置 " + control.id,
                           Length(control.coordinate - network.truth.at(control.id)), 0,
                           0.2 + receiverError);
            const auto entry = typed.find(control.id);
            if (entry == typed.end())
                continue;
            const auto truth = known(control.id);
            expectNear("已知 X " + control.id, control.target[0], truth[0], 1e-3);
            expectNear("已知 Y " + control.id, control.target[1], truth[1], 1e-3);
            if (entry->second) {
                EXPECT_TRUE(control.hasTargetHeight) << control.id;
                expectNear("已知高程 " + control.id, control.target[2], truth[2], 1e-3);
            } else if (control.hasTargetHeight) {
                expectNear("高程 " + control.id, control.target[2], truth[2], heightLimit);
            }
        }
    }

    void checkResult(const AdjustmentResult& result)
    {
        const auto& system = result.coordinateSystem;
        const bool isPlanar = result.mode == AdjustmentMode::TwoDimensional;
        const auto& controls = project().Project().controls;
        const auto known = std::ranges::find_if(controls, &ControlPoint::FitsPlane);
        const bool hasKnownPlane = isPlanar && known != controls.end();
        for (const auto& point : result.points) {
            const auto truth = geodetic(point.name);
            if (hasKnownPlane && HasOneKnownPoint(project())) {
                const auto moved = [&](const std::string& name) {
                    const auto at = geodetic(name);
                    const auto from =
                        HasFourParameters(system)
                            ? local(name)
                            : onPlane(at, system.centralMeridian, system.projectionHeight);
                    return pointOf(result, name).plane - from;
                };
                const auto [north, east, up] = moved(point.name) - moved(known->id);
                expectNear("二维约束 单点 " + point.name, std::hypot(north, east), 0,
                           2 * PlaneLimit);
            } else if (hasKnownPlane) {
                const auto own = local(point.name);
                expectNear("二维约束 X Y " + point.name,
                           std::hypot(point.plane[0] - own[0], point.plane[1] - own[1]), 0,
                           2 * PlaneLimit); // far from two neighbours
            } else if (point.hasPlane) {
                expectOnPlane("点位成果", point.name, point.plane, system);
            }
            if (point.hasHeight)
                expectNear("点位成果 高程 " + point.name, point.plane[2], local(point.name)[2],
                           heightLimit);
            if (result.heightConstrained && result.positioned)
                expectNear("点位成果 大地高 " + point.name, point.geodetic[2], truth[2],
                           heightLimit);
            if (!isPlanar && HasKnownPosition(project()))
                expectNear("点位成果 位置 " + point.name,
                           Length(point.xyz - network.truth.at(point.name)), 0, PlaneLimit);
        }
    }

    static const AdjustedPoint& pointOf(const AdjustmentResult& result, const std::string& name)
    {
        return *JqShared::FindRecord(result.points, &AdjustedPoint::name, name);
    }

    /// As the other programs apply the exported file.
    void checkT47(bool saysEllipsoidal)
    {
        const auto file =
            JqWorkflow::T47ParameterWorkflow::LoadParameterFile(folder.utf8Path("own.t47"));
        ASSERT_TRUE(file.success) << file.message;
        auto plane = JqAlgorithm::T47ProjectionSettings(file.parameters);
        plane.forward = file.parameters.forward;
        for (const auto& [name, truth] : network.truth) {
            const auto from = geodetic(name);
            const auto moved = JqWorkflow::T47ParameterWorkflow::Transform(
                {.parameters = file.parameters, .point = {from[0], from[1], from[2]}});
            if (!moved.success) // such as a file without a meridian
                return note(QString::fromStdString(moved.message));
            expectOnPlane("T47", name, {moved.x, moved.y}, plane);
            expectNear("T47 高程 " + name, moved.z, saysEllipsoidal ? from[2] : local(name)[2],
                       heightLimit);
        }
    }

    /// Onto the known points, and into a file.
    void convertFreeNetwork()
    {
        if (oneIn(2))
            done(project().SetControlConstraints({.targetVertical = true}));
        if (!project().HasCurrentResult(AdjustmentMode::Free))
            adjust(AdjustmentMode::Free);
        const auto result = Controller::ComputeParameterConversion(
            project().Project(), project().Result(AdjustmentMode::Free), project().Revision());
        done(result.message);
        const auto csv = folder.utf8Path("参数转换.csv");
        if (!result.valid || !done(project().ExportParameterConversion(csv, result)) ||
            !slipAt.empty())
            return;
        const auto table = JqIO::LocalTableFileRepository::Read(csv).cells;
        const auto isHeader = [](const auto& cells) { return cells[0] == "点号"; };
        auto row = std::ranges::find_if(table, isHeader);
        ASSERT_NE(row, table.end());
        while (++row != table.end() && row->at(0) != "共同点") {
            const auto name = row->at(0);
            const auto truth = local(name);
            expectNear(
                "参数转换 X Y " + name,
                std::hypot(std::stod(row->at(1)) - truth[0], std::stod(row->at(2)) - truth[1]), 0,
                2 * PlaneLimit);
            if (!row->at(3).empty())
                expectNear("参数转换 高程 " + name, std::stod(row->at(3)), truth[2], heightLimit);
        }
    }

    // Projection planes

    void computePlanes(bool segment, bool onePointOneDirection)
    {
        if (!project().LatestResult())
            adjust(AdjustmentMode::Free);
        const auto* source = project().LatestResult();
        if (!source)
            return note("没有三维成果");
        auto result =
            Controller::ComputePlanes(project().Project(), *source, project().Revision(),
                                      project().LatestResultStamp(), segment, onePointOneDirection);
        done(result.message);
        EXPECT_EQ(project().AcceptPlaneResult(result), result.valid) << project().LastError();
    }

    void generatePlanes()
    {
        auto settings = project().Project().projectionPlanes;
        settings.multiple = oneIn(2);
        settings.heightDifference = 20;
        settings.planes.clear();
        done(project().UpdatePlaneSettings(settings));
        computePlanes(true, false);
    }

    void tiePlanes()
    {
        if (project().Project().projectionPlanes.planes.empty())
            generatePlanes();
        auto settings = project().Project().projectionPlanes;
        if (settings.planes.empty())
            return;
        settings.externalOrigin = !oneIn(3);
        if (settings.externalOrigin) {
            settings.planes[0].basePoint = any(std::array<std::string, 2>{"P1", "P3"});
            settings.planes[0].directionPoint = any(std::array<std::string, 2>{"P7", "P9"});
        }
        done(project().UpdatePlaneSettings(settings));
        computePlanes(false, true);
        if (settings.externalOrigin && oneIn(2))
            typeTargets(true); // such as those that were missing, or wrong
    }

    void checkPlanes()
    {
        const auto* result = project().CurrentPlaneResult();
        if (!result)
            return;
        const bool normal = HaveTargetHeights(project().Project(), result->settings);
        for (const auto& row : result->rows) {
            const auto point = geodetic(row.id);
            const auto& plane = result->settings.planes.at(row.planeNumber - 1);
            expectOnPlane(
                "投影面", row.id, row.projected,
                MakeGaussProjectionSettings(plane.centralMeridian, plane.projectionHeight));
            expectNear(std::string(normal ? "投影面 高程 " : "投影面 大地高 ") + row.id,
                       row.plane[2], normal ? local(row.id)[2] : point[2], heightLimit);
        }
        if (result->onePointOneDirection)
            checkTiedPlanes(project());
    }

    /// 七参转换
    void fitSevenParameters()
    {
        if (!project().HasCurrentResult(AdjustmentMode::Free))
            adjust(AdjustmentMode::Free);
        auto result = Controller::ComputeSevenParameters(
            project().Project(), project().Result(AdjustmentMode::Free), project().Revision());
        done(result.message);
        EXPECT_EQ(project().AcceptSevenParameterResult(result), result.valid);
    }

    std::string slipAt; // the station whose antenna is entered 0.6 m wrong
    ModalAnswers answers;
    QWidget window;
    DuVazuVa::GnssStateController state{&window};
    std::unique_ptr<DuVazuVa::GnssCoordinateSettingsDialog> dialog;
    std::map<std::string, bool> typed; // known points, and whether their heights are known
};

TEST(HeightWalk, EveryCoordinateAndHeightIsWhatItIsCalled)
{
    TakeWalks<HeightDay>({.walks = 30, .steps = 12});
}

} // namespace
