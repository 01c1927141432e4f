#include "coordinates/CoordinateTransformService.h"

#include "Errors.h"
#include "coordinates/PointTables.h"
#include "tables/LocalTableFileRepository.h"
#include "tables/TableFileWriter.h"

namespace JqService {

using namespace JqDomain;

TableReadResult CoordinateTransformService::ReadTable(const std::string& path,
                                                      std::optional<CoordinateKind> kind)
{
    return JqIO::LocalTableFileRepository::ReadPoints(path, kind);
}

PointTableResult CoordinateTransformService::ConvertTable(const PointTableRequest& request,
                                                          TextRows rows)
{
    return Guarded<PointTableResult>(
        [&] { return JqAlgorithm::ConvertPointRows(request, std::move(rows)); });
}

FileWriteResult CoordinateTransformService::SaveTable(const std::string& path, const TextRows& rows)
{
    return Guarded<FileWriteResult>([&] { return JqIO::WriteTableFile(path, rows); });
}

} // namespace JqService
