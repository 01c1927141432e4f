#pragma once

#include "gnss/AntennaHeights.h"
#include "gnss/ControllerRecords.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/GnssProcessingService.h"
#include "gnss/flights/DronePhotoStatus.h"

#include <QSharedData>

#include <cstdint>

namespace JqWorkflow {

/// The one owner and writer of the open GNSS project, with the results computed from it.
///
/// Every change raises `Revision` by one and adds a line to the project's change log. A result is
/// current only while it carries that number: a change stamps the results that don't depend on it
/// anew, and leaves the others behind, stored but stale.
///
/// An edit is all or nothing. It returns the user's error text (also kept in `LastError`), which is
/// empty on success; after an error the project, the counters and the log are as they were. An edit
/// that "saves" writes the project's file at once, if there is one. Only an index or a mode out of
/// range throws (std::out_of_range).
///
/// What a job brings may have taken hours, and isn't dropped because the disk is full or another
/// window has saved: then it stays as an unsaved change, and `LastError` says why.
///
/// Use an object on one thread. The static members touch none: a job calls them with copies and
/// the counter of its start, and hands the outcome to the matching `Accept…`. References and
/// pointers that are handed out last until the next change, acceptance, save or assignment.
/// Copies are independent, and cheap enough for a job to work on one.
class GnssProjectController {
public:
    using ProjectRecord = JqDomain::Gnss::Project;
    using AdjustmentMode = JqDomain::Gnss::AdjustmentMode;
    using AdjustmentResult = JqDomain::Gnss::AdjustmentResult;
    using CancelCallback = JqShared::CancelCallback;
    using Ids = std::vector<std::string>;

    /// An empty project without a file; both counters are 1.
    GnssProjectController();

    const ProjectRecord& Project() const { return m_project; }
    std::uint64_t Revision() const { return m_revision; }
    /// Whether something was changed since the project was opened or last saved, be it by an edit.
    bool HasUnsavedChanges() const { return m_hasUnsavedChanges; }
    /// Raised only by changes of what the adjustment reads.
    std::uint64_t ObservationRevision() const { return m_observationRevision; }
    /// Of the latest edit, open or save; empty when that succeeded or was merely out of date.
    const std::string& LastError() const { return m_lastError; }

    // ---- Opening and saving

    /// Reads and checks a project; never throws. `preview` gets it early, still unchecked.
    static OpenedProject
    LoadProjectForOpen(const std::string& path, const CancelCallback& cancel = {},
                       const std::function<void(const std::string& step)>& progress = {},
                       const std::function<void(const ProjectRecord&)>& preview = {});
    /// Replaces the project and drops all results. False for a failed load or another revision.
    bool AcceptOpenedProject(OpenedProject opened, std::uint64_t revision);
    [[nodiscard]] std::string OpenProject(const std::string& path);
    /// Saves an empty project that is named after the file, and opens it.
    [[nodiscard]] std::string CreateProject(const std::string& path);
    /// Also the plain save, with the project's own path. It is no change: the revision stays.
    [[nodiscard]] std::string SaveAs(const std::string& path);

    // ---- Results. The stored ones may be stale or not valid: ask `HasCurrent…`.

    const AdjustmentResult& Result(AdjustmentMode mode) const;
    bool HasCurrentResult(AdjustmentMode mode) const;
    enum class Wanted { Any, Spatial }; // spatial: in three dimensions, with heights to be used
    /// Of the valid results, current or not; null when there is none.
    const AdjustmentResult* LastAccepted(Wanted wanted = Wanted::Any) const;
    /// To be judged beside the project: with the present `ObservationQuality`.
    AdjustmentResult LastAcceptedOrEmpty() const;
    /// The three-dimensional result accepted last, if it is current and positioned; else null.
    const AdjustmentResult* LatestResult() const;
    /// Tells that result from every other one of this project; 0 when there is none.
    std::uint64_t LatestResultStamp() const;
    /// Of the current weighted and rigid results the one accepted later, or null.
    const AdjustmentResult* CurrentConstrainedResult() const;
    const JqDomain::Gnss::SevenParameterResult& SevenParameterResult() const;
    bool HasCurrentSevenParameters() const;
    const JqDomain::Gnss::ControlScreeningResult& ScreeningResult() const;
    bool HasCurrentScreening() const;
    /// Never stale: a change either stamps it anew or empties it.
    const JqDomain::Gnss::ParameterConversionResult& PlanarScreeningResult() const;
    /// Null unless it is current and comes from the `LatestResult`.
    const JqDomain::Gnss::ProjectionPlaneResult* CurrentPlaneResult() const;

