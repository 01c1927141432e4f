#pragma once

#include "Errors.h"

#include <functional>
#include <string>

namespace JqShared {

/// Hears how far long work has come (0 to 100) and what it is doing. May be empty.
using ProgressCallback = std::function<void(int percent, const std::string& text)>;

/// Answers true once the work should stop. May be empty.
using CancelCallback = std::function<bool()>;

inline void ReportProgress(const ProgressCallback& progress, int percent,
                           const std::string& text = {})
{
    if (progress)
        progress(percent, text);
}

inline bool IsCanceled(const CancelCallback& canceled)
{
    return canceled && canceled();
}

inline void ThrowIfCanceled(const CancelCallback& canceled, const char* message = nullptr)
{
    if (IsCanceled(canceled))
        throw message ? Canceled(message) : Canceled();
}

} // namespace JqShared
