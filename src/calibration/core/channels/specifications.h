#pragma once

#include "calibration/core/channels/ranges.h"

#include <optional>

// A channel's hardware and its safety limits, as the operator types them.
namespace calibration {

struct Specifications {
    int channel = -1; // on which they were typed

    struct Side {
        double Imax = 0; // of range 4
        double Ilim = 0; // "Isafe"
        double Plim = 0; // "PBat safe"
        double Vsafe = 0;
        double PmaxBr = 0;                           // "P Ch safe"; 0 switches it off
        double Vps = 0;                              // 0 switches it off
        std::array<double, fullRange> rangeMaxima{}; // of ranges 1 to 3

        bool operator==(const Side &) const = default;
    };
    Side chg, dis;
    double minV = 0, maxV = 0;
    bool isSlow = false;

    // What a tester lacks isn't shown, and nothing is stored for it.
    struct Temperature {
        int input = 0; // 0 switches it off
        double limit = 0;

        bool operator==(const Temperature &) const = default;
    };
    std::optional<Temperature> temperature;
    std::optional<std::array<int, 2>> R1UsefulPct; // charge, discharge
    std::optional<int> LowCurrentCtrlDelay;        // in ticks
    std::optional<bool> includesSwitchTime;

    struct External {
        bool isUsed = false;
        double current = 0, maxV = 0, minV = 0;

        bool operator==(const External &) const = default;
    };
    struct Externals {
        External ECC, ELC;
        bool usesEPC = false;

        bool operator==(const Externals &) const = default;
    };
    std::optional<Externals> externals;

    bool operator==(const Specifications &) const = default;
};

Specifications specificationsOf(const Tester &tester, int channel);

// Into the stored records, with the ratios of the ranges that are shown. All else stays.
void enterSpecifications(const Specifications &specs, int systemType, const records::BrdTypeStruct &board,
                         records::ChParm &channel, records::ExtParam &ext);

// Those of a new channel. Its calibration stays.
void resetSpecifications(records::ChParm &channel, int number);

// What follows when the operator types a maximum. The voltages' notes tell what was changed along.
void typeCurrent(Specifications &specs, bool charges, double amperes);
void typeMinVoltage(Specifications &specs, double volts);
QStringList typeMaxVoltage(Specifications &specs, double volts);

// Safe voltages have to lie 1 % of the span inside the channel's voltages.
double highestSafeVoltage(const Specifications &specs);
double lowestSafeVoltage(const Specifications &specs);

// For the calibration of several channels: stores the images that their boards get, in ChanBin.dat.
Result<void> storeCalibrationImages(const Tester &tester, const std::vector<int> &channels);

} // namespace calibration