    /// Repeated baselines and loops among the enabled baselines; never null. Jobs take this one.
    const SharedQuality& ObservationQuality() const { return m_observationQuality; }
    /// The same among all fixed task results and the imported baselines; never null.
    const SharedQuality& ProcessingQuality() const { return m_processingQuality; }
    /// The processing quality, and the checks of that mode's result while it is current.
    const JqDomain::Gnss::QualityCheckSet& QualityChecks(AdjustmentMode mode) const;

    // ---- Jobs. A stale input gives a result that isn't valid and says so.

    static AdjustmentResult RunAdjustment(const ProjectRecord& project, AdjustmentMode mode,
                                          std::uint64_t revision, const CancelCallback& cancel = {},
                                          const JqShared::ProgressCallback& progress = {},
                                          const SharedQuality& quality = {});
    static JqDomain::Gnss::SevenParameterResult
    ComputeSevenParameters(const ProjectRecord& project, const AdjustmentResult& freeResult,
                           std::uint64_t revision, const CancelCallback& cancel = {});
    /// `source` is the `LatestResult`, and `sourceStamp` the `LatestResultStamp`.
    static JqDomain::Gnss::ProjectionPlaneResult
    ComputePlanes(const ProjectRecord& project, const AdjustmentResult& source,
                  std::uint64_t revision, std::uint64_t sourceStamp, bool segment,
                  bool onePointOneDirection, const CancelCallback& cancel = {});
    /// The window keeps this result itself.
    static JqDomain::Gnss::FreeNetworkConversionResult
    ComputeParameterConversion(const ProjectRecord& project, const AdjustmentResult& freeResult,
                               std::uint64_t revision, const CancelCallback& cancel = {});
    static JqDomain::Gnss::ControlScreeningResult
    ComputeScreening(const ProjectRecord& project, std::uint64_t observationRevision,
                     const CancelCallback& cancel = {}, const SharedQuality& quality = {});
    static JqDomain::Gnss::ParameterConversionResult
    ComputePlanarScreening(const ProjectRecord& project, std::uint64_t revision,
                           const CancelCallback& cancel = {}, const SharedQuality& quality = {});

    // Each refuses what is cancelled or out of date, and then changes nothing. The two screenings
    // are stored even when they aren't valid, for the sake of their message.

    /// A constrained result also installs the free result that it carries, if none is current.
    /// Control points follow the free network, which may raise the revision.
    bool AcceptResult(AdjustmentResult result);
    bool AcceptSevenParameterResult(JqDomain::Gnss::SevenParameterResult result);
    bool AcceptScreeningResult(JqDomain::Gnss::ControlScreeningResult result);
    bool AcceptPlanarScreeningResult(JqDomain::Gnss::ParameterConversionResult result);
    /// The project takes the run's settings, which may raise the revision.
    bool AcceptPlaneResult(JqDomain::Gnss::ProjectionPlaneResult result);

    // ---- Edits of settings and network. Only `DeleteBaselines` saves.

