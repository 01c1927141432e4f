#pragma once

#include <QPalette>

namespace SuiteLook {

QPalette LightPalette();
QPalette DarkPalette();

} // namespace SuiteLook
