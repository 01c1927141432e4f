#pragma once

#include <osgText/Font>
#include <osgText/Text>

namespace Terrolan {

/// The font of all labels in the views, loaded once: one with Chinese glyphs where the machine has
/// any, else whatever there is. Never null.
osgText::Font* LabelFont();

/// In that font, of one size on the screen, and centred a little above its position. For a group
/// that draws labels with room.
osg::ref_ptr<osgText::Text> MakeLabel(const std::string& utf8);

/// Of labels that would overlap on the screen, the group then draws only the last. All its children
/// must come from `MakeLabel`. Thousands of names in one place can't be read, and take seconds.
void DrawLabelsWithRoom(osg::Group& labels);

} // namespace Terrolan
