#pragma once

#include <QSettings>

namespace DuVazuVa {

/// The last-directory store's key for the results of the open project.
inline constexpr char ResultsKey[] = "GnssResults";

/// Where the window remembers the user's choices.
inline QSettings OpenGnssSettings()
{
    return QSettings("RoVuziz", "DuVazuVa");
}

} // namespace DuVazuVa
