#include "text/NaturalOrder.h"

#include <algorithm>

namespace JqShared {
namespace {

bool StartsWithDigit(std::string_view text)
{
    return text.front() >= '0' && text.front() <= '9';
}

/// Cuts the leading digits off the text and returns them without their leading zeros.
std::string_view TakeNumber(std::string_view& text)
{
    auto digits = text.substr(0, text.find_first_not_of("0123456789"));
    text.remove_prefix(digits.size());
    digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size()));
    return digits;
}

} // namespace

bool NaturalNameLess(std::string_view first, std::string_view second)
{
    auto left = first;
    auto right = second;
    while (!left.empty() && !right.empty()) {
        if (StartsWithDigit(left) && StartsWithDigit(right)) {
            const auto leftNumber = TakeNumber(left);
            const auto rightNumber = TakeNumber(right);
            if (leftNumber.size() != rightNumber.size())
                return leftNumber.size() < rightNumber.size();
            if (leftNumber != rightNumber)
                return leftNumber < rightNumber;
        } else if (left.front() != right.front()) {
            return left < right;
        } else {
            left.remove_prefix(1);
            right.remove_prefix(1);
        }
    }
    return left.empty() && right.empty() ? first < second : left.empty();
}

} // namespace JqShared
