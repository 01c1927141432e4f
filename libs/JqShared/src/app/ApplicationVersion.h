#pragma once

#include <QCoreApplication>

namespace JqShared {

/// One version for all programs of a release.
inline constexpr char SuiteVersion[] = "2026.1018.20.55";

inline void ApplyApplicationVersion()
{
    QCoreApplication::setApplicationVersion(SuiteVersion);
}

} // namespace JqShared
