#pragma once

#include "coordinates/T47Records.h"

#include <QString>

// The text of a T47 parameter file, described in docs/formats/t47.md.
namespace JqIO {

/// Numbers are written so that they read back bit for bit. `summary` becomes comment lines.
QString FormatT47File(const JqDomain::T47ParameterSet& set, const QString& summary);

/// False when the text is no T47 file of a known version, or its set is not usable. `set` gets
/// what could be read in any case.
[[nodiscard]] bool ParseT47File(const QString& text, JqDomain::T47ParameterSet& set);

} // namespace JqIO
