#include "coordinates/CoordinateEntryFacade.h"

#include "app/ProgramFolders.h"

namespace RoVuzizUi {

QString DefaultT47ParameterFilePath()
{
    return JqShared::SystemDirectoryPath() + "/ConversionParameter.T47";
}

} // namespace RoVuzizUi
