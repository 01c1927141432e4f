#include "window/GnssAreas.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

void joinEditors(GnssContext&) {}

} // namespace DuVazuVa
