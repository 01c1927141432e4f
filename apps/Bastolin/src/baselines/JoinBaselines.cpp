#include "window/GnssAreas.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

void joinBaselines(GnssContext&) {}

} // namespace DuVazuVa
