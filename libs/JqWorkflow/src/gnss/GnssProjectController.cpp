// The life of the project, and the one way in which it changes.
#include "gnss/GnssProjectController.h"

#include "ErrorText.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/RecordPointPositions.h"
#include "gnss/baselines/PpkTrajectories.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/conversion/ComputedTargets.h"
#include "gnss/quality/RawObservationChecks.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

namespace {

constexpr char OpenCanceledText[] = "打开已取消";

/// Attachments are judged by their caches: the files that they came from may be long gone.
void ValidateStoredSettings(ProcessingSettings settings)
{
    settings.receiverAntennaFile.clear();
    settings.satelliteAntennaFile.clear();
    settings.preciseFiles.clear();
    RequireNoError(JqAlgorithm::Gnss::ValidateProcessingSettings(settings));
}

void VerifyCaches(Project& project, const JqShared::CancelCallback& cancel,
                  const std::function<void(const std::string&)>& progress)
{
    const auto report = [&](const JqService::ImportProgress& step) {
        if (progress && !step.text.empty())
            progress(step.text);
    };
    const std::string error =
        JqService::GnssProcessingService::EnsureCache(project, cancel, report, true);
    JqShared::ThrowIfCanceled(cancel);
    RequireNoError(error);
}

SharedQuality OrEmpty(SharedQuality quality)
{
    return quality ? std::move(quality) : std::make_shared<const ObservationQuality>();
}

std::vector<std::string_view> EnabledBaselineIds(const Project& project)
{
    std::vector<std::string_view> ids;
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project)) {
        if (baseline->enabled)
            ids.push_back(baseline->id);
    }
    return ids;
}

/// Moves a result that is kept on to the next revision, and empties any other.
template <class Result>
void CarryOrClear(Result& result, bool keep, std::uint64_t revision)
{
    if (keep && result.revision == revision)
        ++result.revision;
    else
        result = {};
}

} // namespace

GnssProjectController::GnssProjectController()
    : m_observationQuality(JqAlgorithm::Gnss::CheckRawObservations(m_project)),
      m_processingQuality(JqAlgorithm::Gnss::EvaluateObservationQuality(m_project))
{
}

OpenedProject
GnssProjectController::LoadProjectForOpen(const std::string& path, const CancelCallback& cancel,
                                          const std::function<void(const std::string&)>& progress,
                                          const std::function<void(const ProjectRecord&)>& preview)
{
    const auto begin = [&](const char* step) {
        JqShared::ThrowIfCanceled(cancel);
        if (progress)
            progress(step);
    };
    auto outcome = Guarded<OpenedProject>([&] {
        begin("正在读取工程");
        ProjectReadResult read = GnssAdjustmentService::OpenProject(path);
        Require(read.success, read.message);
        OpenedProject opened{.project = std::move(read.project)};
        ProjectRecord& project = opened.project;
        ValidateStoredSettings(project.processingSettings);
        if (preview) {
            JqShared::ThrowIfCanceled(cancel);
            preview(project);
        }
        begin("正在检查观测缓存");
        VerifyCaches(project, cancel, progress);
        begin("正在恢复基线状态");
        opened.processingQuality = JqService::Gnss::RefreshTasksOnOpen(project, true);
        ApplySuggestedCentralMeridian(project);
        begin("正在检核基线数据");
        opened.observationQuality =
            JqAlgorithm::Gnss::CheckRawObservations(project, opened.processingQuality);
        begin("正在加载 PPK 轨迹");
        opened.trajectories = JqService::Gnss::LoadPpkTrajectories(project, cancel);
        begin("正在准备工程视图");
        opened.success = true;
        return opened;
    });
    if (outcome.canceled)
        outcome.message = OpenCanceledText;
    return outcome;
}

bool GnssProjectController::AcceptOpenedProject(OpenedProject opened, std::uint64_t revision)
{
    if (!opened.success || revision != m_revision)
        return false;
    m_project = std::move(opened.project);
    m_removedTasks.clear();
    m_observationQuality = OrEmpty(std::move(opened.observationQuality));
    m_processingQuality = OrEmpty(std::move(opened.processingQuality));
    m_results = {};
    m_droneSignatures = {};
    m_lastError.clear();
    m_hasUnsavedChanges = false;
    AddToHistory(m_project, "打开工程，成果需重新计算");
    RecordChange(Reach::Inputs);
    return true;
}

