#pragma once

#include <QSettings>

namespace DuVazuVa {

/// Where the window remembers the user's choices.
inline QSettings OpenGnssSettings()
{
    return QSettings("RoVuziz", "DuVazuVa");
}

} // namespace DuVazuVa