    /// Takes from `edited` the name, datum, limits, standard, coordinate system and common points.
    [[nodiscard]] std::string UpdateSettings(const ProjectRecord& edited);
    [[nodiscard]] std::string
    UpdatePlaneSettings(const JqDomain::Gnss::ProjectionPlaneSettings& settings);
    /// The point keeps its name. A target that was computed from its coordinate moves with that.
    [[nodiscard]] std::string SetControlPoint(std::size_t index,
                                              JqDomain::Gnss::ControlPoint edited);
    [[nodiscard]] std::string SetControlConstraints(const ControlConstraintBatch& batch);
    /// With the coordinates of its row in `StationCoordinateRows`; refuses one without a height.
    [[nodiscard]] std::string AddControlFromStation(const std::string& name);
    [[nodiscard]] std::string RemoveControlPoints(const Ids& names);
    /// Of a task, too, whose result takes part or not by the user's choice from then on.
    [[nodiscard]] std::string SetBaselineUse(const std::string& id, bool enabled);
    /// Removes tasks and baselines for good, and returns how many ids that were. On 0, `LastError`
    /// tells a failure from no match.
    [[nodiscard]] std::size_t DeleteBaselines(const Ids& ids);
    /// Adds a file's baselines or control points; known points take its coordinates.
    [[nodiscard]] std::string ImportNetworkFile(const std::string& path, bool controlPoints,
                                                JqDomain::TableNotes* notes = nullptr);

    // ---- Observation import. A job calls GnssProcessingService::Import and then the static step
    // on its copy of the project.

    [[nodiscard]] static std::string
    SaveImportedProject(ProjectRecord& project, const JqIO::Gnss::SaveProgress& progress = {});
    /// False for another revision, or with a `LastError`. What isn't saved yet waits for a save.
    [[nodiscard]] bool ApplyObservationImport(ProjectRecord imported, std::uint64_t revision,
                                              bool alreadySaved);

    // ---- Edits of observations and stations. All save, and outdate the tasks that they touch.

    [[nodiscard]] std::string DeleteObservations(const Ids& fileIds);
    /// The file with the id of `edited`. `relocate` takes its path too, if the content is the same.
    [[nodiscard]] std::string UpdateObservationFile(const JqDomain::Gnss::ObservationFile& edited,
                                                    bool relocate);
    /// `mode` is an `ObservationMode`.
    [[nodiscard]] std::string SetObservationMode(const Ids& fileIds, const std::string& mode);
    [[nodiscard]] std::string SetObservationAntennaModel(const Ids& fileIds,
                                                         const JqDomain::Gnss::AntennaModel& model);
    /// What has no value stays as each file has it.
    [[nodiscard]] std::string
    BatchUpdateObservations(const Ids& fileIds, const std::optional<std::string>& mode,
                            const std::optional<JqDomain::Gnss::AntennaModel>& model,
                            std::optional<JqService::Gnss::AntennaHeightMethod> method,
                            std::optional<double> height);
    /// `recordIndex` counts from 1; 0 is a kinematic file without record points.
    [[nodiscard]] std::string RenameKinematicRecordPoint(const std::string& fileId, int recordIndex,
                                                         const std::string& name);
    [[nodiscard]] std::string EditRecordPoint(const std::string& fileId, int recordIndex,
                                              const std::string& name,
                                              std::optional<double> height);
    [[nodiscard]] std::string SetStationGeodetic(const std::string& name, double latitude,
                                                 double longitude, double height);

    // ---- Baseline tasks. RunBaselineBatch (BaselineBatch.h) solves them.

    /// Saves. With `allTasks` the ids aren't needed, and the settings become the project's own.
    [[nodiscard]] std::string
    SaveProcessingSettings(const Ids& taskIds, const JqDomain::Gnss::ProcessingSettings& settings,
                           bool allTasks);
    [[nodiscard]] std::string SetTaskProcessingEnabled(const std::string& taskId, bool enabled);
    /// `action` is "enable", "disable", "exclude", "restore" or "keep-only"; times are GPS seconds.
    [[nodiscard]] std::string EditSatellitePeriods(const std::string& taskId,
                                                   const std::string& satellite,
                                                   const std::string& action, double start,
                                                   double end);
    [[nodiscard]] std::string
    SetObservationSelections(const std::string& taskId,
                             const std::vector<JqDomain::Gnss::ObservationSelection>& selections);
    /// Takes all results as one change, and saves if it can. False for another revision, or when
    /// they can't be taken. Drop the results afterwards: they keep their tasks locked.
    [[nodiscard]] bool
    AcceptBatchResults(const std::vector<JqDomain::Gnss::BaselineProcessingResult>& results,
                       std::uint64_t revision);

