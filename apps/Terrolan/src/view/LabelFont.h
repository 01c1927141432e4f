#pragma once

#include <osgText/Font>
#include <osgText/Text>

namespace Terrolan {

/// The font of all labels in the views, loaded once: one with Chinese glyphs where the machine has
/// any, else whatever there is. Never null.
osgText::Font* LabelFont();

/// In that font, of one size on the screen, and centred a little above its position.
osg::ref_ptr<osgText::Text> MakeLabel(const std::string& utf8);

} // namespace Terrolan
