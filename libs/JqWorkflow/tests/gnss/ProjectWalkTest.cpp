#include "ProjectWalk.h"

#include "Errors.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/BaselineBatch.h"
#include "gnss/ScriptedCacheWorker.h"
#include "gnss/baselines/TaskParticipation.h"

#include <QDir>

#include <cmath>

using JqService::Gnss::AntennaHeightMethod;
using JqShared::Require;

namespace {

/// The life of a project: observations come, are corrected, renamed and removed, baselines solved
/// and switched, networks adjusted, and the project saved, moved and reopened. What is shown as
/// current must follow from what was entered, and nothing entered may get lost.
class ProjectDay : public ProjectWalk {
public:
    explicit ProjectDay(unsigned)
    {
        QDir().mkpath(folder.path("甲工程"));
        EXPECT_EQ(controller->CreateProject(path), "");
        const auto orbits = folder.write("原始/day.24p", NavigationFile());
        worker.offer(orbits.toStdString());
        import({orbits.toStdString()});
        importSession();
        importSession();
        importRover();
        solve(FindLeftOutBaselines(project()).solvable);
        check();
        addSteps();
    }

private:
    void addSteps()
    {
        step("导入观测", 5, [this] { importSession(); });
        step("再次导入观测", [this] { importAgain(); });
        step("改正文件头的天线高，再导入", 2, [this] { correctHeader(); });
        step("改量高", 4, [this] { measureAgain(); });
        step("改正天线参数", 2, [this] { correctAntenna(); });
        step("改点号", 2, [this] { rename(); });
        step("删除观测", [this] {
            if (project().files.empty())
                return;
            const std::string id = project().files[pick(project().files.size())].id;
            if (done(controller->DeleteObservations({id}))) {
                known.files.erase(id);
                known.rovers.erase(id);
            }
        });
        step("导入华测流动站", 2, [this] { importRover(); });
        step("改记录点点名和量高", 4, [this] { editRecordPoint(); });
        step("导入基线", 2, [this] { importBaselines(); });
        step("解算基线", 8, [this] { solve(FindLeftOutBaselines(project()).solvable); });
        step("剔除或恢复卫星时段", 4, [this] { editSatellite(); });
        step("停用或启用基线", 3, [this] { switchBaseline(); });
        step("删除基线", [this] {
            if (project().tasks.empty())
                return;
            const auto id = any(project().tasks).id;
            EXPECT_EQ(controller->DeleteBaselines({id}), 1u) << controller->LastError();
            known.deleted.insert(id);
        });
        step("导入控制点", 3, [this] { importControls(); });
        step("自由网", 4, [this] { adjust(AdjustmentMode::Free); });
        step("带权约束", 4, [this] { adjust(AdjustmentMode::Weighted); });
        step("保存", 2, [this] { EXPECT_EQ(controller->SaveAs(path), ""); });
        step("保存，移动工程文件夹，重开", [this] { moveProject(); });
        step("另存到另一个文件夹", 2, [this] { saveElsewhere(); });
        step("另存为同一文件夹的另一个名字",
             [this] { EXPECT_NE(controller->SaveAs(path + "二.vezevo"), ""); });
        step("不保存就重开", [this] { reopen(); });
        step("不保存，打开另一个工程", [this] {
            path = std::next(saved.begin(), long(pick(saved.size())))->first;
            reopen();
        });
    }

    /// In the project's order, as ids are new in every run.
    std::vector<const ObservationFile*> filesIn(const auto& entries) const
    {
        std::vector<const ObservationFile*> files;
        for (const ObservationFile& file : project().files)
            if (entries.contains(file.id))
                files.push_back(&file);
        return files;
    }
    /// Of a station.
    const ObservationFile* anyFile()
    {
        const auto files = filesIn(known.files);
        return files.empty() ? nullptr : files[pick(files.size())];
    }

    // Observations

    void write(Recording& recording)
    {
        const auto name = QString("原始/第%1天/S%2.24o").arg(recording.session).arg(recording.site);
        recording.path = folder.write(name, recording.rinex()).toStdString();
        worker.offer(recording.path, "-rinex1", {{"satelliteCounts", QJsonObject{{"GPS", 9}}}});
    }

