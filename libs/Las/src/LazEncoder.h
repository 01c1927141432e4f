#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"
#include "LazPoint.h"

#include <iosfwd>

namespace Las {

/// Writes only the packed points; header and records are the Writer's. Not for use outside the kit.
class LazEncoder {
public:
    LazEncoder(const PointLayout& layout, const std::string& failure);
    ~LazEncoder();
    /// Tells readers how the points are packed.
    VariableRecord DescribingRecord() const;
    /// The stream stands at the start of the point data and must outlive this object.
    void Start(std::ostream& stream);
    void Encode(const PointBlock& block);
    void Finish();

private:
    LazHandle m_laz;
    std::ostream* m_stream = nullptr; // from Start until Finish has succeeded
};

} // namespace Las
