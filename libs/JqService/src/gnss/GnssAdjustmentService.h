#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"
#include "gnss/QualityStandardRecords.h"
#include "gnss/store/ProjectFile.h"
#include "jobs/Progress.h"
#include "tables/TableRecords.h"

#include <optional>

namespace JqService {

/// Everything that the GNSS program does with a network: adjustment, checks, conversion, and its
/// files. It keeps no state, so any number of threads may call it, each with a project that nobody
/// changes meanwhile; callbacks may be empty and run on the calling thread. Whether a result is
/// still current is the caller's business. A returned text is the error, empty on success. Nothing
/// is thrown, except where that is said.
class GnssAdjustmentService {
public:
    using Project = JqDomain::Gnss::Project;
    using AdjustmentResult = JqDomain::Gnss::AdjustmentResult;
    using CancelCallback = JqShared::CancelCallback;
    /// The latest raw checks, if any. They save the loop search while the baselines are the same.
    using SharedQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

    // Adjustment and checks.

    /// The result's `rawQuality` holds the checks that it used.
    static AdjustmentResult RunAdjustment(const Project& project,
                                          JqDomain::Gnss::AdjustmentMode mode,
                                          const CancelCallback& cancel = {},
                                          const JqShared::ProgressCallback& progress = {},
                                          SharedQuality quality = {});
    /// Throws the user's message for invalid baselines.
    static SharedQuality EvaluateObservationQuality(const Project& project,
                                                    const SharedQuality& previous = {});
    /// The result's checks under the project's present standard and grade. Throws the user's
    /// message for a result that isn't valid or has other baselines.
    static JqDomain::Gnss::QualityCheckSet RecheckAdjustment(const Project& project,
                                                             const AdjustmentResult& result);
    static const std::vector<JqDomain::Gnss::QualityStandardChoice>& QualityStandards();
    static JqDomain::Gnss::ParameterConversionResult
    CheckControlPoints(const Project& project, const CancelCallback& cancel = {},
                       const SharedQuality& quality = {});
    static JqDomain::Gnss::ControlScreeningResult
    ControlResiduals(const Project& project, const CancelCallback& cancel = {},
                     const SharedQuality& quality = {});
    static JqDomain::Gnss::SevenParameterResult
    CalculateFreeNetworkSevenParameters(const Project& project, const AdjustmentResult& freeResult,
                                        const CancelCallback& cancel = {});
    static void FillTargetCoordinates(const Project& project, AdjustmentResult& result);
    static std::optional<double> SuggestCentralMeridian(const Project& project);

    // Comparisons and listings.

    static const std::vector<JqDomain::Gnss::ComparisonDefinition>& ComparisonDefinitions();
    /// `right` isn't read when the definition compares with the project's control points.
    static JqDomain::Gnss::ResultComparison
    ComparisonRows(const Project& project, const JqDomain::Gnss::ComparisonDefinition& definition,
                   const std::vector<JqDomain::Gnss::AdjustedPoint>& left,
                   const std::vector<JqDomain::Gnss::AdjustedPoint>& right);
    static std::vector<JqDomain::Gnss::BaselineGeometryRow>
    BaselineGeometry(const Project& project);
    /// `result` may be null.
    static std::vector<JqDomain::Gnss::CoordinateRow>
    CoordinateRows(const Project& project, const AdjustmentResult* result);

    // Coordinate conversion.

    static JqDomain::Gnss::Triple ConvertGeodetic(const JqDomain::Gnss::Triple& point,
                                                  bool toGeodetic,
                                                  const JqDomain::EllipsoidParameters& ellipsoid);
    static JqDomain::Gnss::FreeNetworkConversionResult
    ConvertFreeNetworkParameters(const Project& project, const AdjustmentResult& freeResult,
                                 const CancelCallback& cancel = {});
    static JqDomain::Gnss::CommonPointTable CommonPointsFromControlPoints(const Project& project);
    static JqDomain::T47CalculationResult
    ConvertParametersFromTable(const Project& project, JqDomain::Gnss::CommonPointFitKind kind);
    /// The cells are the point pairs, eight texts each; the message counts the file's rows.
    static JqDomain::TableReadResult ReadPointPairTable(const std::string& path);
    static JqDomain::PlaneFitParameters
    InvertFourParameters(const JqDomain::PlaneFitParameters& forward);
    static JqDomain::Gnss::ProjectionPlaneResult
    CalculateProjectionPlanes(const Project& project, const AdjustmentResult& source, bool segment,
                              bool onePointOneDirection, const CancelCallback& cancel = {});
    [[nodiscard]] static std::string ValidateCoordinateSettings(const Project& project);
    [[nodiscard]] static std::string
    ValidateEllipsoid(const JqDomain::EllipsoidParameters& ellipsoid);
    [[nodiscard]] static std::string
    ValidateProjection(const JqDomain::GaussProjectionSettings& settings);
    /// Changes the project only on success.
    [[nodiscard]] static std::string ImportT47Settings(const std::string& path, Project& project);
    [[nodiscard]] static std::string ExportT47Settings(const std::string& path,
                                                       const Project& project);

    // Files. A project that is read or saved must pass the adjustment's input check.

    static JqDomain::Gnss::ProjectReadResult OpenProject(const std::string& path);
    /// On success the project is what opening the file would give.
    [[nodiscard]] static std::string SaveProject(const std::string& path, Project& project,
                                                 const JqIO::Gnss::SaveProgress& progress = {});
    /// Control points or baselines, in a fresh project.
    static JqDomain::Gnss::ProjectReadResult ImportTable(const std::string& path, bool controls);
    [[nodiscard]] static std::string ExportExampleData(const std::string& folder);
    /// `planes` may be null.
    static std::string ReportHtml(const Project& project,
                                  const JqDomain::Gnss::ObservationQuality& quality,
                                  const std::vector<const AdjustmentResult*>& results,
                                  const JqDomain::Gnss::ProjectionPlaneResult* planes);
    [[nodiscard]] static std::string WriteText(const std::string& path, const std::string& text);
    [[nodiscard]] static std::string
    ExportComparisonCsv(const std::string& path,
                        const JqDomain::Gnss::ResultComparison& comparison);
    [[nodiscard]] static std::string
    ExportParameterConversion(const std::string& path,
                              const JqDomain::Gnss::FreeNetworkConversionResult& result);
    [[nodiscard]] static std::string
    ExportOnePointOneDirection(const std::string& folder, const Project& project,
                               const JqDomain::Gnss::ProjectionPlaneResult& result);
    [[nodiscard]] static std::string
    ExportCoordinateCsv(const std::string& path, const Project& project,
                        const std::vector<JqDomain::Gnss::CoordinateRow>& rows, bool ppk);
    static bool HasExportableCoordinates(const Project& project,
                                         const std::vector<JqDomain::Gnss::CoordinateRow>& rows,
                                         bool ppk);
};

} // namespace JqService
