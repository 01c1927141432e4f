#pragma once

#include "FileWriteResult.h"

#include <string>

namespace JqDomain {

struct [[nodiscard]] TextFileContent {
    bool success = false;
    std::string path;
    std::string content; // UTF-8, whatever the file was
    std::string message;
};

struct TextFileSaveRequest {
    std::string path;
    std::string content;
};

using TextFileSaveResult = FileWriteResult;

} // namespace JqDomain
