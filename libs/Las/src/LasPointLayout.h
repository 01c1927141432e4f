#pragma once

#include <array>

namespace Las {

/// x (east), y (north), z, in the file's units.
using Xyz = std::array<double, 3>;

/// One of the point formats 0 to 10: which fields a record has, and at which byte.
struct PointFormat {
    int id = 0;

    static constexpr int WaveformLength = 29;

    constexpr bool IsKnown() const { return id >= 0 && id <= 10; }
    /// The formats of LAS 1.4, with 15 returns and 256 classes.
    constexpr bool IsExtended() const { return id >= 6; }
    constexpr bool HasGpsTime() const { return id != 0 && id != 2; }
    constexpr bool HasColor() const
    {
        return id == 2 || id == 3 || id == 5 || id == 7 || HasInfrared();
    }
    constexpr bool HasInfrared() const { return id == 8 || id == 10; }
    constexpr bool HasWaveform() const { return id == 4 || id == 5 || id == 9 || id == 10; }

    /// The time follows the fields that every format has.
    constexpr int GpsTimeAt() const { return IsExtended() ? 22 : 20; }
    constexpr int ColorAt() const { return GpsTimeAt() + (HasGpsTime() ? 8 : 0); }
    constexpr int InfraredAt() const { return ColorAt() + (HasColor() ? 6 : 0); }
    constexpr int WaveformAt() const { return InfraredAt() + (HasInfrared() ? 2 : 0); }
    constexpr int BaseLength() const { return WaveformAt() + (HasWaveform() ? WaveformLength : 0); }

    bool operator==(const PointFormat&) const = default;
};

/// What it takes to understand a record. A coordinate is stored integer × scale + offset.
struct PointLayout {
    PointFormat format;
    int extraBytes = 0;
    Xyz scale = {0.001, 0.001, 0.001};
    Xyz offset = {};

    constexpr int RecordLength() const { return format.BaseLength() + extraBytes; }
    bool operator==(const PointLayout&) const = default;
};

} // namespace Las
