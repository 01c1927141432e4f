#pragma once

#include "Errors.h"

namespace JqShared {

/// The edge of an operation that answers with a text: what `work` threw, or nothing.
template <class Work>
[[nodiscard]] std::string ErrorTextOf(Work&& work)
{
    std::string error;
    if (!Attempt(&error, work) && error.empty())
        return "未知错误";
    return error;
}

/// The way back: stops with the text of such an operation, or of a check, unless it is empty.
inline void RequireNoError(const std::string& error)
{
    Require(error.empty(), error);
}

} // namespace JqShared

using JqShared::RequireNoError;
