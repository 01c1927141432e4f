// Edits of control points and baselines.
#include "Errors.h"
#include "FindRecord.h"
#include "gnss/GnssProjectController.h"
#include "gnss/NetworkFileImport.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/TaskPairing.h"
#include "gnss/conversion/ComputedTargets.h"
#include "text/NameList.h"

#include <set>

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

namespace {

bool HaveSameConstraint(const ControlPoint& left, const ControlPoint& right)
{
    const auto inputs = [](const ControlPoint& point) {
        return std::tie(point.coordinate, point.use, point.horizontalSigma, point.verticalSigma,
                        point.horizontal, point.vertical, point.automaticWeight);
    };
    return inputs(left) == inputs(right) && left.HasKnownPosition() == right.HasKnownPosition();
}

/// All of it follows the network, except a position that the user has typed for the station.
ControlPoint ControlPointFromRow(const Project& project, const CoordinateRow& row)
{
    ControlPoint point;
    point.id = row.name;
    point.coordinate = *row.xyz;
    point.automaticWeight = true;
    point.source = AddedControlSource + row.source;
    point.precisionSource = AutomaticPrecisionSource;
    FollowCoordinate(project, point);
    point.hasTarget = point.targetHorizontal = row.plane.has_value();
    point.hasComputedPosition = row.source != "用户定义";
    point.hasComputedPlace = point.hasComputedHeight = point.hasTarget;
    return point;
}

/// Returns the ids that were there.
std::set<std::string> RemoveBaselines(Project& project, const std::set<std::string>& ids)
{
    std::set<std::string> removed;
    for (const BaselineTask& task : project.tasks) {
        if (ids.contains(task.id)) {
            removed.insert(task.id);
            project.deletedTasks.push_back(
                {task.fromFile, task.toFile, task.startGps, task.endGps});
        }
    }
    for (const Baseline& baseline : project.importedBaselines) {
        if (ids.contains(baseline.id))
            removed.insert(baseline.id);
    }
    const auto isListed = [&](const auto& record) { return ids.contains(record.id); };
    std::erase_if(project.tasks, isListed);
    std::erase_if(project.importedBaselines, isListed);
    return removed;
}

} // namespace

void ControlConstraintBatch::ApplyTo(ControlPoint& point) const
{
    if (horizontal || vertical) {
        const bool holds = JqAlgorithm::Gnss::IsConstraint(point);
        point.horizontal = horizontal.value_or(holds && point.horizontal);
        point.vertical = vertical.value_or(holds && point.vertical);
        point.use = point.horizontal || point.vertical ? ControlPointUse::Weighted
                                                       : ControlPointUse::Excluded;
    }
    if (point.hasTarget) {
        point.targetHorizontal = targetHorizontal.value_or(point.targetHorizontal);
        point.targetVertical =
            point.hasTargetHeight && targetVertical.value_or(point.targetVertical);
    }
}

std::string GnssProjectController::SetControlPoint(std::size_t index, ControlPoint edited)
{
    const ControlPoint& stored = m_project.controls.at(index);
    edited.id = stored.id;
    return Edit([&](ProjectRecord& project) {
        const bool moved = edited.coordinate != stored.coordinate;
        JqAlgorithm::Gnss::MarkGivenTarget(project.controls, stored, edited);
        if (moved) {
            FollowCoordinate(project, edited);
            edited.source = "手工输入";
            edited.hasComputedPosition = false;
        }
        project.controls[index] = edited;
        return Change{"修改控制点约束：" + edited.id,
                      HaveSameConstraint(stored, edited) ? Reach::Targets : Reach::Inputs,
                      Saving::Later};
    });
}

std::string GnssProjectController::SetControlConstraints(const ControlConstraintBatch& batch)
{
    return Edit([&](ProjectRecord& project) {
        for (ControlPoint& point : project.controls)
            batch.ApplyTo(point);
        const bool onlyTargets =
            std::ranges::equal(project.controls, m_project.controls, HaveSameConstraint);
        return Change{"批量修改控制点约束", onlyTargets ? Reach::Targets : Reach::Inputs,
                      Saving::Later};
    });
}

std::string GnssProjectController::AddControlFromStation(const std::string& name)
{
    return Edit([&](ProjectRecord& project) -> std::optional<Change> {
        if (std::ranges::count(project.controls, name, &ControlPoint::id))
            return {};
        const auto& rows = StationCoordinateRows();
        const auto row = std::ranges::find(rows, name, &CoordinateRow::name);
        Require(row != rows.end(), "站点不存在");
        Require(row->position || !row->adjusted,
                "该站点只有相对坐标，无法添加为控制点。请先把任一站点的概略经纬度和大地高"
                "作为四列控制点导入，再执行自由网平差");
        Require(row->position.has_value(),
                "该站点没有可用的绝对坐标，无法添加为控制点。请先执行自由网平差");
        Require(row->height.has_value(),
                "该站点没有三维平差成果，或平差时未约束高程，无法添加为控制点。"
                "请先执行自由网平差或约束高程的三维平差");
        project.controls.push_back(ControlPointFromRow(project, *row));
        JqAlgorithm::Gnss::FollowNetwork(Result(AdjustmentMode::Free).points, project);
        return Change{"从站点添加控制点：" + name, Reach::Inputs, Saving::Later};
    });
}

std::string GnssProjectController::RemoveControlPoints(const Ids& names)
{
    return Edit([&](ProjectRecord& project) -> std::optional<Change> {
        const std::set<std::string> listed(names.begin(), names.end());
        if (!std::erase_if(project.controls,
                           [&](const auto& point) { return listed.contains(point.id); }))
            return {};
        return Change{"从控制点删除：" + JqShared::ListNames(names, "点"), Reach::Inputs,
                      Saving::Later};
    });
}

std::string GnssProjectController::SetBaselineUse(const std::string& id, bool enabled)
{
    return Edit([&](ProjectRecord& project) {
        if (BaselineTask* task = JqAlgorithm::Gnss::FindBaselineTask(project, id)) {
            task->adjustmentManual = true;
            task->result.enabled = enabled;
        } else if (Baseline* imported =
                       JqShared::FindRecord(project.importedBaselines, &Baseline::id, id)) {
            imported->enabled = enabled;
        }
        return Change{(enabled ? "启用基线：" : "停用基线：") + id, Reach::Nothing, Saving::Later};
    });
}

std::size_t GnssProjectController::DeleteBaselines(const Ids& ids)
{
    std::set<std::string> removed;
    const std::string error = Edit([&](ProjectRecord& project) -> std::optional<Change> {
        removed = RemoveBaselines(project, {ids.begin(), ids.end()});
        if (removed.empty())
            return {};
        JqAlgorithm::Gnss::PairBaselineTasks(project);
        std::string list;
        for (const std::string& id : removed)
            list += (list.empty() ? "" : "、") + id;
        return Change{"删除基线：" + list};
    });
    return error.empty() ? removed.size() : 0;
}

std::string GnssProjectController::ImportNetworkFile(const std::string& path, bool controlPoints,
                                                     JqDomain::TableNotes* notes)
{
    return Edit([&](ProjectRecord& project) -> std::optional<Change> {
        const auto read = TakeNetworkFile(project, path, controlPoints);
        if (notes)
            *notes = read;
        if (project == m_project)
            return {};
        ApplySuggestedCentralMeridian(project);
        return Change{(controlPoints ? "导入控制点：" : "导入基线：") + path, Reach::Inputs,
                      Saving::Later};
    });
}

} // namespace JqWorkflow
