#pragma once

#include <QByteArray>

namespace DeVozIO {

/// Two kinds of valid KML end the whole process inside GDAL: a track whose times don't match its
/// places, and a 3D model within a group of shapes. Gives tracks as lines, and groups without their
/// models; everything else stays as it is.
/// Throws with the line of an error in such a file, on which GDAL can crash, too.
QByteArray PrepareKmlForGdal(const QByteArray& kml);

} // namespace DeVozIO
