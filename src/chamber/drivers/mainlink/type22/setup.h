#pragma once

#include "chamber/drivers/mainlink/type22/settings.h"

namespace chamber::type22 {

// What is written to a chamber's controller before it is used. Its register depends on the data map; 0: none.
struct Item {
    quint16 first = 0, second = 0;
    double value = 0;
    bool isFloat = false;
};
inline constexpr Item setupEnds{2494, 2974, 59}; // once all of them were taken

// In this order; each only after those before it.
inline std::vector<Item> itemsOf(const Settings &settings, bool isOfType)
{
    return {
        {2494, 2974, 106},
        {2490, 2308, 15},
        {0, 2970, 15},
        {368, 368, 113},
        {372, 372, 2},
        {398, 398, 94},
        {882, 882, 103},
        {912, 1002, 34},
        {1880, 2360, 10},
        {1884, 2364, 71},
        {1886, 2366, 71},
        {1920, 2400, 59},
        {1890, 2370, settings.PHeat, true},
        {1892, 2372, settings.PCool, true},
        {1894, 2374, settings.Integral, true},
        {1896, 2376, settings.Derivative, true},
        {1898, 2378, settings.DeadBand, true},
        {898, 1018, settings.MaxOutputHeat, true},
        {928, 1048, settings.MaxOutputCool, true},
        {1508, 1908, 76},
        {1512, 1912, 142},
        {1488, 1888, 66},
        {1480, 1880, 5000, true},
        {1482, 1882, -1000, true},
        {888, 1008, 36},
        {918, 1038, isOfType ? 20.0 : 62.0},
        {948, 1068, 62},
        {978, 1098, 62},
        {2164, 2644, isOfType ? -21.0 : 23.0, true},
        {2166, 2646, 101, true},
    };
}

} // namespace chamber::type22
