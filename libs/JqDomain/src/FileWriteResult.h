#pragma once

#include <string>

namespace JqDomain {

/// `success` means that the whole file is on the disk.
struct [[nodiscard]] FileWriteResult {
    bool success = false;
    std::string path;
    std::string message;
};

} // namespace JqDomain
