#pragma once

#include "text/NumberText.h"
#include "text/Utf8.h"

namespace JqShared {

/// `FormatFixedNumber` for file code and windows.
inline QString FixedText(double value, int decimals)
{
    return ToQString(FormatFixedNumber(value, decimals));
}

} // namespace JqShared

using JqShared::FixedText;
