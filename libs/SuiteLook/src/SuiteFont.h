#pragma once

namespace SuiteLook {

/// Shows Chinese characters in their Chinese forms. Left to itself, a desktop that isn't Chinese
/// falls back on the Japanese ones.
void UseChineseFont();

} // namespace SuiteLook
