#include "editors/GnssControlPointController.h"
#include "editors/GnssPropertyPanel.h"
#include "window/GnssAreas.h"

namespace DuVazuVa {

void JoinEditors(GnssContext& context)
{
    context.addController<GnssControlPointController>();
    context.addController<GnssPropertyPanel>();
}

} // namespace DuVazuVa
