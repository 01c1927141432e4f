#pragma once

#include "LasBytes.h"
#include "LasPointLayout.h"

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

/// Translates between the handle's point and records. Made when the handle knows the layout.
class LazPoint {
public:
    LazPoint(const LazHandle& laz, const PointLayout& layout);
    void ToRecord(std::uint8_t* record) const;
    void FromRecord(const std::uint8_t* record);

private:
    /// A run of bytes that is the same on both sides.
    struct SharedField {
        void* inPoint;
        std::size_t inRecord;
        std::size_t length;
    };

    laszip_point& m_point;
    bool m_isExtended;
    std::vector<SharedField> m_fields;
};

} // namespace Las
