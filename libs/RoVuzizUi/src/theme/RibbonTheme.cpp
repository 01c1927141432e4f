#include "theme/RibbonTheme.h"

#include "RibbonGroup.h"
#include "RibbonPage.h"
#include "RibbonWindow.h"
#include "SuitePalettes.h"
#include "ribbon/RibbonBuilder.h"
#include "theme/SuiteTheme.h"
#include "theme/ThemeColors.h"

#include <QActionGroup>

namespace RoVuzizUi {
namespace {

using QxRibbon::RibbonGroup;

void ApplyGroupPalette(RibbonGroup* group)
{
    group->setPalette(LightRibbonGroupPalette());
    group->setProperty("ribbonCustomPalette", true);
}

QAction* AddThemeAction(RibbonGroup* group, QActionGroup* choice, const QString& name,
                        const QString& text, const QString& icon)
{
    auto* action = choice->addAction(SharedRibbonIcon(icon), text);
    action->setObjectName(name);
    action->setCheckable(true);
    group->addCommand(action, RibbonGroup::Large);
    return action;
}

} // namespace

void ApplyRibbonLightPalette(QxRibbon::RibbonWindow* window)
{
    window->setPalette(SuiteLook::LightPalette());
    for (auto* group : window->findChildren<RibbonGroup*>())
        ApplyGroupPalette(group);
    window->setStyleSheet(RibbonStyleSheet() + window->styleSheet());
}

SuiteTheme* AddSuiteThemeGroup(QxRibbon::RibbonWindow* window, QxRibbon::RibbonPage* page,
                               std::function<void(QMenu*)> decorateMenu)
{
    auto* group = page->addGroup("主题");
    ApplyGroupPalette(group);
    auto* choice = new QActionGroup(window);
    auto* light = AddThemeAction(group, choice, "suiteLightThemeAction", "浅色", "theme_light");
    auto* dark = AddThemeAction(group, choice, "suiteDarkThemeAction", "深色", "theme_dark");

    auto* theme = new SuiteTheme(window, std::move(decorateMenu));
    const auto showState = [light, dark](bool isDark) {
        (isDark ? dark : light)->setChecked(true);
    };
    showState(theme->isDark());
    QObject::connect(theme, &SuiteTheme::themeChanged, choice, showState);
    QObject::connect(choice, &QActionGroup::triggered, theme,
                     [theme, dark](QAction* chosen) { theme->setDarkTheme(chosen == dark, true); });
    return theme;
}

} // namespace RoVuzizUi
