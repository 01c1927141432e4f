#pragma once

#include <osgText/Font>

namespace Terrolan {

/// The font of all labels in the views, loaded once: one with Chinese glyphs where the machine has
/// any, else whatever there is. Never null.
osgText::Font* LabelFont();

} // namespace Terrolan
