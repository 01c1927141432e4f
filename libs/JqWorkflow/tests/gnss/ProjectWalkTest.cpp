#include "ControllerFixtures.h"
#include "Walk.h"

#include "Errors.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/BaselineBatch.h"
#include "gnss/ScriptedCacheWorker.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/baselines/TaskParticipation.h"

#include <QDir>

#include <cmath>

using namespace JqAlgorithm::Gnss;
using JqService::Gnss::AntennaHeightMethod;
using JqShared::Require;

namespace {

constexpr int SiteCount = 6;
const AntennaModel Antenna{.id = "CHC/X13",
                           .name = "X13",
                           .manufacturer = "CHC",
                           .bottomToPhaseCenter = 0.125,
                           .slantRadius = 0.1};

Triple GeodeticOf(int site)
{
    return {30.5 + 0.011 * (site % 3) + 0.002 * site, 114.3 + 0.013 * (site / 3), 30. + 9 * site};
}
Triple PlaceOf(int site)
{
    return ToGeocentric(GeodeticOf(site), {});
}
Triple UpAt(int site)
{
    const auto [latitude, longitude, height] = GeodeticOf(site);
    return ToGeocentric({latitude, longitude, height + 1}, {}) - PlaceOf(site);
}

/// A receiver on a site for one session, and the file that it wrote.
struct Recording {
    int site = 0;
    int session = 0;
    double height = 0; // true, of the phase centre
    double inHeader = 0;
    std::string path;
};

/// What the surveyor knows of the project.
struct Knowledge {
    struct File {
        std::size_t recording;
        std::string station;
        double height; // as it was entered
        bool typed = false;
    };
    std::map<std::string, File> files; // by id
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
        const auto orbits =
            folder.write("原始/day.24p",
                         line("     3.04           N                   M", "RINEX VERSION / TYPE") +
                             line("", "END OF HEADER"));
        worker.offer(orbits.toStdString());
        import({orbits.toStdString()});
        importSession();
        importSession();
        solve(FindLeftOutBaselines(project()).solvable);
        saved = known;
        addSteps();
    }

private:
    const Project& project() const { return controller->Project(); }
    bool done(const std::string& error)
    {
        note(QString::fromStdString(error));
        return error.empty();
    }

