#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"

namespace Las {

/// Carries the points of one file into the layout of another: format, scale, offset and extra
/// bytes, which are matched by name. What the source lacks becomes 0; waveform packets are left
/// behind. Formats 6 to 10 can't go back to 0 to 5, since classes and returns would not fit.
/// Throws Error. Any number of threads may share one.
class PointConverter {
public:
    PointConverter(const Header& source, const Header& target);

    /// Replaces the content of `target`, which is another block than `source`.
    void Convert(const PointBlock& source, PointBlock& target) const;

private:
    struct Run {
        int from;
        int to;
        int length;
    };

    void Copy(int from, int to, int length);

    PointLayout m_source;
    PointLayout m_target;
    std::vector<Run> m_runs; // bytes that pass unchanged
};

} // namespace Las
