#pragma once

#include <stdexcept>
#include <string>

/// The message that the work stops with; empty when it runs through.
std::string ErrorOf(auto work)
{
    try {
        work();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return {};
}
