#pragma once

#include "platform/result.h"

#include <stdexcept>

// No failure leaves an export. `place` is the number by which system event 102 names the routine. A new one
// is free where `git grep -w NUMBER src/engine` finds no other place.
namespace engine::base {

void reportFailure(int place, const QString &sentence, int channel = -1,
                   bool isCausedOutside = false) noexcept;

// What an export's caller passed by address. A null pointer throws, for `guarded` to report.
template<typename T>
T &required(T *argument)
{
    if (!argument) [[unlikely]]
        throw std::invalid_argument("The caller passed a null pointer.");
    return *argument;
}

// The value of `work`, which returns a T or a Result<T>; `neutral` when it fails or throws.
template<typename T, typename Work>
T guarded(int place, T neutral, Work &&work) noexcept
{
    try {
        Result<T> result = work();
        if (result)
            return std::move(*result);
        reportFailure(place, result.error());
    } catch (const std::exception &error) {
        reportFailure(place, QString::fromUtf8(error.what()));
    } catch (...) {
        reportFailure(place, "Unknown exception.");
    }
    return neutral;
}

// Whether `work`, which returns nothing or a Result<void>, went well.
template<typename Work>
bool guarded(int place, Work &&work) noexcept
{
    return guarded(place, false, [&]() -> Result<bool> {
        if constexpr (std::is_void_v<decltype(work())>) {
            work();
            return true;
        } else {
            return work().map([] { return true; });
        }
    });
}

} // namespace engine::base
