#pragma once

// How the modules of smart batteries count the voltage of their bus and their temperature.
namespace records {

inline constexpr double smbVoltsPerCount = 5.4 / 4095;

constexpr double smbCelsius(int count)
{
    return count * 0.07333 - 49.98221;
}

} // namespace records
