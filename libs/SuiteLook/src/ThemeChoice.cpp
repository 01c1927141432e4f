#include "ThemeChoice.h"

#include "SuiteFont.h"
#include "SuiteLogo.h"
#include "SuitePalettes.h"
#include "SuiteStyle.h"

#include <QApplication>
#include <QSettings>

namespace SuiteLook {
namespace {

constexpr char Organization[] = "RoVuziz";
constexpr char DarkSetting[] = "appearance/dark";

} // namespace

bool IsDarkThemeChosen()
{
    // Each program once kept a choice of its own; the hub's then speaks for all.
    const QVariant hubs = QSettings(Organization, "Jq").value(DarkSetting);
    return QSettings(Organization, "Suite").value(DarkSetting, hubs).toBool();
}

void ChooseDarkTheme(bool dark)
{
    QSettings(Organization, "Suite").setValue(DarkSetting, dark);
}

void ApplyToApplication()
{
    QApplication::setStyle(new SuiteStyle);
    QApplication::setWindowIcon(SuiteLogo());
    UseChineseFont();
    QApplication::setPalette(IsDarkThemeChosen() ? DarkPalette() : LightPalette());
}

} // namespace SuiteLook
