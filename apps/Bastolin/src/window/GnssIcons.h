#pragma once

#include <QIcon>

class QMenu;

namespace DuVazuVa {

/// resources/icons/<name>.svg, or one that the programs share; loaded once. Null when unknown.
QIcon GnssIcon(const QString& name);

/// Gives the standard entries of a context menu (copy, paste…) their icons. The theme calls it.
void ApplyMenuIcons(QMenu* menu);

} // namespace DuVazuVa
