#pragma once

#include <chrono>

namespace boardloader {

// Every wait of the program.
struct Pace {
    using Time = std::chrono::milliseconds;

    Time query{100};
    Time identify{500}, begin{1500}, block{2500}; // for the boot loader's reply
    Time rest{250};                               // after identify, and before and after the end frame
    Time bricksAhead{2000};                       // of the controllers

    Time firstDiscovery{1000}, statusCycle{100}, backgroundCycle{5000};
    Time beforeHiding{2000}, countdown{1000};
    Time configurationCheck{10'000};
};

} // namespace boardloader
