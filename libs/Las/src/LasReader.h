#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"

#include <memory>

namespace Las {

/// Reads the points of a LAS or LAZ file block by block, in file order:
///
///     for (Las::PointBlock block; reader.Read(block);) ...
///
/// A file with fewer points than its header states is an Error, never a shorter cloud; as a rule
/// the constructor already says so. One thread at a time; for more, open a reader each and Seek.
class Reader {
public:
    static constexpr std::size_t DefaultBlockSize = 65536;

    explicit Reader(const std::string& utf8Path);
    ~Reader();

    const Header& GetHeader() const;
    /// Replaces the block's content by the next points, reusing its memory. False at the end.
    bool Read(PointBlock& block, std::size_t maximumPoints = DefaultBlockSize);
    /// Free in a LAS file; in a LAZ file it unpacks up to one chunk, usually 50 000 points.
    void Seek(std::uint64_t pointIndex);
    /// Seeking to a multiple of this unpacks nothing. 0 when the file has no such regular places.
    std::uint64_t FreeSeekStep() const;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Las