    /// Of an imported baseline.
    JqDomain::Gnss::BaselineQualityAssessment
    BaselineQuality(const JqDomain::Gnss::Baseline& baseline) const;
    JqDomain::Gnss::BaselineQualityAssessment
    BaselineQuality(const JqDomain::Gnss::BaselineTask& task) const;
    /// The file with the position that it has as a base, and where that comes from. An empty record
    /// for an unknown id.
    JqDomain::Gnss::ObservationFile PpkBaseObservation(const std::string& fileId,
                                                       std::string* sourceText = nullptr) const;
    std::vector<JqDomain::Gnss::PpkTrajectory> LoadPpkTrajectories() const;

    // ---- Drone flights. The edits save, and leave all results current.

    [[nodiscard]] std::string ImportDroneFlight(const std::vector<std::string>& mrkPaths);
    /// An empty `taskId` leaves the flight without a trajectory.
    [[nodiscard]] std::string SetFlightTrajectory(std::size_t flight, const std::string& taskId,
                                                  const std::string& photoDirectory);
    /// With its photos' positions. Files on disk stay.
    [[nodiscard]] std::string RemoveDroneFlight(std::size_t flight);
    /// Why photos can't be computed, or else the tasks that must be processed first.
    [[nodiscard]] std::string CheckDronePhotoInputs(Ids& taskIds) const;
    /// Takes the flights of a job's project, and saves if it can. False for another revision.
    [[nodiscard]] bool SaveDronePhotos(const ProjectRecord& computed, std::uint64_t revision);
    /// A line for each base that is only roughly placed, and shifts the photos.
    std::vector<std::string> RoughBaseWarnings() const;
    JqDomain::Gnss::DronePhotoFlags DronePhotoState() const;
    std::string FlightStatusText(const JqDomain::Gnss::DroneFlight& flight) const;

    // ---- Tables and exports. An export returns its error text, and writes nothing that is stale.

    /// From the result accepted last, and heights that it doesn't hold from the three-dimensional
    /// one before it. Each row's source names them, and says which are stale ("（待重算）").
    const std::vector<JqDomain::Gnss::CoordinateRow>& StationCoordinateRows() const;
    /// Horizontal distance and height difference of every baseline, in project order.
    std::vector<JqDomain::Gnss::BaselineGeometryRow> NetworkStations() const;
    /// `definition` counts in JqAlgorithm::Gnss::ComparisonDefinitionTable. What must be computed
    /// first, in that order.
    std::vector<JqDomain::Gnss::ComparisonSource>
    MissingComparisonSources(std::size_t definition) const;
    JqDomain::Gnss::ResultComparison ComparisonRows(std::size_t definition) const;
    /// Those of the free, the constrained and the two-dimensional result that are current.
    std::vector<const AdjustmentResult*> ReportedResults() const;
    /// A report that is canceled throws.
    std::string ReportHtml(const CancelCallback& cancel = {}) const;

    bool HasExportableCoordinates(CoordinateExportKind kind) const;
    [[nodiscard]] std::string ExportCoordinates(const std::string& path,
                                                CoordinateExportKind kind) const;
    [[nodiscard]] std::string ExportReport(const std::string& path) const;
    [[nodiscard]] std::string ExportComparison(const std::string& path,
                                               std::size_t definition) const;
    [[nodiscard]] std::string
    ExportParameterConversion(const std::string& path,
                              const JqDomain::Gnss::FreeNetworkConversionResult& result) const;
    [[nodiscard]] std::string ExportOnePointOneDirection(const std::string& folder) const;

