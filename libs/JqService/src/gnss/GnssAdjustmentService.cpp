#include "gnss/GnssAdjustmentService.h"

#include "ErrorText.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/T47ParameterService.h"
#include "files/TextFile.h"
#include "gnss/LocalFrame.h"
#include "gnss/conversion/CoordinateSystemExchange.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/imports/NetworkImport.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/screening/ConstrainedAdjustment.h"
#include "tables/LocalTableFileRepository.h"
#include "tables/TableFileWriter.h"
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

Triple Service::ConvertGeodetic(const Triple& point, bool toGeodetic,
                                const EllipsoidParameters& ellipsoid)
{
    return toGeodetic ? Compute::ToGeodetic(point, ellipsoid)
                      : Compute::ToGeocentric(point, ellipsoid);
}

TableReadResult Service::ReadPointPairTable(const std::string& path)
{
    using JqAlgorithm::CoordinatePairKind;
    TableReadResult table =
        JqIO::LocalTableFileRepository::ReadPoints(path, CoordinateKind::Geodetic);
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

std::string Service::WriteText(const std::string& path, const std::string& text)
{
    return JqIO::ExportError(JqIO::SaveFile(ToQString(path), text)).toStdString();
}

std::string Service::ExportCoordinateCsv(const std::string& path, const Project& project,
                                         const std::vector<CoordinateRow>& rows, bool ppk)
{
    const std::string text = Files::BuildCoordinateCsv(project, rows, ppk);
    if (text.empty())
        return "没有当前有效的坐标成果可导出";
    return JqIO::ExportError(
               JqIO::SaveCsvText(ToQString(path), QByteArray::fromStdString(JqIO::Utf8Mark + text)))
        .toStdString();
}

} // namespace JqService
