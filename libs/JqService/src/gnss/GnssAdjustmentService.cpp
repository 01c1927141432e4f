#include "gnss/GnssAdjustmentService.h"

#include "ErrorText.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/T47ParameterService.h"
#include "files/TextFile.h"
#include "gnss/LocalFrame.h"
#include "gnss/adjustment/AdjustmentInput.h"
#include "gnss/adjustment/ConstrainedAdjustment.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/CoordinateSystemExchange.h"
#include "gnss/conversion/ParameterConversion.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/imports/NetworkImport.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/QualityStandards.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/quality/ResultComparisons.h"
#include "gnss/quality/ResultGrading.h"
#include "gnss/screening/ControlResiduals.h"
#include "tables/LocalTableFileRepository.h"
#include "text/Utf8.h"

namespace JqService {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using JqShared::ErrorTextOf;
using Service = GnssAdjustmentService;
namespace Compute = JqAlgorithm::Gnss;
namespace Files = JqIO::Gnss;

namespace {

ProjectReadResult Validated(ProjectReadResult read)
{
    if (!read.success)
        return read;
    const std::string fault = Compute::ValidateAdjustmentInput(read.project);
    return fault.empty() ? std::move(read) : JqShared::Failed<ProjectReadResult>(fault);
}

/// Older projects kept only the geocentric form of the control points that came from a table.
void RestoreGeodeticInputs(Project& project)
{
    for (ControlPoint& control : project.controls) {
        if (!control.hasGeodeticInput && !control.originalFields[0].empty()) {
            control.geodeticInput =
                Compute::ToGeodetic(control.coordinate, project.sourceEllipsoid);
            control.hasGeodeticInput = true;
        }
    }
}

} // namespace

AdjustmentResult Service::RunAdjustment(const Project& project, AdjustmentMode mode,
                                        const CancelCallback& cancel,
                                        const JqShared::ProgressCallback& progress,
                                        SharedQuality quality)
{
    return Compute::RunConstrainedAdjustment(project, mode, {cancel, progress}, quality);
}

Service::SharedQuality Service::EvaluateObservationQuality(const Project& project,
                                                           const SharedQuality& previous)
{
    return Compute::CheckRawObservations(project, previous);
}

QualityCheckSet Service::RecheckAdjustment(const Project& project, const AdjustmentResult& result)
{
    return Compute::RecheckAdjustmentResult(project, result);
}

const std::vector<QualityStandardChoice>& Service::QualityStandards()
{
    return Compute::QualityStandardCatalogue();
}

ParameterConversionResult Service::CheckControlPoints(const Project& project,
                                                      const CancelCallback& cancel,
                                                      const SharedQuality& quality)
{
    return Compute::CheckControlPointsBeforeAdjustment(project, cancel, quality);
}

ControlScreeningResult Service::ControlResiduals(const Project& project,
                                                 const CancelCallback& cancel,
                                                 const SharedQuality& quality)
{
    return Compute::ComputeControlResiduals(project, cancel, quality);
}

SevenParameterResult Service::CalculateFreeNetworkSevenParameters(
    const Project& project, const AdjustmentResult& freeResult, const CancelCallback& cancel)
{
    return Compute::ComputeFreeNetworkSevenParameters(project, freeResult, cancel);
}

void Service::FillTargetCoordinates(const Project& project, AdjustmentResult& result)
{
    Compute::AttachPlaneCoordinates(project, result);
}

std::optional<double> Service::SuggestCentralMeridian(const Project& project)
{
    return Compute::SuggestCentralMeridian(project);
}

const std::vector<ComparisonDefinition>& Service::ComparisonDefinitions()
{
    return Compute::ComparisonDefinitionTable();
}

ResultComparison Service::ComparisonRows(const Project& project,
                                         const ComparisonDefinition& definition,
                                         const std::vector<AdjustedPoint>& left,
                                         const std::vector<AdjustedPoint>& right)
{
    return Compute::CompareResults(project, definition, left, right);
}

std::vector<BaselineGeometryRow> Service::BaselineGeometry(const Project& project)
{
    return Compute::BaselineGeometry(project);
}

std::vector<CoordinateRow> Service::CoordinateRows(const Project& project,
                                                   const AdjustmentResult* result)
{
    return Compute::CoordinateRows(project, result);
}

Triple Service::ConvertGeodetic(const Triple& point, bool toGeodetic,
                                const EllipsoidParameters& ellipsoid)
{
    return toGeodetic ? Compute::ToGeodetic(point, ellipsoid)
                      : Compute::ToGeocentric(point, ellipsoid);
}

FreeNetworkConversionResult
Service::ConvertFreeNetworkParameters(const Project& project, const AdjustmentResult& freeResult,
                                      const CancelCallback& cancel)
{
    return Compute::ConvertFreeNetworkParameters(project, freeResult, cancel);
}

CommonPointTable Service::CommonPointsFromControlPoints(const Project& project)
{
    return Compute::CommonPointsFromControlPoints(project);
}

T47CalculationResult Service::ConvertParametersFromTable(const Project& project,
                                                         CommonPointFitKind kind)
{
    return Compute::ConvertParametersFromTable(project, kind);
}

TableReadResult Service::ReadPointPairTable(const std::string& path)
{
    using JqAlgorithm::CoordinatePairKind;
    TableReadResult table = JqIO::LocalTableFileRepository::Read(path);
    if (!table.success)
        return table;
    auto pairs = JqAlgorithm::ParsePointPairRows(table.cells, CoordinatePairKind::Undecided,
                                                 CoordinatePairKind::Plane);
    table.cells = std::move(pairs.rows);
    table.rows = int(table.cells.size());
    table.columns = table.cells.empty() ? 0 : int(table.cells.front().size());
    table.message = JqAlgorithm::PointPairSummaryText(pairs.counts);
    return table;
}

PlaneFitParameters Service::InvertFourParameters(const PlaneFitParameters& forward)
{
    return JqDomain::InvertFourParameters(forward);
}

ProjectionPlaneResult Service::CalculateProjectionPlanes(const Project& project,
                                                         const AdjustmentResult& source,
                                                         bool segment, bool onePointOneDirection,
                                                         const CancelCallback& cancel)
{
    return Compute::CalculateProjectionPlanes(project, source, segment, onePointOneDirection,
                                              cancel);
}

std::string Service::ValidateCoordinateSettings(const Project& project)
{
    return Compute::ValidateCoordinateSettings(project);
}

std::string Service::ValidateEllipsoid(const EllipsoidParameters& ellipsoid)
{
    return JqDomain::ValidateEllipsoid(ellipsoid);
}

std::string Service::ValidateProjection(const GaussProjectionSettings& settings)
{
    return ValidateProjectionSettings(settings, false);
}

std::string Service::ImportT47Settings(const std::string& path, Project& project)
{
    return ErrorTextOf([&] {
        const auto loaded = T47ParameterService::LoadParameterFile(path);
        Require(loaded.success, loaded.message);
        Compute::ApplyT47Settings(loaded.parameters, project);
    });
}

std::string Service::ExportT47Settings(const std::string& path, const Project& project)
{
    return ErrorTextOf([&] {
        const auto saved =
            T47ParameterService::SaveParameterFile(path, Compute::MakeT47Settings(project));
        Require(saved.success, saved.message);
    });
}

ProjectReadResult Service::OpenProject(const std::string& path)
{
    ProjectReadResult read = Files::ProjectFromJson(path);
    RestoreGeodeticInputs(read.project);
    return Validated(std::move(read));
}

std::string Service::SaveProject(const std::string& path, Project& project,
                                 const Files::SaveProgress& progress)
{
    const std::string fault = Compute::ValidateAdjustmentInput(project);
    if (!fault.empty())
        return fault;
    std::string error = Files::SaveProject(path, project, progress);
    RestoreGeodeticInputs(project);
    return error;
}

ProjectReadResult Service::ImportTable(const std::string& path, bool controls)
{
    return Validated(controls ? Files::ImportControlPointTable(path)
                              : Files::ImportNetworkData(path));
}

std::string Service::ExportExampleData(const std::string& folder)
{
    return Files::WriteExampleData(folder);
}

std::string Service::WriteText(const std::string& path, const std::string& text)
{
    return JqIO::WriteTextFile(ToQString(path), text).toStdString();
}

std::string Service::ExportComparisonCsv(const std::string& path,
                                         const ResultComparison& comparison)
{
    return Files::ExportComparisonCsv(path, comparison);
}

std::string Service::ExportParameterConversion(const std::string& path,
                                               const FreeNetworkConversionResult& result)
{
    return Files::ExportParameterConversion(path, result);
}

std::string Service::ExportOnePointOneDirection(const std::string& folder, const Project& project,
                                                const ProjectionPlaneResult& result)
{
    return Files::ExportOnePointOneDirection(folder, project, result);
}

std::string Service::ExportCoordinateCsv(const std::string& path, const Project& project,
                                         const std::vector<CoordinateRow>& rows, bool ppk)
{
    const std::string text = Files::BuildCoordinateCsv(project, rows, ppk);
    if (text.empty())
        return "没有当前有效的坐标成果可导出";
    return JqIO::WriteTextFile(ToQString(path), text, true).toStdString();
}

bool Service::HasExportableCoordinates(const Project& project,
                                       const std::vector<CoordinateRow>& rows, bool ppk)
{
    return Files::HasExportableCoordinates(project, rows, ppk);
}

} // namespace JqService
