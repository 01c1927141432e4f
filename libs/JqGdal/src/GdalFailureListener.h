#pragma once

#include <cpl_error.h>

#include <optional>
#include <string>

namespace JqGdal {

/// While it lives, it hears GDAL's failures on this thread and keeps the first. Needed around
/// writes, which return success on a full disk. Listening beats asking for the last error, which a
/// later warning would replace.
class GdalFailureListener {
public:
    GdalFailureListener()
    {
        CPLErrorReset();
        CPLPushErrorHandlerEx(Hear, this);
    }
    ~GdalFailureListener() { CPLPopErrorHandler(); }
    GdalFailureListener(const GdalFailureListener&) = delete;
    GdalFailureListener& operator=(const GdalFailureListener&) = delete;

    const std::optional<std::string>& Failure() const { return m_failure; }

private:
    static void Hear(CPLErr kind, CPLErrorNum, const char* message)
    {
        auto& self = *static_cast<GdalFailureListener*>(CPLGetErrorHandlerUserData());
        if (kind >= CE_Failure && !self.m_failure)
            self.m_failure = message;
    }

    std::optional<std::string> m_failure;
};

} // namespace JqGdal
