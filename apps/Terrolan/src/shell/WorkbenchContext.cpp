#include "shell/WorkbenchContext.h"

#include "RibbonWindow.h"

namespace Terrolan {

WorkbenchContext::WorkbenchContext(QxRibbon::RibbonWindow& mainWindow)
    : window(mainWindow), messages(window), views(window, messages),
      layers(window, messages, views), planes(window, layers), input(window, views),
      commands(mainWindow, messages), shutdown(messages, views)
{
    QObject::connect(&layers, &LayerRegistry::layerAboutToVanish, &input,
                     [this](const LayerId& id) {
                         if (id == input.pickedLayerId())
                             input.clearPointCloudHover();
                     });
    QObject::connect(&shutdown, &Shutdown::begun, &layers, &LayerRegistry::stop);
    QObject::connect(&shutdown, &Shutdown::begun, &input, &InputRouter::stop);
    QObject::connect(&shutdown, &Shutdown::begun, &commands, &CommandTable::stop);
}

} // namespace Terrolan
