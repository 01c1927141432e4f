#pragma once

#include "jobs/Progress.h"

namespace JqAlgorithm::Gnss {

using JqShared::CancelCallback;
using JqShared::ProgressCallback;

/// Either may be empty. Both are called on the thread that computes.
struct AdjustmentCallbacks {
    CancelCallback cancel{};
    ProgressCallback progress{};
};

inline void StopIfCanceled(const CancelCallback& cancel)
{
    JqShared::ThrowIfCanceled(cancel, "已取消");
}

/// Stops with "已取消" instead when the user asked for it.
inline void ReportAdjustmentProgress(const AdjustmentCallbacks& callbacks, int percent,
                                     const std::string& text)
{
    StopIfCanceled(callbacks.cancel);
    JqShared::ReportProgress(callbacks.progress, percent, text);
}

/// Notes in a result why its computation ended early. Only inside a `catch`.
template <class Result>
void MarkFailed(Result& result, const CancelCallback& cancel, const char* canceledMessage)
{
    result.valid = false;
    result.canceled = JqShared::IsCanceled(cancel);
    result.message = result.canceled ? canceledMessage : JqShared::CurrentErrorText();
}

} // namespace JqAlgorithm::Gnss
