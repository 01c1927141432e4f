#include "GdalSpatialReference.h"

namespace JqGdal {

bool ReadUntrustedSystem(const std::string& text, OGRSpatialReference& system)
{
    return !text.empty() &&
           system.SetFromUserInput(text.c_str(),
                                   OGRSpatialReference::SET_FROM_USER_INPUT_LIMITATIONS_get()) ==
               OGRERR_NONE;
}

std::string WktOf(const OGRSpatialReference& system)
{
    char* text = nullptr;
    const std::string wkt = system.exportToWkt(&text) == OGRERR_NONE && text ? text : "";
    CPLFree(text);
    return wkt;
}

} // namespace JqGdal
