#pragma once

#include <functional>

class QMenu;

namespace QxRibbon {
class RibbonPage;
class RibbonWindow;
} // namespace QxRibbon

namespace RoVuzizUi {

class SuiteTheme;

/// Gives the window and the ribbon groups that it has by now the suite's light look. The
/// window's own style sheet is kept and wins over the ribbon's.
void ApplyRibbonLightPalette(QxRibbon::RibbonWindow* window);

/// Adds the group "主题" with "浅色" ("suiteLightThemeAction") and "深色"
/// ("suiteDarkThemeAction") and makes the window's theme, whose state the two actions show from
/// then on. Call it last in the constructor, after ApplyRibbonLightPalette.
SuiteTheme* AddSuiteThemeGroup(QxRibbon::RibbonWindow* window, QxRibbon::RibbonPage* page,
                               std::function<void(QMenu*)> decorateMenu = {});

} // namespace RoVuzizUi
