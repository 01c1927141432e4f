#pragma once

#include "osgb/ObliqueIndexData.h"

#include <optional>

namespace DeVozIO {

/// "ENU:latitude,longitude": metres east, north and up of that point, on no map projection.
bool IsLocalOsgbSystem(const std::string& srs);

/// The place on the globe that `srs` and `origin` declare; nothing when they declare none.
std::optional<JqDomain::OsgbInsertTransform>
FindDeclaredOsgbPlace(const JqDomain::ObliqueIndexData& index);

} // namespace DeVozIO
