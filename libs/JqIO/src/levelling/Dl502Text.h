#pragma once

#include "levelling/Dl502Records.h"

#include <QStringView>

#include <span>

// The text of DL502 files (docs/formats/levelling.md).
namespace JqIO {

/// Skips lines that are no reading and warns of those left over at the end. Throws at the first
/// station whose four readings don't belong together, because all after it would be mixed up.
JqDomain::Dl502ReadResult ParseDl502Text(QStringView text);

/// For generated readings only: the first line is always `SimulatedDataMark`.
std::string FormatSimulatedDl502Text(std::span<const JqDomain::Dl502Station> stations);

} // namespace JqIO
