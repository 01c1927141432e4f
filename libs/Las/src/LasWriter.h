#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"

#include <memory>

namespace Las {

/// Writes a LAS file, or a LAZ file when the header says `compressed`, block by block.
///
/// The header's fields and records are kept; counts and bounds come from the points. The version
/// is raised to 1.2, or further where the format needs it. Waveforms can't follow their points:
/// their packets are written as zeros. Every failure throws Error. The file is whole only after
/// Close, so write under a temporary name.
class Writer {
public:
    Writer(const std::string& utf8Path, Header header);
    ~Writer();

    /// The block must have the header's layout; see PointConverter.
    void Write(const PointBlock& block);
    /// Returns the header as it now stands in the file.
    const Header& Close();

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Las
