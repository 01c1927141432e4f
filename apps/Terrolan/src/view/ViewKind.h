#pragma once

#include <array>

namespace Terrolan {

/// The workbench's views, in the order of their tabs.
enum class ViewKind { Planar, Projected, Globe };

inline constexpr std::array AllViews = {ViewKind::Planar, ViewKind::Projected, ViewKind::Globe};

/// One value for each view.
template <class Value>
class PerView {
public:
    Value& operator[](ViewKind view) { return m_values[static_cast<int>(view)]; }
    const Value& operator[](ViewKind view) const { return m_values[static_cast<int>(view)]; }

private:
    std::array<Value, AllViews.size()> m_values{};
};

} // namespace Terrolan
