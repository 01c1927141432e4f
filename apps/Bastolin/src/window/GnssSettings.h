#pragma once

#include <QSettings>

namespace DuVazuVa {

/// Where the window remembers the user's choices.
inline QSettings openGnssSettings()
{
    return QSettings("RoVuziz", "DuVazuVa");
}

} // namespace DuVazuVa
