#pragma once

#include "LasBytes.h"
#include "LasPointLayout.h"

#include <string_view>

namespace Las {

/// A variable-length record, from before or behind the points.
struct VariableRecord {
    std::string userId;
    std::uint16_t recordId = 0;
    std::string description;
    Bytes data;

    bool operator==(const VariableRecord&) const = default;
};

/// All that a LAS 1.0 to 1.4 or LAZ file says apart from its points.
struct Header {
    static constexpr std::uint16_t AdjustedGpsTimeBit = 1;
    static constexpr std::uint16_t WktBit = 16;

    int minorVersion = 2;
    PointLayout layout;
    bool compressed = false;
    std::uint16_t globalEncoding = 0;
    std::uint16_t fileSourceId = 0;
    std::array<std::uint8_t, 16> projectId = {};
    std::string systemIdentifier;
    std::string generatingSoftware;
    std::uint16_t creationDay = 0;
    std::uint16_t creationYear = 0;
    /// Without the samples of waveforms, which can be larger than the points.
    std::vector<VariableRecord> records;

    // A Writer finds these out by itself.
    std::uint32_t pointDataOffset = 0;
    std::uint64_t pointDataEnd = 0; // where other data begin, or the file ends
    std::uint64_t pointCount = 0;
    std::array<std::uint64_t, 15> pointsByReturn = {};
    Xyz minimum = {};
    Xyz maximum = {};

    /// Times count from 10⁹ s after the GPS epoch, not from the start of the week.
    bool HasAdjustedStandardGpsTime() const { return globalEncoding & AdjustedGpsTimeBit; }
    /// Null when there is none.
    const VariableRecord* FindRecord(std::string_view userId, std::uint16_t recordId) const;
};

/// Reads no point, and so does not notice missing ones; a Reader does. Scales, offsets and bounds
/// of the result are finite. Throws Error.
Header ReadHeader(const std::string& utf8Path);

} // namespace Las