    /// It also reads anew what the project has, since another one may have seen a header corrected.
    bool import(const std::vector<std::string>& paths)
    {
        std::set<std::string> read(paths.begin(), paths.end());
        for (const ObservationFile& file : project().files)
            read.insert(file.path);
        Project next = project();
        if (!done(JqService::GnssProcessingService::Import(next, paths, {}, {}, {}, {}, "自动")) ||
            !done(Controller::SaveImportedProject(next)))
            return false;
        EXPECT_TRUE(
            controller->ApplyObservationImport(std::move(next), controller->Revision(), true));
        for (auto& [id, entry] : known.files)
            if (read.contains(entry.recording->path))
                entry.followHeader();
        return true;
    }

    void importSession()
    {
        std::vector<std::shared_ptr<Recording>> recordings;
        const int absent = int(pick(SiteCount));
        std::vector<std::string> paths;
        for (int i = 1; i < 5; ++i) {
            Recording recording{.site = (absent + i) % SiteCount, .session = sessions};
            recording.height = 1.3 + 0.001 * double(pick(500));
            recording.inHeader = recording.height + (oneIn(20) ? 0.1 : 0);
            write(recording);
            paths.push_back(recording.path);
            recordings.push_back(std::make_shared<Recording>(recording));
        }
        ++sessions;
        if (!import(paths))
            return;
        for (const auto& recording : recordings) {
            const auto file =
                std::ranges::find(project().files, recording->path, &ObservationFile::path);
            ASSERT_NE(file, project().files.end());
            known.files[file->id] = {recording, file->station, recording->inHeader};
        }
    }

    void importAgain()
    {
        std::vector<std::string> paths;
        for (const auto& file : project().files)
            if (oneIn(2))
                paths.push_back(file.path);
        if (!paths.empty())
            import(paths);
    }

    void correctHeader()
    {
        const auto* file = anyFile();
        if (!file)
            return;
        Recording& recording = *known.files.at(file->id).recording;
        recording.inHeader = recording.height;
        write(recording);
        import({recording.path});
    }

    void measureAgain()
    {
        const auto* file = anyFile();
        if (!file)
            return;
        auto& entry = known.files.at(file->id);
        const double height = entry.recording->height + (oneIn(4) ? 0.1 : 0);
        const double bottom = height - *antenna.bottomToPhaseCenter;
        const auto [method, taped] = any(std::array{
            std::pair(AntennaHeightMethod::PhaseCenter, height),
            std::pair(AntennaHeightMethod::Bottom, bottom),
            std::pair(AntennaHeightMethod::Slant, std::hypot(bottom, *antenna.slantRadius))});
        note(QString::fromStdString(entry.station));
        auto edited = *file;
        JqService::Gnss::ApplyMeasuredAntennaHeight(edited, &antenna, method, taped, true);
        if (done(controller->UpdateObservationFile(edited, false))) {
            entry.height = height;
            entry.taped = {method, taped};
        }
    }

    /// In the library.
    void correctAntenna()
    {
        const auto before = antenna;
        antenna.bottomToPhaseCenter = any(std::array{0.125, 0.125, 0.14});
        followLibrary({before});
    }
    /// The project does, where a height was taped to the antenna.
    void followLibrary(const std::vector<AntennaModel>& before)
    {
        bool isOld = false;
        const auto follow = [&](double& height, AntennaHeightMethod method, double taped) {
            const double old = std::exchange(height, phaseCentre(method, taped));
            isOld |= std::abs(height - old) > 1e-6;
        };
        for (auto& [id, entry] : known.files)
            if (entry.taped)
                follow(entry.height, entry.taped->first, entry.taped->second);
        for (auto& [id, points] : known.rovers)
            for (RecordPoint& point : points)
                follow(point.height, AntennaHeightMethod::Bottom, point.pole);
        const auto corrected =
            JqService::Gnss::FindCorrectedAntennas(project().files, before, {antenna});
        EXPECT_EQ(!corrected.empty(), isOld) << "asks about heights";
        for (const auto& [model, ids] : corrected)
            EXPECT_TRUE(done(controller->SetObservationAntennaModel(ids, model)));
    }
    double phaseCentre(AntennaHeightMethod method, double taped) const
    {
        if (method == AntennaHeightMethod::PhaseCenter)
            return taped;
        const double out = method == AntennaHeightMethod::Slant ? *antenna.slantRadius : 0;
        return std::sqrt(taped * taped - out * out) + *antenna.bottomToPhaseCenter;
    }

