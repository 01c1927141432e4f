#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"
#include "gnss/store/ProjectFile.h"
#include "jobs/Progress.h"
#include "tables/TableRecords.h"

namespace JqService {

/// What the GNSS program does with a network in more than one step: its adjustment, and its files
/// with the checks that they need. For single steps, call JqAlgorithm::Gnss and JqIO::Gnss. Any
/// number of threads may call, each with a project that nobody changes meanwhile; callbacks may be
/// empty and run on the calling thread. Whether a result is still current is the caller's business.
/// A returned text is the error, empty on success. Nothing is thrown.
class GnssAdjustmentService {
public:
    using Project = JqDomain::Gnss::Project;
    using AdjustmentResult = JqDomain::Gnss::AdjustmentResult;
    using CancelCallback = JqShared::CancelCallback;
    /// The latest raw checks, if any. They save the loop search while the baselines are the same.
    using SharedQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

    /// The result's `rawQuality` holds the checks that it used.
    static AdjustmentResult RunAdjustment(const Project& project,
                                          JqDomain::Gnss::AdjustmentMode mode,
                                          const CancelCallback& cancel = {},
                                          const JqShared::ProgressCallback& progress = {},
                                          SharedQuality quality = {});

    // Coordinates.

    static JqDomain::Gnss::Triple ConvertGeodetic(const JqDomain::Gnss::Triple& point,
                                                  bool toGeodetic,
                                                  const JqDomain::EllipsoidParameters& ellipsoid);
    /// The cells are the point pairs, eight texts each; the message counts the file's rows.
    static JqDomain::TableReadResult ReadPointPairTable(const std::string& path);
    [[nodiscard]] static std::string
    ValidateProjection(const JqDomain::GaussProjectionSettings& settings);
    /// Changes the project only on success.
    [[nodiscard]] static std::string ImportT47Settings(const std::string& path, Project& project);
    [[nodiscard]] static std::string ExportT47Settings(const std::string& path,
                                                       const Project& project);

    // Files. A project that is read or saved must pass the adjustment's input check.

    static JqDomain::Gnss::ProjectReadResult OpenProject(const std::string& path);
    /// Afterwards the project is what opening the file would give; a failure may spoil it.
    [[nodiscard]] static std::string SaveProject(const std::string& path, Project& project,
                                                 const JqIO::Gnss::SaveProgress& progress = {});
    /// Control points or baselines, in a fresh project.
    static JqDomain::Gnss::ProjectReadResult ImportTable(const std::string& path, bool controls);
    /// `planes` may be null. Throws once it is canceled.
    static std::string ReportHtml(const Project& project,
                                  const JqDomain::Gnss::ObservationQuality& quality,
                                  const std::vector<const AdjustmentResult*>& results,
                                  const JqDomain::Gnss::ProjectionPlaneResult* planes,
                                  const JqShared::CancelCallback& cancel = {});
    [[nodiscard]] static std::string WriteText(const std::string& path, const std::string& text);
    [[nodiscard]] static std::string
    ExportCoordinateCsv(const std::string& path, const Project& project,
                        const std::vector<JqDomain::Gnss::CoordinateRow>& rows, bool ppk);
};

} // namespace JqService
