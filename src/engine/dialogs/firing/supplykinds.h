/*
 * Holds what differs between the two supplies, as constants that the firing code passes around by
 * reference. They are inline, which gives each a single address in the whole program, and Supplies
 * compares addresses to tell them apart.
 */
#pragma once

#include <QtGlobal>

#include <array>
#include <chrono>

// The two supplies that can fire a thermal battery.
namespace engine::dialogs::firing {

// The zeros matter: withdrawOutput() passes an empty SupplyOutput to mean 0 V and 0 A.
struct SupplyOutput {
    double volts = 0, amps = 0;
};

struct SupplyKind {
    quint16 PS_Type;
    const char *name;
    quint8 fireBit;
    SupplyOutput fullScale; // of the controller's readings; the current is also the limit of a firing
    double leastVolts;
    double armScale, thresholdScale; // the amperes of 1023 in these two requests; the second is the limit
    std::chrono::milliseconds settlingTime, voltageReadingTime;
    // Two outputs, the higher first, for calibrating each quantity while the other stays at full
    // scale. For the Agilent they are 75 % and 25 % of the range: 15 and 5 V of 20 V, 7.5 and 2.5
    // A of 10 A. The TDK's currents, 50 and 15 A of 66 A, come close to that.
    std::array<SupplyOutput, 2> voltagePoints, currentPoints;

    // Types count from 1 and arrays from 0, so type 2 gives index 1. A type of 0 would wrap round
    // to a huge index.
    std::size_t index() const { return PS_Type - 1u; }
};

inline constexpr SupplyKind agilentSupply{.PS_Type = 1,
                                          .name = "Agilent E3633A",
                                          .fireBit = 2,
                                          .fullScale = {20, 10},
                                          .leastVolts = 0,
                                          .armScale = 20,
                                          .thresholdScale = 10,
                                          .settlingTime = std::chrono::milliseconds(1000),
                                          .voltageReadingTime = std::chrono::milliseconds(2020),
                                          .voltagePoints = {{{15, 10}, {5, 10}}},
                                          .currentPoints = {{{20, 7.5}, {20, 2.5}}}};

inline constexpr SupplyKind tdkSupply{.PS_Type = 2,
                                      .name = "TDK Genesys 150-66",
                                      .fireBit = 8,
                                      .fullScale = {150, 66},
                                      .leastVolts = 15,
                                      .armScale = 150,
                                      .thresholdScale = 67,
                                      .settlingTime = std::chrono::milliseconds(2000),
                                      .voltageReadingTime = std::chrono::milliseconds(3000),
                                      .voltagePoints = {{{112.5, 66}, {37.5, 66}}},
                                      .currentPoints = {{{150, 50}, {150, 15}}}};

} // namespace engine::dialogs::firing
