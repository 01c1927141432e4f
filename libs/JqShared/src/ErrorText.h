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

} // namespace JqShared
