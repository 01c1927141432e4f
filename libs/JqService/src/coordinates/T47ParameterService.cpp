#include "coordinates/T47ParameterService.h"

#include "Errors.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/MemoryT47ControlPointRepository.h"
#include "coordinates/MemoryT47ParameterFileRepository.h"

#include <algorithm>

namespace JqService {

using namespace JqDomain;

T47ParameterService::T47ParameterService()
    : m_algorithm(std::make_unique<JqAlgorithm::LegacyT47ParameterAlgorithm>()),
      m_controlPoints(std::make_unique<JqIO::MemoryT47ControlPointRepository>()),
      m_parameterFiles(std::make_unique<JqIO::MemoryT47ParameterFileRepository>())
{
}

T47ParameterService::~T47ParameterService() = default;

T47CalculationResult T47ParameterService::Calculate(const T47CalculationRequest& request) const
{
    return Guarded<T47CalculationResult>([&] {
        const auto& path = request.controlPointFilePath;
        if (std::ranges::any_of(request.points, &T47ControlPoint::enabled) ||
            (path.empty() && !request.useDefaultPoints))
            return m_algorithm->Calculate(request);
        auto filled = request;
        filled.points = m_controlPoints->Load(path);
        auto result = m_algorithm->Calculate(filled);
        if (result.success && !path.empty())
            result.message += ", source=" + path;
        return result;
    });
}

T47ParameterFileResult T47ParameterService::LoadParameterFile(const std::string& path) const
{
    return Guarded<T47ParameterFileResult>([&] { return m_parameterFiles->Load(path); });
}

FileWriteResult T47ParameterService::SaveParameterFile(const T47ParameterSaveRequest& request) const
{
    return Guarded<FileWriteResult>([&] { return m_parameterFiles->Save(request); });
}

FileWriteResult T47ParameterService::SaveParameterFile(const std::string& path,
                                                       const T47ParameterSet& set) const
{
    return SaveParameterFile({.path = path, .parameters = set});
}

T47TransformResult T47ParameterService::Transform(const T47TransformRequest& request) const
{
    return Guarded<T47TransformResult>([&] {
        auto result = m_algorithm->Transform(request);
        Require(UCoordinatePoint{result.x, result.y, result.z}.IsFinite(), "non-finite output");
        return result;
    });
}

} // namespace JqService
