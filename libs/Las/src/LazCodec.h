#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"

#include <iosfwd>
#include <memory>

struct laszip_point;

// LASzip, speaking raw records. Not for use outside the kit.
namespace Las {

/// One LASzip handle with the point through which all data passes.
class LazHandle {
public:
    /// Every failure throws Error with this text.
    explicit LazHandle(std::string failure);
    void* Get() const { return m_handle.get(); }
    laszip_point& Point() const;
    void Check(int status) const;

private:
    std::string m_failure;
    std::unique_ptr<void, void (*)(void*)> m_handle;
};

class LazDecoder {
public:
    explicit LazDecoder(const std::string& path);
    /// Fills the block, which has the file's layout, from point `first` on.
    void Decode(std::uint64_t first, PointBlock& block);

private:
    LazHandle m_laz;
    std::uint64_t m_next = 0;
};

/// Writes only the packed points; header and records are the Writer's.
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
