#pragma once

#include <QString>

#include <string>
#include <string_view>

namespace JqShared {

/// Records hold UTF-8; these two cross the border to file code and windows.
inline std::string ToUtf8StdString(const QString& text)
{
    return text.toStdString();
}

inline QString ToQString(std::string_view utf8)
{
    return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}

} // namespace JqShared

using JqShared::ToQString;
using JqShared::ToUtf8StdString;