std::string GnssProjectController::OpenProject(const std::string& path)
{
    return Try([&] {
        OpenedProject opened = LoadProjectForOpen(path);
        Require(opened.success, opened.message);
        Require(AcceptOpenedProject(std::move(opened), m_revision), "工程版本已变化，未打开工程");
    });
}

std::string GnssProjectController::CreateProject(const std::string& path)
{
    return Try([&] {
        ProjectRecord project;
        project.name = QFileInfo(ToQString(path)).completeBaseName().toStdString();
        RequireNoError(GnssAdjustmentService::SaveProject(path, project));
        RequireNoError(OpenProject(path));
    });
}

std::string GnssProjectController::SaveAs(const std::string& path)
{
    return Try([&] {
        ProjectRecord saved = m_project;
        RequireNoError(GnssAdjustmentService::SaveProject(path, saved));
        m_project = std::move(saved);
        m_hasUnsavedChanges = false;
        m_answers = {};
    });
}

std::string GnssProjectController::Try(const std::function<void()>& work)
{
    return m_lastError = JqShared::ErrorTextOf(work);
}

std::string GnssProjectController::Edit(const EditStep& step)
{
    return Try([&] {
        ProjectRecord next = m_project;
        if (const auto change = step(next); change && next != m_project)
            CommitChange(std::move(next), *change);
    });
}

bool GnssProjectController::EditAtRevision(std::uint64_t revision, const EditStep& step)
{
    m_lastError.clear();
    return revision == m_revision && Edit(step).empty();
}

bool GnssProjectController::KeepAtRevision(std::uint64_t revision, const EditStep& step)
{
    if (!EditAtRevision(revision, step))
        return false;
    if (!m_project.projectFilePath.empty())
        (void)SaveAs(m_project.projectFilePath); // leaves its error in m_lastError
    return true;
}

void GnssProjectController::CommitChange(ProjectRecord next, const Change& change)
{
    JqAlgorithm::Gnss::FollowNetwork({}, next); // settings may have changed
    JqService::Gnss::InvalidateChangedKinematicTasks(next);
    JqAlgorithm::Gnss::EvaluateAdjustmentParticipation(next);
    FollowRecordPointBaselines(next);
    // Both come back as they are while the baselines and the grade are the same.
    auto observed = JqAlgorithm::Gnss::CheckRawObservations(next, m_observationQuality);
    // The two mostly check the same baselines, so one search for loops serves both.
    auto processed = JqAlgorithm::Gnss::UpdateTaskQualityIssues(
        next, observed == m_observationQuality ? m_processingQuality : observed);
    // An edit of anything may take a task's baseline out of the network, or bring one in.
    const bool sameNetwork = EnabledBaselineIds(m_project) == EnabledBaselineIds(next);
    const Reach reach = sameNetwork ? change.reach : Reach::Inputs;
    if (change.saving != Saving::Done)
        AddToHistory(next, change.text);
    const bool saves = change.saving == Saving::Now && !next.projectFilePath.empty();
    if (saves)
        RequireNoError(GnssAdjustmentService::SaveProject(next.projectFilePath, next));

    m_project = std::move(next);
    m_observationQuality = std::move(observed);
    m_processingQuality = std::move(processed);
    m_hasUnsavedChanges = !saves && change.saving != Saving::Done;
    RecordChange(reach);
}

void GnssProjectController::RecordChange(Reach reach)
{
    if (HasCurrentSevenParameters() && StaysCurrent(AdjustmentMode::Free, reach))
        ++m_results.sevenParameters.revision;
    for (AdjustmentResult& result : m_results.adjustments->results) {
        if (result.valid && StaysCurrent(result.mode, reach))
            ++result.revision;
    }
    CarryOrClear(m_results.planes, reach < Reach::Planes, m_revision);
    CarryOrClear(m_results.planarScreening, reach < Reach::Settings, m_revision);
    ++m_revision;
    if (reach == Reach::Inputs) {
        ++m_observationRevision;
        m_results.screening = {};
    }
    ShareFreeNetworkResult();
    m_answers = {};
}

bool GnssProjectController::StaysCurrent(AdjustmentMode mode, Reach reach) const
{
    const Reach outdating =
        mode == AdjustmentMode::TwoDimensional ? Reach::Targets : Reach::Adjustments;
    return reach < outdating && HasCurrentResult(mode);
}

} // namespace JqWorkflow
