#pragma once

#include "ControllerFixtures.h"
#include "ProjectKnowledge.h"
#include "Walk.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/import/CacheAssets.h"
#include "tables/LocalTableFileRepository.h"

using namespace JqAlgorithm::Gnss;
using namespace VisitedSites;

/// A walk through the life of a project. What is shown as current must follow from what the
/// surveyor knows, and nothing that was entered may get lost.
class ProjectWalk : public Walk {
protected:
    const Project& project() const { return controller->Project(); }

    /// As the project has it.
    static double quartersWithout(const BaselineTask& task)
    {
        const double quarter = (task.endGps - task.startGps) / 4;
        double count = 0;
        for (const ObservationSelection& satellite : task.observationSelections) {
            double seconds = satellite.enabled ? 0 : 4 * quarter;
            for (const auto& [start, end] : satellite.excluded)
                seconds += satellite.enabled ? end - start : 0;
            count += seconds / quarter;
        }
        return count;
    }

    void check() override
    {
        checkFiles();
        checkBaselines();
        for (const auto& [name, place] : known.controls) {
            const auto point = std::ranges::find(project().controls, name, &ControlPoint::id);
            ASSERT_NE(point, project().controls.end()) << name;
            expectNear("控制点 " + name, Length(point->coordinate - place), 0, 2e-4);
        }
        if (known.heightsAreRight()) { // then the points are, too
            for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::Weighted})
                if (controller->HasCurrentResult(mode))
                    checkResult(controller->Result(mode));
        }
        checkRecordPoints();
        checkRecordPointFile();
        if (!controller->HasUnsavedChanges()) {
            known.solved = solvedTasks();
            saved[path] = known;
        }
    }

    std::set<std::string> solvedTasks() const
    {
        std::set<std::string> solved;
        for (const BaselineTask& task : project().tasks)
            if (HasCurrentResult(task))
                solved.insert(task.id);
        return solved;
    }

    void checkFiles()
    {
        EXPECT_EQ(project().files.size(), known.files.size() + known.rovers.size());
        for (const auto& [id, entry] : known.files) {
            const auto* file = FindObservationFile(project(), id);
            ASSERT_TRUE(file) << entry.station;
            EXPECT_EQ(file->station, entry.station);
            EXPECT_FALSE(JqService::Gnss::HasDamagedCache(*file)) << file->status;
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
            const Stay stay = known.stayOf(task.toFile, task.recordIndex);
            expectNear("起始 " + task.id, task.startGps - RawFileMaker::WeekStart, stay.start, 0);
            expectNear("时长 " + task.id, task.endGps - task.startGps, stay.length, 0);
            expectNear("剔除的卫星 " + task.id, quartersWithout(task), known.quartersWithout(task),
                       0.01);
            if (!HasCurrentResult(task))
                continue;
            expectNear("基线 " + task.id, Length(task.result.delta - known.vectorOf(task)), 0,
                       2e-4);
            if (task.recordIndex > 0)
                expectNear(
                    "基站坐标 " + task.id,
                    Length(ToGeocentric(task.result.ppkBaseGeodetic, {}) - known.baseOf(task)), 0,
                    0.001);
            const auto choice = known.switched.find(known.endsOf(task));
            EXPECT_EQ(task.result.enabled, choice == known.switched.end() || choice->second)
                << task.id << ' ' << task.adjustmentReason;
        }
        for (const auto& [id, entry] : known.imported) {
            const auto baseline = std::ranges::find(project().importedBaselines, id, &Baseline::id);
            ASSERT_NE(baseline, project().importedBaselines.end()) << id;
            EXPECT_EQ(std::tie(baseline->from, baseline->to),
                      std::tie(entry.fromName, entry.toName));
            expectNear("导入的基线 " + id, Length(baseline->delta - entry.side), 0, 2e-4);
        }
    }

    void checkResult(const AdjustmentResult& result)
    {
        const auto places = known.placesByName();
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
            else if (task.result.enabled)
                solved[task.to].push_back(known.baseOf(task) + known.vectorOf(task));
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
    std::string path = folder.utf8Path("甲工程/网.vezevo");
    std::unique_ptr<Controller> controller = std::make_unique<Controller>();
    ProjectKnowledge known;
    std::map<std::string, ProjectKnowledge> saved; // by the project's path
};
