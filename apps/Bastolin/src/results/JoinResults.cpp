#include "window/GnssAreas.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

void joinResults(GnssContext&) {}

} // namespace DuVazuVa