    /// All files of a site get its new name.
    void rename()
    {
        const auto* any = anyFile();
        if (!any)
            return;
        const int site = known.files.at(any->id).recording->site;
        const std::string name = "G" + std::to_string(++names) + "-" + std::to_string(site);
        note(QString::fromStdString(any->station + "→" + name));
        for (auto& [id, entry] : known.files) {
            if (entry.recording->site != site)
                continue;
            auto edited = *FindObservationFile(project(), id);
            edited.station = name;
            if (done(controller->UpdateObservationFile(edited, false)))
                entry.station = name;
        }
    }

    // Rovers

    void importRover()
    {
        const int session = int(pick(sessions));
        std::vector<RecordPoint> points;
        for (int i = 0; i < 2; ++i) {
            const double pole = 1.675 + 0.001 * double(pick(200));
            const Stay stay{.site = ++sites,
                            .start = StartOfSession(session) + 360 + 600 * i,
                            .length = 30,
                            .truth = pole + *Antenna.bottomToPhaseCenter,
                            .height = phaseCentre(AntennaHeightMethod::Bottom, pole)};
            points.emplace_back(stay, "K" + std::to_string(sites), pole);
        }
        const auto place = PlaceOf(sites);
        const auto file = folder
                              .write(QString("原始/第%1天/流动%2.hcn").arg(session).arg(sites),
                                     RoverFile(session, points))
                              .toStdString();
        worker.offer(file, "-hcn2",
                     {{"hcnImportVersion", 2},
                      {"hcnPositionSource", "spp"},
                      {"hasPosition", true},
                      {"position", QJsonArray{place[0], place[1], place[2]}}});
        if (!import({file}))
            return;
        const auto added = std::ranges::find(project().files, file, &ObservationFile::path);
        ASSERT_NE(added, project().files.end());
        const std::string id = added->id;
        // The points keep the heights that were entered in the field.
        known.rovers[id] = points;
        EXPECT_EQ(controller->BatchUpdateObservations({id}, {}, antenna,
                                                      AntennaHeightMethod::Bottom, 1.7),
                  "");
    }

    void editRecordPoint()
    {
        const auto rovers = filesIn(known.rovers);
        if (rovers.empty())
            return;
        const std::string id = rovers[pick(rovers.size())]->id;
        auto& points = known.rovers.at(id);
        const auto index = pick(points.size());
        RecordPoint& point = points[index];
        const std::string name = oneIn(2) ? point.name : "R" + std::to_string(++names);
        const double pole = point.truth - *Antenna.bottomToPhaseCenter + (oneIn(2) ? 0.1 : 0);
        note(QString::fromStdString(point.name + "→" + name));
        if (done(controller->EditRecordPoint(id, int(index) + 1, name, pole))) {
            point.name = name;
            point.pole = pole;
            point.height = phaseCentre(AntennaHeightMethod::Bottom, pole);
        }
    }

    // Baselines

    void importBaselines()
    {
        const int first = int(pick(SiteCount)), step = 1 + int(pick(SiteCount - 1));
        std::map<std::string, ImportedBaseline> listed;
        for (const int from : {first, (first + step) % SiteCount}) {
            const int to = (from + step) % SiteCount;
            const auto fromName = known.nameOf(from), toName = known.nameOf(to);
            if (fromName.empty() || toName.empty() || from == to)
                continue;
            ++sides;
            // No two surveys give the same vector.
            const Triple noise{3e-4 * std::sin(sides), 3e-4 * std::cos(sides), 5e-4};
            const auto side = PlaceOf(to) - PlaceOf(from) + noise;
            const auto id = "外" + std::to_string(sides);
            listed[id] = {fromName, toName, from, to, side};
        }
        const auto file = folder.write(QString("外业%1.csv").arg(sides), BaselineFile(listed));
        if (!listed.empty() && done(controller->ImportNetworkFile(file.toStdString(), false)))
            known.imported.merge(listed);
    }

    void solve(const std::vector<std::string>& ids)
    {
        std::vector<BaselineProcessingResult> results;
        for (const auto& id : ids) {
            const BaselineTask& task = *FindBaselineTask(project(), id);
            const auto height = [&](const std::string& end, int recordIndex) {
                return ObservationForRecordPoint(*FindObservationFile(project(), end), recordIndex)
                    .antennaDelta[2];
            };
            results.push_back(
                SolutionOf(project(), task,
                           GoodSolution(known.vectorOf(task, height(task.fromFile, 0),
                                                       height(task.toFile, task.recordIndex),
                                                       quartersWithout(task)))));
        }
        EXPECT_TRUE(results.empty() ||
                    controller->AcceptBatchResults(results, controller->Revision()))
            << controller->LastError();
    }

