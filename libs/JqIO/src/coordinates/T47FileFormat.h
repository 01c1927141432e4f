#pragma once

#include "coordinates/T47Records.h"

#include <QString>

// The text of a T47 parameter file, described in docs/formats/t47.md.
namespace JqIO {

/// Numbers are written so that they read back bit for bit. `summary` becomes comment lines,
/// `origin` names what the set was made from.
QString FormatT47File(const JqDomain::T47ParameterSet& set, const QString& summary,
                      const std::string& origin);

/// False when the text is no T47 file of a known version, or its set is not usable. `set` gets
/// what could be read in any case, and so does `origin`.
[[nodiscard]] bool ParseT47File(const QString& text, JqDomain::T47ParameterSet& set,
                                std::string& origin);

} // namespace JqIO
