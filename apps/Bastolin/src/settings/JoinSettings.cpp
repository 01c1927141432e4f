#include "window/GnssAreas.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

void joinSettings(GnssContext&) {}

} // namespace DuVazuVa
