#pragma once

#include <QStringView>

namespace records {

// What more than one program needs to know of a type of chambers. The rest is its driver's business.
struct ChamberType {
    enum class Humidity {
        None,
        Sometimes, // where its settings say so; a new step begins with the temperature
        Usually,
    };

    int number = 0;
    QStringView name{};  // for the operator; some have none
    int usualCount = 1;  // as long as no settings say how many chambers there are
    Humidity humidity{}; // whether a step may set it
    bool hasOutputs = false;
    bool hasRampRate = false;
    // So many of its chambers, from the first, suspend their tests by a fault that they report themselves.
    int faultsHeeded = 0;
};

// A type without a row has nothing but its number.
ChamberType chamberType(int number);

} // namespace records
