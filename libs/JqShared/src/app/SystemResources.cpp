#include "app/SystemResources.h"

#include "jobs/ParallelFor.h"

#include <QFileInfo>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace JqShared {
namespace {

/// Reads a line such as "MemTotal:   16384 kB".
std::uint64_t ReadKernelBytes(const char* path, std::string_view label)
{
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(label))
            return std::strtoull(line.c_str() + label.size(), nullptr, 10) * 1024;
    }
    return 0;
}

} // namespace

std::uint64_t AvailableDiskSpace(const QString& path)
{
    if (path.isEmpty())
        return 0;
    std::error_code error;
    auto existing = QFileInfo(path).filesystemAbsoluteFilePath();
    while (!std::filesystem::exists(existing, error) && existing.has_relative_path())
        existing = existing.parent_path();
    const auto space = std::filesystem::space(existing, error);
    return error ? 0 : space.available;
}

SystemResourceSnapshot QuerySystemResourceSnapshot(const QString& firstPath,
                                                   const QString& secondPath)
{
    return {
        .totalPhysicalBytes = ReadKernelBytes("/proc/meminfo", "MemTotal:"),
        .availablePhysicalBytes = ReadKernelBytes("/proc/meminfo", "MemAvailable:"),
        .workingSetBytes = ReadKernelBytes("/proc/self/status", "VmRSS:"),
        .firstPathAvailableBytes = AvailableDiskSpace(firstPath),
        .secondPathAvailableBytes = AvailableDiskSpace(secondPath),
        .hardwareThreads = int(HardwareThreads()),
    };
}

} // namespace JqShared
