#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <string>
#include <vector>

namespace Las {

/// Everything that this kit throws, with a sentence for the user.
class Error : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

using Bytes = std::vector<std::uint8_t>;

static_assert(std::endian::native == std::endian::little, "Fields are copied as they are stored");

/// Fields in a LAS file are not aligned.
template <class T>
T Load(const std::uint8_t* at)
{
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

template <class T>
void Store(std::uint8_t* at, T value)
{
    std::memcpy(at, &value, sizeof value);
}

/// Texts are padded with zeros, but may fill their field.
inline std::string LoadText(const std::uint8_t* at, std::size_t width)
{
    return {at, std::find(at, at + width, 0)};
}

inline void StoreText(std::uint8_t* at, std::size_t width, const std::string& text)
{
    std::fill(std::copy_n(text.begin(), std::min(width, text.size()), at), at + width, 0);
}

} // namespace Las
