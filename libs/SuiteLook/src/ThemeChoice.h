#pragma once

namespace SuiteLook {

/// The user's one choice between light and dark, which every program of the suite opens in.
bool IsDarkThemeChosen();
void ChooseDarkTheme(bool dark);

/// For a program that shows only menus and boxes: the suite's controls, logo and font, in
/// the chosen theme.
void ApplyToApplication();

} // namespace SuiteLook
