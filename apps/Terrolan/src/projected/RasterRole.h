#pragma once

namespace Terrolan {

/// An orthophoto or a surface model.
enum class RasterRole { Dom, Dsm };

} // namespace Terrolan
