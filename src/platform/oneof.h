/*
 * Compares a value with the choices; without choices it gives false.
 */
#pragma once

namespace platform {

constexpr bool isOneOf(auto value, auto... choices)
{
    return ((value == choices) || ...);
}

} // namespace platform
