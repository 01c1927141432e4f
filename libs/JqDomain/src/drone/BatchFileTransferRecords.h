#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace JqDomain {

enum class BatchFileTransferMode : std::int32_t { Copy = 0, Cut = 1, CopyWithNewSuffix = 2 };

struct BatchFileTransferRequest {
    std::string sourceDirectory{}; ///< its whole tree is searched
    std::string targetDirectory{}; ///< receives all files, without sub-folders
    /// A suffix ("las", ".las", "*.las"), the end of a name ("PPKRAW.BIN") or "*"; in any case.
    std::string fileType{};
    BatchFileTransferMode mode = BatchFileTransferMode::Copy;
    std::string newSuffix = ".rtcm3";
};

/// A file that neither succeeded nor was skipped has failed; it is still where it was.
struct BatchFileTransferItem {
    std::string sourcePath{};
    std::string targetPath{};
    bool succeeded = false;
    bool skipped = false;
    std::string message{};
};

/// `success` means that some file matched and none failed.
struct [[nodiscard]] BatchFileTransferResult {
    bool success = false;
    std::int32_t matchedCount = 0;
    std::int32_t succeededCount = 0;
    std::int32_t skippedCount = 0;
    std::int32_t failedCount = 0;
    std::vector<BatchFileTransferItem> items{};
    std::string message{};
};

} // namespace JqDomain
