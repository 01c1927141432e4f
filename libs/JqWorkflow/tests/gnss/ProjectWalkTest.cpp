#include "ControllerFixtures.h"
#include "Walk.h"

#include "Errors.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/BaselineBatch.h"
#include "gnss/ScriptedCacheWorker.h"
#include "gnss/VisitedSites.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/baselines/TaskParticipation.h"
#include "tables/LocalTableFileRepository.h"

#include <QDir>

#include <cmath>

using namespace JqAlgorithm::Gnss;
using namespace VisitedSites;
using JqService::Gnss::AntennaHeightMethod;
using JqShared::Require;

namespace {

/// What the surveyor knows of the project.
struct Knowledge {
    struct File {
        std::size_t recording;
        std::string station;
        double height; // as it was entered
        std::optional<std::pair<AntennaHeightMethod, double>> taped = {};
    };
    std::map<std::string, File> files; // by id
    std::map<std::string, std::vector<RecordPoint>> rovers;
    std::map<std::string, ImportedBaseline> imported;
    std::map<std::string, bool> switched;
    std::set<std::string> deleted;
    std::map<std::string, Triple> controls;
};

/// The life of a project: observations come, are corrected, renamed and removed, baselines solved
/// and switched, networks adjusted, and the project saved, moved and reopened. What is shown as
/// current must follow from what was entered, and nothing entered may get lost.
class ProjectDay : public Walk {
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
        saved = known;
        addSteps();
    }

private:
    const Project& project() const { return controller->Project(); }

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
        step("不保存就重开", [this] {
            known = saved;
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

    bool import(const std::vector<std::string>& paths)
    {
        Project next = project();
        if (!done(JqService::GnssProcessingService::Import(next, paths, {}, {}, {}, {}, "自动")) ||
            !done(Controller::SaveImportedProject(next)))
            return false;
        EXPECT_TRUE(
            controller->ApplyObservationImport(std::move(next), controller->Revision(), true));
        return true;
    }

    void importSession()
    {
        const std::size_t first = recordings.size();
        const int absent = int(pick(SiteCount));
        std::vector<std::string> paths;
        for (int i = 1; i < 5; ++i) {
            Recording recording{.site = (absent + i) % SiteCount, .session = sessions};
            recording.height = 1.3 + 0.001 * double(pick(500));
            recording.inHeader = recording.height + (oneIn(20) ? 0.1 : 0);
            write(recording);
            paths.push_back(recording.path);
            recordings.push_back(recording);
        }
        ++sessions;
        if (!import(paths))
            return;
        for (std::size_t i = first; i < recordings.size(); ++i) {
            const auto file =
                std::ranges::find(project().files, recordings[i].path, &ObservationFile::path);
            ASSERT_NE(file, project().files.end());
            known.files[file->id] = {i, file->station, recordings[i].inHeader};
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
        auto& entry = known.files.at(file->id);
        Recording& recording = recordings[entry.recording];
        recording.inHeader = recording.height;
        write(recording);
        if (import({recording.path}) && !entry.taped)
            entry.height = recording.inHeader;
    }

    void measureAgain()
    {
        const auto* file = anyFile();
        if (!file)
            return;
        auto& entry = known.files.at(file->id);
        const double height = recordings[entry.recording].height + (oneIn(4) ? 0.1 : 0);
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

    /// In the library; the project follows where a height was taped to the antenna.
    void correctAntenna()
    {
        const auto before = antenna;
        antenna.bottomToPhaseCenter = any(std::array{0.125, 0.125, 0.14});
        if (antenna == before)
            return;
        for (const auto& [model, ids] :
             JqService::Gnss::FindCorrectedAntennas(project().files, {before}, {antenna}))
            ASSERT_TRUE(done(controller->SetObservationAntennaModel(ids, model)));
        for (auto& [id, entry] : known.files)
            if (entry.taped)
                entry.height = phaseCentre(entry.taped->first, entry.taped->second);
        for (auto& [id, points] : known.rovers)
            for (RecordPoint& point : points)
                point.height = phaseCentre(AntennaHeightMethod::Bottom, point.pole);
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
        const int site = recordings[known.files.at(any->id).recording].site;
        const std::string name = "G" + std::to_string(++names) + "-" + std::to_string(site);
        note(QString::fromStdString(any->station + "→" + name));
        for (auto& [id, entry] : known.files) {
            if (recordings[entry.recording].site != site)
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
        if (recordings.empty())
            return;
        const int session = recordings[pick(recordings.size())].session;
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
            const auto fromName = nameOf(from), toName = nameOf(to);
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

    Stay stayOf(const std::string& file, int recordIndex) const
    {
        if (const auto rover = known.rovers.find(file); rover != known.rovers.end())
            return rover->second.at(recordIndex - 1);
        const auto& entry = known.files.at(file);
        const Recording& recording = recordings[entry.recording];
        return {recording.site, StartOfSession(recording.session), 3600, recording.height,
                entry.height};
    }

    /// Between the marks, as the solver gives it for these antenna heights.
    Triple vectorOf(const BaselineTask& task, double fromHeight, double toHeight) const
    {
        const Stay from = stayOf(task.fromFile, 0), to = stayOf(task.toFile, task.recordIndex);
        const double noise = 2e-4 * std::sin(from.site + 7. * to.site + to.start);
        return PlaceOf(to.site) + (to.truth - toHeight) * UpAt(to.site) - PlaceOf(from.site) -
               (from.truth - fromHeight) * UpAt(from.site) + Triple{noise, -noise, noise};
    }
    Triple vectorOf(const BaselineTask& task) const
    {
        return vectorOf(task, stayOf(task.fromFile, 0).height,
                        stayOf(task.toFile, task.recordIndex).height);
    }

    /// Where the base of a record point is taken to stand.
    Triple baseOf(const BaselineTask& task) const
    {
        const auto& base = known.files.at(task.fromFile);
        const auto control = known.controls.find(base.station);
        return control == known.controls.end() ? recordings[base.recording].approximatePlace()
                                               : control->second;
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
                           GoodSolution(vectorOf(task, height(task.fromFile, 0),
                                                 height(task.toFile, task.recordIndex)))));
        }
        EXPECT_TRUE(results.empty() ||
                    controller->AcceptBatchResults(results, controller->Revision()))
            << controller->LastError();
    }

    void switchBaseline()
    {
        if (project().baselines.empty())
            return;
        const auto index = pick(project().baselines.size());
        const auto& baseline = project().baselines[index];
        const std::string id = baseline.id;
        const bool use = !baseline.enabled;
        if (done(controller->SetBaselineUse(index, use)))
            known.switched[id] = use;
    }

    // The network

    std::string nameOf(int site) const
    {
        for (const auto& [id, entry] : known.files)
            if (recordings[entry.recording].site == site)
                return entry.station;
        return {};
    }

    void importControls()
    {
        std::map<std::string, Triple> listed;
        for (int site = int(pick(3)); site < SiteCount; site += 2)
            if (const auto name = nameOf(site); !name.empty())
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
        controller = std::make_unique<Controller>();
        ASSERT_EQ(controller->OpenProject(path), "");
    }

    void moveProject()
    {
        EXPECT_EQ(controller->SaveAs(path), "");
        const auto old = QFileInfo(QString::fromStdString(path)).path();
        const auto next = folder.path("搬到" + QString::number(++moves));
        controller = std::make_unique<Controller>();
        Require(QDir().rename(old, next), "not moved");
        path = next.toStdString() + "/网.vezevo";
        reopen();
    }

    // The checks

    void check() override
    {
        checkFiles();
        checkBaselines();
        for (const auto& [name, place] : known.controls) {
            const auto point = std::ranges::find(project().controls, name, &ControlPoint::id);
            ASSERT_NE(point, project().controls.end()) << name;
            expectNear("控制点 " + name, Length(point->coordinate - place), 0, 2e-4);
        }
        if (heightsAreRight()) { // then the points are, too
            for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::Weighted})
                if (controller->HasCurrentResult(mode))
                    checkResult(controller->Result(mode));
        }
        checkRecordPoints();
        checkRecordPointFile();
        if (!controller->HasUnsavedChanges())
            saved = known;
    }

    void checkFiles()
    {
        EXPECT_EQ(project().files.size(), known.files.size() + known.rovers.size());
        for (const auto& [id, entry] : known.files) {
            const auto* file = FindObservationFile(project(), id);
            ASSERT_TRUE(file) << entry.station;
            EXPECT_EQ(file->station, entry.station);
            expectNear("天线高 " + entry.station, file->antennaDelta[2], entry.height, 1e-4);
        }
        for (const auto& [id, points] : known.rovers) {
            const auto* file = FindObservationFile(project(), id);
            ASSERT_TRUE(file && file->occupations.size() == points.size()) << id;
            for (std::size_t i = 0; i < points.size(); ++i) {
                EXPECT_EQ(file->occupations[i].station, points[i].name);
                expectNear("天线高 " + points[i].name, file->occupations[i].antennaDelta[2],
                           points[i].height, 1e-4);
            }
        }
    }

    void checkBaselines()
    {
        for (const BaselineTask& task : project().tasks) {
            EXPECT_FALSE(known.deleted.contains(task.id)) << task.id << " is back";
            const Stay stay = stayOf(task.toFile, task.recordIndex);
            expectNear("起始 " + task.id, task.startGps - RawFileMaker::WeekStart, stay.start, 0);
            expectNear("时长 " + task.id, task.endGps - task.startGps, stay.length, 0);
            if (!HasCurrentResult(task))
                continue;
            expectNear("基线 " + task.id, Length(task.result.delta - vectorOf(task)), 0, 2e-4);
            if (task.recordIndex > 0)
                expectNear("基站坐标 " + task.id,
                           Length(ToGeocentric(task.result.ppkBaseGeodetic, {}) - baseOf(task)), 0,
                           0.001);
            const auto choice = known.switched.find(task.id);
            EXPECT_EQ(task.adjustmentEnabled, choice == known.switched.end() || choice->second)
                << task.id << ' ' << task.adjustmentReason;
        }
        for (const auto& [id, entry] : known.imported) {
            const auto baseline = std::ranges::find(project().baselines, id, &Baseline::id);
            ASSERT_NE(baseline, project().baselines.end()) << id;
            EXPECT_EQ(std::tie(baseline->from, baseline->to),
                      std::tie(entry.fromName, entry.toName));
            expectNear("导入的基线 " + id, Length(baseline->delta - entry.side), 0, 2e-4);
        }
    }

    bool heightsAreRight() const
    {
        for (const auto& [id, entry] : known.files)
            if (std::abs(entry.height - recordings[entry.recording].height) > 2e-4)
                return false;
        return true;
    }

    std::map<std::string, Triple> placesByName() const
    {
        std::map<std::string, Triple> places;
        for (const auto& [id, entry] : known.imported) {
            places[entry.fromName] = PlaceOf(entry.from);
            places[entry.toName] = PlaceOf(entry.to);
        }
        for (const auto& [id, entry] : known.files)
            places[entry.station] = PlaceOf(recordings[entry.recording].site);
        for (const auto& [id, points] : known.rovers)
            for (const RecordPoint& point : points) // a wrong height moves it alone
                places[point.name] =
                    PlaceOf(point.site) + (point.truth - point.height) * UpAt(point.site);
        return places;
    }

    void checkResult(const AdjustmentResult& result)
    {
        const auto places = placesByName();
        for (const auto& point : result.points)
            ASSERT_TRUE(places.contains(point.name)) << point.name;
        Triple shift{};
        if (result.mode == AdjustmentMode::Free)
            for (const auto& point : result.points)
                shift = shift +
                        (1. / double(result.points.size())) * (point.xyz - places.at(point.name));
        for (const auto& point : result.points)
            expectNear("成果 " + point.name, Length(point.xyz - places.at(point.name) - shift), 0,
                       0.002);
    }

    /// Outside a network, a record point lies where one of its baselines takes it from the base.
    void checkRecordPoints()
    {
        std::map<std::string, std::vector<Triple>> solved;
        std::set<std::string> unsolved;
        for (const BaselineTask& task : project().tasks) {
            if (task.recordIndex == 0)
                continue;
            if (!HasCurrentResult(task))
                unsolved.insert(task.to);
            else if (task.adjustmentEnabled)
                solved[task.to].push_back(baseOf(task) + vectorOf(task));
        }
        for (const auto& row : controller->StationCoordinateRows()) {
            if (row.adjusted)
                continue;
            const auto distance = [&](const Triple& place) {
                return Length(row.xyz.value() - place);
            };
            if (const auto found = solved.find(row.name); found != solved.end()) {
                expectNear("记录点 " + row.name,
                           distance(std::ranges::min(found->second, {}, distance)), 0, 0.002);
            } else if (unsolved.contains(row.name) && row.source.starts_with("PPK")) {
                EXPECT_TRUE(row.source.ends_with("（待重算）")) << row.name << ' ' << row.source;
            }
        }
    }

    /// It has each point's antenna height, too: taped to the bottom, and that of the phase centre.
    void checkRecordPointFile()
    {
        constexpr auto Points = JqWorkflow::CoordinateExportKind::PpkPoints;
        const auto csv = folder.utf8Path("记录点.csv");
        if (!controller->HasExportableCoordinates(Points))
            return;
        ASSERT_EQ(controller->ExportCoordinates(csv, Points), "");
        std::map<std::string, const RecordPoint*> named;
        for (const auto& [id, points] : known.rovers)
            for (const RecordPoint& point : points)
                named[point.name] = &point;
        const auto table = JqIO::LocalTableFileRepository::Read(csv);
        for (std::size_t row = 1; row < table.cells.size(); ++row) {
            const auto& cells = table.cells[row];
            const RecordPoint& point = *named.at(cells[0]);
            expectNear("导出的量高 " + point.name, std::stod(cells[8]), point.pole, 1e-4);
            expectNear("导出的天线高 " + point.name, std::stod(cells[9]), point.height, 1e-4);
        }
    }

    TempFolder folder;
    ScriptedCacheWorker worker;
    std::string path = folder.utf8Path("甲工程/网.vezevo");
    std::unique_ptr<Controller> controller = std::make_unique<Controller>();
    AntennaModel antenna = Antenna; // as the library has it
    std::vector<Recording> recordings;
    Knowledge known, saved;
    int sessions = 0, names = 0, moves = 0, sides = 0;
    int sites = SiteCount; // with those of the record points
};

TEST(ProjectWalk, CurrentResultsFollowFromWhatWasEntered)
{
    TakeWalks<ProjectDay>({.walks = 10, .steps = 20});
}

} // namespace
