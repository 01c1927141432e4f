#pragma once

#include "DroneSite.h"

// Where the site's mark is in a converted product, read as another program would.
namespace JqTest {

/// The centre of the white square, to a small part of a pixel, with the surface's height there.
Place MarkInRasters(const QString& photo, const QString& surface);

/// The highest point.
Place MarkInCloud(const QString& cloud);

/// The highest vertex of the block that holds the mark.
Place MarkInModel(const QString& model);

} // namespace JqTest