    // ---- For the coordinate dialog, which edits a copy and ends with `UpdateSettings`.

    /// On the open project's source ellipsoid.
    JqDomain::Gnss::Triple ConvertGeodetic(const JqDomain::Gnss::Triple& point,
                                           bool toGeodetic) const;
    /// The open project's control points as common points.
    JqDomain::Gnss::CommonPointTable ProjectControlPoints() const;

private:
    static constexpr std::size_t ModeCount = 4;

    /// How far a change reaches. Each step outdates all that the steps before it do.
    enum class Reach {
        Nothing,
        Planes,      // the projection planes
        Settings,    // the planar screening
        Targets,     // the two-dimensional result
        Adjustments, // the other results and the seven parameters
        Inputs,      // the control screening; raises the observation revision
    };
    enum class Saving { Later, Now, Done };

    struct Change {
        std::string text; // for the change log
        Reach reach = Reach::Inputs;
        Saving saving = Saving::Now;
    };

    /// Changes a working copy and says how, or returns nothing. What leaves the project as it was
    /// is no change, whatever is returned. Refuses by throwing the user's message.
    using EditStep = std::function<std::optional<Change>(ProjectRecord&)>;

    struct Adjustments : QSharedData {
        std::array<AdjustmentResult, ModeCount> results{};
    };

    struct Results {
        QSharedDataPointer<Adjustments> adjustments{new Adjustments}; // they are large
        std::array<std::uint64_t, ModeCount> stamps{}; // order of acceptance; 0: never
        std::uint64_t acceptCounter = 0;
        JqDomain::Gnss::SevenParameterResult sevenParameters{};
        JqDomain::Gnss::ControlScreeningResult screening{};
        JqDomain::Gnss::ParameterConversionResult planarScreening{};
        JqDomain::Gnss::ProjectionPlaneResult planes{};
    };

    /// What every refresh of the window asks for, kept until project or results change.
    struct Answers {
        std::array<std::shared_ptr<const JqDomain::Gnss::QualityCheckSet>, ModeCount>
            qualityChecks{};
        std::shared_ptr<const std::vector<JqDomain::Gnss::CoordinateRow>> coordinateRows{};
        std::array<std::optional<bool>, 2> exportable{};
    };

    /// Runs `work`, and makes what it throws the last error.
    std::string Try(const std::function<void()>& work);
    std::string Edit(const EditStep& step);
    /// The edit that a job ends with.
    bool EditAtRevision(std::uint64_t revision, const EditStep& step);
    /// The same for one that is kept even if it can't be saved.
    bool KeepAtRevision(std::uint64_t revision, const EditStep& step);
    /// Checks and saves `next`, and only then makes it the project. Throws before that, if at all.
    void CommitChange(ProjectRecord next, const Change& change);
    void RecordChange(Reach reach);
    bool StaysCurrent(AdjustmentMode mode, Reach reach) const;
    void StoreResult(AdjustmentResult result);
    void ShareFreeNetworkResult();
    void ApplySettings(const ProjectRecord& edited);
    /// Outdates the tasks of files that the edit has changed, and renews tasks and approximate
    /// stations. Tasks that a wrong type or name has removed come back with the right one, as the
    /// user had set them.
    void FollowChangedFiles(ProjectRecord& project);

    ProjectRecord m_project;
    std::vector<JqDomain::Gnss::BaselineTask> m_removedTasks; // see FollowChangedFiles
    SharedQuality m_observationQuality;
    SharedQuality m_processingQuality;
    Results m_results;
    std::uint64_t m_revision = 1;
    bool m_hasUnsavedChanges = false;
    std::uint64_t m_observationRevision = 1;
    std::string m_lastError;
    mutable Answers m_answers;
    mutable JqService::Gnss::DroneSignatureCache m_droneSignatures;
};

} // namespace JqWorkflow
