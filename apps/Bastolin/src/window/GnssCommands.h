#pragma once

#include <span>

namespace DuVazuVa {

/// When a command is enabled. All but `Always` also need the state not to be locked.
enum class CommandNeed {
    Always,
    Idle, // works without a project, like `Always`
    Project,
    EnabledTask,
    SelectedTask,
    AnyResult,
    StationRows,
    PpkRows,
    PhotoInputs,
    PhotoResults,
    CurrentPhotoResults,
};

struct GnssCommand {
    const char* page;
    const char* group;
    const char* name; // the action's object name
    const char* text;
    const char* icon;
    CommandNeed need;
    const char* toolTip;
};

/// In ribbon order.
std::span<const GnssCommand> GnssCommands();

} // namespace DuVazuVa
