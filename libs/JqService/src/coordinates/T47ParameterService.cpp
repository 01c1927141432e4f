#include "coordinates/T47ParameterService.h"

#include "Errors.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/MemoryT47ControlPointRepository.h"
#include "coordinates/MemoryT47ParameterFileRepository.h"

#include <algorithm>

namespace JqService {

using namespace JqDomain;
using Algorithm = JqAlgorithm::LegacyT47ParameterAlgorithm;
using ControlPoints = JqIO::MemoryT47ControlPointRepository;
using ParameterFiles = JqIO::MemoryT47ParameterFileRepository;

T47CalculationResult T47ParameterService::Calculate(const T47CalculationRequest& request)
{
    return Guarded<T47CalculationResult>([&] {
        const auto& path = request.controlPointFilePath;
        if (std::ranges::any_of(request.points, &T47ControlPoint::enabled) ||
            (path.empty() && !request.useDefaultPoints))
            return Algorithm::Calculate(request);
        auto filled = request;
        filled.points = ControlPoints::Load(path);
        auto result = Algorithm::Calculate(filled);
        if (result.success && !path.empty())
            result.message += ", source=" + path;
        return result;
    });
}

T47ParameterFileResult T47ParameterService::LoadParameterFile(const std::string& path)
{
    return Guarded<T47ParameterFileResult>([&] { return ParameterFiles::Load(path); });
}

FileWriteResult T47ParameterService::SaveParameterFile(const T47ParameterSaveRequest& request)
{
    return Guarded<FileWriteResult>([&] { return ParameterFiles::Save(request); });
}

FileWriteResult T47ParameterService::SaveParameterFile(const std::string& path,
                                                       const T47ParameterSet& set)
{
    return SaveParameterFile({.path = path, .parameters = set});
}

T47TransformResult T47ParameterService::Transform(const T47TransformRequest& request)
{
    return Guarded<T47TransformResult>([&] {
        auto result = Algorithm::Transform(request);
        Require(UCoordinatePoint{result.x, result.y, result.z}.IsFinite(), "non-finite output");
        return result;
    });
}

} // namespace JqService
