#include "raster/DomCoordinateTransformService.h"

#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "raster/DomCoordinateTransformer.h"

namespace DeVozService {

using namespace JqDomain;

DomCoordinateTransformResult
DomCoordinateTransformService::Transform(const DomCoordinateTransformRequest& request,
                                         DomProgressCallback progress,
                                         JqShared::CancelCallback canceled)
{
    DomCoordinateTransformRequest complete = request;
    if (!request.parametersLoaded && !request.t47FilePath.empty()) {
        const T47ParameterFileResult loaded =
            JqIO::MemoryT47ParameterFileRepository::Load(request.t47FilePath);
        if (!loaded.success || !loaded.parameters.IsUsable())
            return {.inputPath = request.inputPath,
                    .outputPath = request.outputPath,
                    .message = loaded.message.empty() ? "T47 参数文件加载失败" : loaded.message};
        complete.parameters = loaded.parameters;
        complete.parametersLoaded = true;
    }
    return DeVozIO::DomCoordinateTransformer::Transform(complete, std::move(progress),
                                                        std::move(canceled));
}

} // namespace DeVozService
