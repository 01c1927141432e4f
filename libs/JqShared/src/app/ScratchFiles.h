#pragma once

#include <string>

namespace JqShared {

/// A free name beside the file that will be replaced: "dem.jdem" gives "dem.tmp-<mark>.jdem". The
/// suffix stays, for libraries that go by it. Nothing is created.
///
/// The mark names this process. The first scratch file of a program in a folder deletes those that
/// programs of this computer left there when they were killed, or when the power went.
std::string MakeScratchPath(const std::string& target);

} // namespace JqShared