    void editSatellite()
    {
        if (project().tasks.empty())
            return;
        const BaselineTask task = project().tasks[pick(project().tasks.size())];
        const std::string satellite = any(std::array<std::string, 2>{"G05", "C12"});
        const std::string action =
            any(std::array<std::string, 5>{"disable", "enable", "exclude", "restore", "keep-only"});
        const auto part = pick(4);
        const double quarter = (task.endGps - task.startGps) / 4;
        const double next = part < 3 ? 0.001 : 0; // whose first epoch isn't this one's last
        auto& periods = known.leftOut[known.endsOf(task)][satellite];
        const auto before = periods;
        const bool wasCurrent = controller->HasCurrentResult(AdjustmentMode::Free);
        ASSERT_TRUE(done(controller->EditSatellitePeriods(
            task.id, satellite, action, task.startGps + double(part) * quarter,
            task.startGps + double(part + 1) * quarter - next)));
        periods.edit(action, part);
        if (periods == before) {
            EXPECT_EQ(controller->HasCurrentResult(AdjustmentMode::Free), wasCurrent);
        }
    }

    void switchBaseline()
    {
        const auto baselines = NetworkBaselines(project());
        if (baselines.empty())
            return;
        const Baseline& baseline = *any(baselines);
        const auto* task = FindBaselineTask(project(), baseline.id);
        const std::string id = task ? known.endsOf(*task) : baseline.id;
        const bool use = !baseline.enabled;
        if (done(controller->SetBaselineUse(baseline.id, use)))
            known.switched[id] = use;
    }

    // The network

    void importControls()
    {
        std::map<std::string, Triple> listed;
        for (int site = int(pick(3)); site < SiteCount; site += 2)
            if (const auto name = known.nameOf(site); !name.empty())
                listed[name] = PlaceOf(site);
        const auto file = folder.write("控制点.csv", ControlFile(listed)).toStdString();
        if (!listed.empty() && done(controller->ImportNetworkFile(file, true)))
            for (const auto& [name, place] : listed)
                known.controls[name] = place;
    }

    void adjust(AdjustmentMode mode)
    {
        auto result = Controller::RunAdjustment(project(), mode, controller->Revision(), {}, {},
                                                controller->ObservationQuality());
        if (!result.valid)
            return note(QString::fromStdString(result.message));
        EXPECT_TRUE(controller->AcceptResult(std::move(result)));
    }

    // The project's file

    void reopen()
    {
        known = saved.at(path);
        controller = std::make_unique<Controller>();
        ASSERT_EQ(controller->OpenProject(path), "");
        EXPECT_EQ(solvedTasks(), known.solved);
        followLibrary({});
    }

    void moveProject()
    {
        EXPECT_EQ(controller->SaveAs(path), "");
        known.solved = solvedTasks();
        const auto old = QFileInfo(QString::fromStdString(path)).path();
        const auto next = folder.path("搬到" + QString::number(++moves));
        controller = std::make_unique<Controller>();
        Require(QDir().rename(old, next), "not moved");
        saved.erase(path);
        path = next.toStdString() + "/网.vezevo";
        saved[path] = known;
        reopen();
    }

    /// What was saved before stays where it was, unless it is deleted: the new folder has all.
    void saveElsewhere()
    {
        const std::string before = path;
        path = folder.utf8Path(QString("另存%1/网.vezevo").arg(++moves));
        QDir().mkpath(QFileInfo(QString::fromStdString(path)).path());
        ASSERT_EQ(controller->SaveAs(path), "");
        if (oneIn(2)) {
            note("删除原文件夹");
            QFileInfo(QString::fromStdString(before)).dir().removeRecursively();
            saved.erase(before);
        }
    }

    ScriptedCacheWorker worker;
    AntennaModel antenna = Antenna; // as the library has it
    int sessions = 0, names = 0, moves = 0, sides = 0;
    int sites = SiteCount; // with those of the record points
};

TEST(ProjectWalk, CurrentResultsFollowFromWhatWasEntered)
{
    TakeWalks<ProjectDay>({.walks = 10, .steps = 20});
}

} // namespace
