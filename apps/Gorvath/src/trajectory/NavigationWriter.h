#pragma once

#include "rinex/NavigationDecoder.h"

namespace Gorvath {

void WriteRinexNavigation(const QString& path, const NavigationFile& navigation);

} // namespace Gorvath
