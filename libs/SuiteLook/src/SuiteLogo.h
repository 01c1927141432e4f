#pragma once

#include <QIcon>

namespace SuiteLook {

/// A picture file, for the desktop as well.
inline constexpr char LogoPath[] = ":/SuiteLook/Resources/resources/logo.svg";

inline QIcon SuiteLogo()
{
    return QIcon(LogoPath);
}

} // namespace SuiteLook
