#pragma once

#include "app/SystemResourceSnapshot.h"

#include <QString>

namespace JqShared {

/// The bytes that this user may still write on the path's volume. The path need not exist yet.
std::uint64_t AvailableDiskSpace(const QString& path);

SystemResourceSnapshot QuerySystemResourceSnapshot(const QString& firstPath = {},
                                                   const QString& secondPath = {});

} // namespace JqShared