    void addSteps()
    {
        step("导入观测", 5, [this] { importSession(); });
        step("再次导入观测", [this] { importAgain(); });
        step("改正文件头的天线高，再导入", 2, [this] { correctHeader(); });
        step("改量高", 4, [this] { measureAgain(); });
        step("改点号", 2, [this] { rename(); });
        step("删除观测", [this] {
            if (const auto* file = anyFile()) {
                const std::string id = file->id;
                if (done(controller->DeleteObservations({id})))
                    known.files.erase(id);
            }
        });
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

    const ObservationFile* anyFile()
    {
        return project().files.empty() ? nullptr : &project().files[pick(project().files.size())];
    }

    // Observations

    static QByteArray line(const QString& content, const QByteArray& label)
    {
        return content.toUtf8().leftJustified(60) + label + "\n";
    }

    void write(Recording& recording)
    {
        const auto place = PlaceOf(recording.site);
        const auto epoch = [&](int hour) {
            return QString::asprintf("> 2024 04 %02d %02d 00  0.0000000  0  1\n",
                                     1 + recording.session, hour)
                       .toUtf8() +
                   "G05  21000000.123\n";
        };
        const QByteArray bytes =
            line("     3.04           O                   M", "RINEX VERSION / TYPE") +
            line("S" + QString::number(recording.site), "MARKER NAME") +
            line(QString::asprintf("%14.4f%14.4f%14.4f", place[0], place[1], place[2]),
                 "APPROX POSITION XYZ") +
            line(QString::asprintf("%14.4f%14.4f%14.4f", recording.inHeader, 0., 0.),
                 "ANTENNA: DELTA H/E/N") +
            line("", "END OF HEADER") + epoch(2) + epoch(3);
        recording.path =
            folder
                .write(QString("原始/第%1天/S%2.24o").arg(recording.session).arg(recording.site),
                       bytes)
                .toStdString();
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
        if (import({recording.path}) && !entry.typed)
            entry.height = recording.inHeader;
    }

    void measureAgain()
    {
        const auto* file = anyFile();
        if (!file)
            return;
        auto& entry = known.files.at(file->id);
        const double height = recordings[entry.recording].height + (oneIn(4) ? 0.1 : 0);
        const double bottom = height - *Antenna.bottomToPhaseCenter;
        const auto [method, taped] = any(std::array{
            std::pair(AntennaHeightMethod::PhaseCenter, height),
            std::pair(AntennaHeightMethod::Bottom, bottom),
            std::pair(AntennaHeightMethod::Slant, std::hypot(bottom, *Antenna.slantRadius))});
        note(QString::fromStdString(entry.station));
        auto edited = *file;
        JqService::Gnss::ApplyMeasuredAntennaHeight(edited, &Antenna, method, taped, true);
        if (done(controller->UpdateObservationFile(edited, false))) {
            entry.height = height;
            entry.typed = true;
        }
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

    // Baselines

    /// Between the marks, as the solver gives it for these antenna heights.
    Triple vectorOf(const BaselineTask& task, double fromHeight, double toHeight) const
    {
        const auto& from = recordings[known.files.at(task.fromFile).recording];
        const auto& to = recordings[known.files.at(task.toFile).recording];
        const double noise = 2e-4 * std::sin(from.site + 7. * to.site + 3. * from.session);
        return PlaceOf(to.site) + (to.height - toHeight) * UpAt(to.site) - PlaceOf(from.site) -
               (from.height - fromHeight) * UpAt(from.site) + Triple{noise, -noise, noise};
    }

    void solve(const std::vector<std::string>& ids)
    {
        std::vector<BaselineProcessingResult> results;
        for (const auto& id : ids) {
            const BaselineTask& task = *FindBaselineTask(project(), id);
            const auto height = [&](const std::string& file) {
                return FindObservationFile(project(), file)->antennaDelta[2];
            };
            results.push_back(SolutionOf(
                project(), task,
                GoodSolution(vectorOf(task, height(task.fromFile), height(task.toFile)))));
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
        QString text = "#frame=CGCS2000\n#epoch=2024\nid,x,y,z,mode,sigma_h,sigma_v,horizontal,"
                       "vertical,source,precision_source\n";
        std::map<std::string, Triple> listed;
        for (int site = int(pick(3)); site < SiteCount; site += 2) {
            const auto name = nameOf(site);
            if (name.empty())
                continue;
            const auto place = PlaceOf(site);
            listed[name] = place;
            text += QString("%1,%2,%3,%4,weighted,0.005,0.01,1,1,,\n")
                        .arg(QString::fromStdString(name))
                        .arg(place[0], 0, 'f', 4)
                        .arg(place[1], 0, 'f', 4)
                        .arg(place[2], 0, 'f', 4);
        }
        const auto file = folder.write("控制点.csv", text.toUtf8()).toStdString();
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
        for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::Weighted})
            if (controller->HasCurrentResult(mode))
                checkResult(controller->Result(mode));
        if (!controller->HasUnsavedChanges())
            saved = known;
    }

    void checkFiles()
    {
        EXPECT_EQ(project().files.size(), known.files.size());
        for (const auto& [id, entry] : known.files) {
            const auto* file = FindObservationFile(project(), id);
            ASSERT_TRUE(file) << entry.station;
            EXPECT_EQ(file->station, entry.station);
            expectNear("天线高 " + entry.station, file->antennaDelta[2], entry.height, 1e-4);
        }
    }

    void checkBaselines()
    {
        for (const BaselineTask& task : project().tasks) {
            EXPECT_FALSE(known.deleted.contains(task.id)) << task.id << " is back";
            if (!HasCurrentResult(task))
                continue;
            const auto truth = vectorOf(task, known.files.at(task.fromFile).height,
                                        known.files.at(task.toFile).height);
            expectNear("基线 " + task.id, Length(task.result.delta - truth), 0, 2e-4);
            const auto choice = known.switched.find(task.id);
            EXPECT_EQ(task.adjustmentEnabled, choice == known.switched.end() || choice->second)
                << task.id << ' ' << task.adjustmentReason;
        }
    }

    /// Where all heights that take part are right, the points are, too.
    void checkResult(const AdjustmentResult& result)
    {
        std::map<std::string, int> sites;
        for (const auto& [id, entry] : known.files) {
            sites[entry.station] = recordings[entry.recording].site;
            if (std::abs(entry.height - recordings[entry.recording].height) > 2e-4)
                return;
        }
        Triple shift{};
        if (result.mode == AdjustmentMode::Free)
            for (const auto& point : result.points)
                shift = shift + (1. / double(result.points.size())) *
                                    (point.xyz - PlaceOf(sites.at(point.name)));
        for (const auto& point : result.points)
            expectNear("成果 " + point.name,
                       Length(point.xyz - PlaceOf(sites.at(point.name)) - shift), 0, 0.002);
    }

    TempFolder folder;
    ScriptedCacheWorker worker;
    std::string path = folder.utf8Path("甲工程/网.vezevo");
    std::unique_ptr<Controller> controller = std::make_unique<Controller>();
    std::vector<Recording> recordings;
    Knowledge known, saved;
    int sessions = 0, names = 0, moves = 0;
};

TEST(ProjectWalk, CurrentResultsFollowFromWhatWasEntered)
{
    TakeWalks<ProjectDay>({.walks = 10, .steps = 20});
}

} // namespace
