#pragma once

#include "coordinates/CoordinateContext.h"

namespace RoVuzizUi {

/// Moves the panel's set from and to T47 files.
class ParameterFileController {
public:
    explicit ParameterFileController(const CoordinateContext& context) : m_context(context) {}

    void loadDefaultParameters();
    void importT47Parameters();
    void applyParametersToProject();
    void saveParametersAs();

private:
    JqDomain::FileWriteResult saveCurrentParameters(const QString& path);
    void reportSaveFailure(const QString& pattern, const std::string& reason);

    CoordinateContext m_context;
};

} // namespace RoVuzizUi
