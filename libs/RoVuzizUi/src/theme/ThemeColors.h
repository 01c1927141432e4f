#pragma once

#include <QPalette>

/// The suite's colours. Widgets are written for the light theme; the dark one is derived.
namespace RoVuzizUi {

QPalette LightRibbonGroupPalette();
QPalette DarkRibbonGroupPalette();

/// The light sheet of a ribbon window.
QString RibbonStyleSheet();
/// The dark form of a light sheet: the suite's colours are exchanged, others stay as they are.
QString DarkStyleSheet(QString lightSheet);
/// What a dark main window needs beyond the dark form of its sheet.
QString DarkWindowStyleSheet();

} // namespace RoVuzizUi
