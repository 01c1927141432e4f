#pragma once

#include <QString>

namespace DeVozIO {

/// Equal for two names of one file. Links are followed and letter case is ignored, as memory
/// cards and network drives ignore it.
QString SamePathKey(const QString& path);
bool IsSamePath(const QString& a, const QString& b);

} // namespace DeVozIO
